// From anywhere into a conversation with somebody.
import { typeIntoNext } from '../lib/earlyKeys.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { openWhenReady } from '../lib/view/openWhenReady.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { noteChosen } from './room/chosen.ts'
import { useMessagingStore } from './store/messagingStore.ts'

async function show(id: string): Promise<string> {
  useViewStore.getState().goMessages()
  await useMessagingStore.getState().openConversation(id)
  noteChosen()
  return id
}

export async function writeTo(handle: string): Promise<void> {
  const ready = openWhenReady()
  const started = await useMessagingStore.getState().startDm(handle)
  if (!started.ok) return showNotice({ text: started.error, icon: 'error' }, 8000)
  void ready(`You can write to ${handle} now.`, () => show(started.id))
}

/** The messages come up with it and not before: the conversation that was open last would get what is meant for this one. */
export const writeAbout = (kind: string, id: string, title: string): Promise<string | null> =>
  typeIntoNext(async () => {
    const ready = openWhenReady()
    const { resolveObjectChannel, refreshConversations } = useMessagingStore.getState()
    const found = await resolveObjectChannel(kind, id, title)
    if (!found) {
      showNotice({ text: 'Could not start the conversation.', icon: 'error' }, 8000)
      return null
    }
    await refreshConversations()
    return (await ready(`The conversation about “${title}” is there.`, () => show(found))) ?? null
  })
