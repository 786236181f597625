import { provideDirectMessages } from '../meetings/index.ts'
import { useMessagingStore } from '../messages/index.ts'

/** Summaries of meetings go to their attendees as messages. */
export function sendBriefsByChat(): void {
  provideDirectMessages(async (handle, text) => {
    const { startDm, sendToConversation } = useMessagingStore.getState()
    const started = await startDm(handle)
    return started.ok && sendToConversation(started.id, text)
  })
}
