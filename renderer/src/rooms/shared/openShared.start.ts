// The inbox opens what is shared there: what may be copied becomes the user's own, all else waits under "Shared with me".
import { provideSharedItems } from '../../lib/services/shareDialog.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

export function offerSharedItems(): void {
  provideSharedItems(async (item) => {
    if (item.scope === 'copy') await (await import('./takeShared.ts')).takeSharedItem(item)
    else useViewStore.getState().go({ kind: 'shared' })
  })
}
