// From anywhere into a conversation with somebody.
import { showNotice } from '../lib/notice/notices.ts'
import { openWhenReady } from '../lib/view/openWhenReady.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { useMessagingStore } from './store/messagingStore.ts'

export async function writeTo(handle: string): Promise<void> {
  const ready = openWhenReady()
  const { startDm, openConversation } = useMessagingStore.getState()
  const started = await startDm(handle)
  if (!started.ok) return showNotice({ text: started.error, icon: 'error' }, 8000)
  ready(`You can write to ${handle} now.`, () => {
    useViewStore.getState().goMessages()
    void openConversation(started.id)
  })
}
