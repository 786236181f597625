import { shortcutLabel } from '../../../../shared/commands.ts'
import { api } from '../../lib/api/index.ts'
import { openSettings } from '../../lib/catalogue/settingsSections.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'

export const SettingsButton = () => (
  <IconButton
    icon="settings"
    label="Settings"
    keys={shortcutLabel(['mod', ','], api.platform)}
    data-testid="open-settings"
    aria-haspopup="dialog"
    data-lasting
    onClick={() => openSettings()}
  />
)
