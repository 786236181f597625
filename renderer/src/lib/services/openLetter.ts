// Opens a letter that a task or a desk has noted down.
import { api } from '../api/index.ts'
import { showNotice } from '../notice/notices.ts'
import { openWhenReady } from '../view/openWhenReady.ts'
import { useViewStore } from '../view/viewStore.ts'

/** By its id: its number names another letter in another mailbox, and once the server has counted anew. */
export async function openLetter(uid: number, messageId: string | null): Promise<void> {
  const open = (found: number) => useViewStore.getState().goMail(String(found))
  const stored = messageId ? await api.mail.storedThread({ mode: 'one', uids: [uid], rootMessageId: messageId }).catch(() => null) : null
  if (!stored?.ok) return open(uid)
  const [found] = stored.messages
  if (found) return open(found.uid)
  // This computer may not have read that far.
  const ready = openWhenReady()
  const answer = await api.mail.get(uid).catch(() => null)
  if (answer?.ok && answer.message.messageId === messageId)
    return void ready(`“${answer.message.subject || 'The message'}” is there.`, () => open(uid))
  const why = answer && !answer.ok ? answer.error : 'This message is not in the mailbox that is connected.'
  showNotice({ text: why, icon: 'info' })
}
