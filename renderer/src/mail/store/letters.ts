// Letters as this computer keeps them: what belongs together, and what can be read before the server has answered.
import type { InboxItem, MailMessage } from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { groupMailThreads, threadOf } from './threads.ts'

/** The letter and all others of its conversation: those of the list, and those that only this computer's copy knows. */
export async function conversationOf(uid: number, messages: readonly InboxItem[]): Promise<InboxItem[]> {
  const answer = await api.mail.conversations([uid]).catch(() => null)
  const known = new Set(messages.map((one) => one.uid))
  const others = answer?.ok ? answer.items.filter((one) => !known.has(one.uid)) : []
  return threadOf(groupMailThreads([...messages, ...others]), uid)?.messages ?? []
}

/** For the letters before it: as this computer has it, or else from the server. */
export async function readLetter({ uid }: InboxItem): Promise<Pick<MailMessage, 'fromAddress' | 'fromName' | 'date' | 'text'> | null> {
  const stored = await readStored(uid, [])
  if (stored) return stored
  const answer = await api.mail.get(uid).catch(() => null)
  return answer?.ok ? answer.message : null
}

/** What this computer has of a message, or null before its text was fetched. */
export async function readStored(uid: number, messages: readonly InboxItem[]): Promise<MailMessage | null> {
  const stored = await api.mail.storedThread({ mode: 'one', uids: [uid] }).catch(() => null)
  const found = stored?.ok ? stored.messages[0] : undefined
  if (found?.bodyText == null) return null
  const item = messages.find((one) => one.uid === uid)
  const { fromName, fromAddress, toText: to, subject, date, bodyText: text } = found
  return {
    ...{ uid, fromName, fromAddress, to, subject, date, text, html: null },
    ...{ messageId: item?.messageId ?? null, references: item?.references ?? [], toAddresses: [], ccAddresses: [], replyTo: null },
    attachments: found.attachments.map(({ filename, contentType, sizeBytes: size }) => ({ filename, contentType, size })),
  }
}
