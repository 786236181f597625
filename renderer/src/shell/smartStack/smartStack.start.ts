// Offers the proposal in the command palette while the open desk has enough loose widgets for one.
import { usePaletteCompanions } from '../../lib/services/commandPalette.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { looseWidgets, openSmartStack } from './smartStackStore.ts'

const LEAST = 3

export function offerSmartStack(): () => void {
  const offer = () => {
    const canSmartStack = looseWidgets(useWidgetStore.getState().widgets).length >= LEAST
    if (canSmartStack !== usePaletteCompanions.getState().canSmartStack) usePaletteCompanions.setState({ canSmartStack })
  }
  usePaletteCompanions.setState({ openSmartStack })
  offer()
  return useWidgetStore.subscribe((state, before) => {
    if (state.widgets !== before.widgets) offer()
  })
}
