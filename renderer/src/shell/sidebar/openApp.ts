// What a press on an application does: it opens, but Files comes beside the work instead of taking its place.
import { useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { slotsAt } from '../root/registry.ts'

export function openApp(key: string) {
  // Without a panel beside the sidebar there is nothing that could come.
  if (key === 'files' && slotsAt('beside-sidebar').length) useFilesPanelStore.getState().toggleBeside()
  else useViewStore.getState().goOffice(key)
}
