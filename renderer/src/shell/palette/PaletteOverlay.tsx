import { usePaletteCompanions } from '../../lib/services/commandPalette.ts'
import { CommandPalette } from './CommandPalette.tsx'

export default function PaletteOverlay() {
  const { openBodyDouble, openSmartStack, canSmartStack } = usePaletteCompanions()
  return <CommandPalette onOpenBodyDouble={openBodyDouble} onOpenSmartStack={openSmartStack} canSmartStack={canSmartStack} />
}
