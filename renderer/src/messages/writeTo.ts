// From anywhere into a conversation with somebody.
import { showNotice } from '../lib/notice/notices.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { useMessagingStore } from './store/messagingStore.ts'

export async function writeTo(handle: string): Promise<void> {
  const started = await useMessagingStore.getState().startDm(handle)
  if (started.ok) useViewStore.getState().goMessages()
  else showNotice({ text: started.error, icon: 'error' }, 8000)
}
