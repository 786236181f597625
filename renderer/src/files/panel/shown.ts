// Whether the Files panel can show beside this screen: it would say the same twice beside the Files screen.
import { useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

export const useFilesPanelShown = (): boolean => {
  const isElsewhere = useViewStore(({ view }) => view.kind !== 'files')
  const isOpen = useFilesPanelStore((state) => state.open)
  return isElsewhere && isOpen
}

export function useFlyoutShown(): boolean {
  const isShown = useFilesPanelShown()
  const hasPlace = useFilesPanelStore(({ mode, anchor }) => mode === 'beside' && !!anchor)
  return isShown && hasPlace
}

export function useFloatingShown(): boolean {
  const isShown = useFilesPanelShown()
  const floats = useFilesPanelStore(({ mode }) => mode === 'float')
  return isShown && floats
}
