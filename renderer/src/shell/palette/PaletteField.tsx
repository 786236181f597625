// The field in the top bar that opens the palette.
import { shortcutLabel } from '../../../../shared/commands.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Kbd } from '../../lib/kit/Kbd.tsx'
import { openCommandPalette } from '../../lib/services/commandPalette.ts'
import styles from './PaletteField.module.css'

export function PaletteField() {
  return (
    <button
      type="button"
      className={styles.field}
      aria-haspopup="dialog"
      data-testid="palette-field"
      data-lasting
      onClick={openCommandPalette}
    >
      <SymbolIcon name="search" size={16} />
      <span>Search or run a command</span>
      <Kbd>{shortcutLabel(['mod', 'k'], api.platform)}</Kbd>
    </button>
  )
}
