import type { Slot } from '../../lib/view/slot.ts'
import { PaletteField } from './PaletteField.tsx'

export const slots: Slot[] = [{ name: 'palette-field', place: 'top-end', order: 10, component: PaletteField }]
