import { ShortcutsCard } from '../shortcuts/ShortcutsCard.tsx'
import { readShortcutBox } from '../shortcuts/types.ts'
import type { TileProps } from '../types.ts'

export default ({ size, config, setConfig }: TileProps) => (
  <ShortcutsCard box={readShortcutBox(config)} size={size} onUpdate={(box) => setConfig({ ...box })} />
)
