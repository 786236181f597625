// A desk that is no longer shared with this person leaves the computer; what they had not sent yet stays.
import { api } from '../api/index.ts'
import { showNotice } from '../notice/notices.ts'
import { useViewStore } from '../view/viewStore.ts'

/** To where kept work stands. */
export const showDesks = { label: 'Show desks', run: () => useViewStore.getState().goDesks() }

/** `isBack`: it was private for a while, and comes anew. */
export async function letGoOfDesk(rootId: string, isBack = false): Promise<void> {
  const kept = await api.workspaceSync.pruneSharedDesk(rootId)
  if (kept === null) return
  const news = isBack ? 'was private for a while and is shared with you again' : 'is no longer shared with you'
  showNotice({
    text: `“${kept || 'A desk'}” ${news}. What you had changed there and not sent yet is on a desk of your own.`,
    icon: 'group_off',
    action: showDesks,
  })
}
