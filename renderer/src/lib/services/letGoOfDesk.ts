// A desk that is no longer shared with this person leaves the computer; what they had not sent yet stays.
import { api } from '../api/index.ts'
import { showNotice } from '../notice/notices.ts'
import { useViewStore } from '../view/viewStore.ts'

/** To where kept work stands. */
export const showDesks = { label: 'Show desks', run: () => useViewStore.getState().goDesks() }

export async function letGoOfDesk(rootId: string): Promise<void> {
  const kept = await api.workspaceSync.pruneSharedDesk(rootId)
  if (kept === null) return
  showNotice({
    text: `“${kept || 'A desk'}” is no longer shared with you. What you had changed there and not sent yet is on a desk of your own.`,
    icon: 'group_off',
    action: showDesks,
  })
}
