import { Button } from '../../lib/kit/Button.tsx'
import { hasGuides, helpWords, openHelp } from '../../lib/services/help.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { closeSettings } from '../panel/panelStore.ts'
import { Buttons, Group, Note } from '../panel/pieces.tsx'

/** Both lead out of the settings, which would cover what they show. */
function leaveTo(place: () => void) {
  closeSettings()
  place()
}

const HelpAndSupport = () => (
  <Group title="Help & support" testId="help-and-support">
    <Buttons>
      <Button icon="play_circle" onClick={() => leaveTo(() => dispatchEvent(new Event('zv:onboarding-hub')))}>
        Take a tour / replay onboarding
      </Button>
      <Button icon="help" onClick={() => leaveTo(openHelp)}>
        {hasGuides ? 'Help & guides' : 'Help & support'}
      </Button>
    </Buttons>
    <Note>{hasGuides ? 'Stuck on something? The guides cover the common questions.' : `${helpWords}.`}</Note>
  </Group>
)

export const block: SettingsBlock = { section: 'advanced', order: 100, component: HelpAndSupport }
