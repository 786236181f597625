// Which messages belong to one conversation.
import { isAnswer, normalizeMailSubject, withoutPrefixes } from '../../../../shared/mail/subject.ts'
import type { InboxItem } from '../../../../shared/records/mail.ts'

type Linked = Pick<InboxItem, 'uid' | 'subject' | 'date' | 'messageId' | 'inReplyTo' | 'references'>
const idsOf = ({ messageId, inReplyTo, references }: Linked): string[] =>
  [messageId, inReplyTo, ...references].filter((id): id is string => Boolean(id))

/** The earlier messages of a conversation, oldest first: what a draft of an answer should know. */
export function collectThreadTrail<T extends Linked>(message: Linked, candidates: readonly T[], limit = 8): T[] {
  const ids = new Set(idsOf(message))
  const taken = new Set<T>()
  for (let before = -1; before !== taken.size; ) {
    before = taken.size
    for (const candidate of candidates) {
      if (taken.has(candidate) || !idsOf(candidate).some((id) => ids.has(id))) continue
      taken.add(candidate)
      for (const id of idsOf(candidate)) ids.add(id)
    }
  }
  const subject = normalizeMailSubject(message.subject)
  if (subject) for (const one of candidates) if (!idsOf(one).length && normalizeMailSubject(one.subject) === subject) taken.add(one)
  return [...taken]
    .filter((one) => one.uid !== message.uid && one.date < message.date)
    .sort((a, b) => a.date - b.date)
    .slice(-limit)
}

export interface MailThread {
  id: string
  subject: string
  /** Oldest first. */
  messages: InboxItem[]
  /** The one that opens with it. */
  latest: InboxItem
  unread: boolean
  flagged: boolean
  hasAttachments: boolean
  participants: string[]
}

const ANSWERED_WITHIN_MS = 28 * 86_400_000

export function groupMailThreads(messages: readonly InboxItem[]): MailThread[] {
  const above = new Map<InboxItem, InboxItem>()
  const top = (message: InboxItem): InboxItem => {
    let found = message
    for (let next = above.get(found); next; next = above.get(found)) found = next
    // The next search ends sooner.
    if (found !== message) above.set(message, found)
    return found
  }
  const join = (one: InboxItem, other: InboxItem | undefined) => {
    if (other && top(one) !== top(other)) above.set(top(other), top(one))
  }
  // Two answers to a letter that is not in the list, such as one of the user's own, belong together too.
  const byId = new Map<string, InboxItem>()
  for (const message of messages) {
    for (const id of idsOf(message)) {
      join(message, byId.get(id))
      byId.set(id, message)
    }
  }
  // Some programs answer without saying to what. A newsletter has the same subject every week, and answers nothing.
  const bySubject = new Map<string, InboxItem>()
  for (const message of [...messages].sort((a, b) => a.date - b.date)) {
    const subject = normalizeMailSubject(message.subject)
    if (!subject || subject === '(no subject)') continue
    const before = bySubject.get(subject)
    const answers = isAnswer(message.subject) && !message.inReplyTo && !message.references.length
    if (answers && before && message.date - before.date < ANSWERED_WITHIN_MS) join(message, before)
    bySubject.set(subject, message)
  }
  const sets = new Map<InboxItem, InboxItem[]>()
  for (const message of messages) {
    const set = sets.get(top(message))
    if (set) set.push(message)
    else sets.set(top(message), [message])
  }
  return [...sets.values()].map(toThread).sort((a, b) => b.latest.date - a.latest.date)
}

/**
 * The conversations of the letters that a list shows, each whole: with those that the list has not loaded, and those that have left the
 * inbox. The newest of the shown letters stands for its conversation.
 */
export function groupWholeThreads(shown: readonly InboxItem[], others: readonly InboxItem[]): MailThread[] {
  const isShown = new Set(shown.map(({ uid }) => uid))
  return groupMailThreads([...shown, ...others.filter(({ uid }) => !isShown.has(uid))])
    .flatMap((thread) => {
      const latest = thread.messages.findLast(({ uid }) => isShown.has(uid))
      return latest ? { ...thread, latest } : []
    })
    .sort((a, b) => b.latest.date - a.latest.date)
}

export const threadOf = (threads: readonly MailThread[], openUid: number | null): MailThread | undefined =>
  threads.find(({ messages }) => messages.some(({ uid }) => uid === openUid))

/** A search gives the best first, and so do its conversations. */
export function byBestMatch(threads: readonly MailThread[], found: readonly InboxItem[]): MailThread[] {
  const place = new Map(found.map(({ uid }, at) => [uid, at]))
  const best = ({ messages }: MailThread) => Math.min(...messages.map(({ uid }) => place.get(uid) ?? found.length))
  return [...threads].sort((a, b) => best(a) - best(b))
}

function toThread(unsorted: InboxItem[]): MailThread {
  const messages = unsorted.sort((a, b) => a.date - b.date)
  const first = messages[0] as InboxItem
  const latest = messages.at(-1) as InboxItem
  return {
    id: first.messageId ?? `thread-${first.uid}`,
    subject: withoutPrefixes(latest.subject) || latest.subject || '(no subject)',
    messages,
    latest,
    unread: messages.some(({ seen }) => !seen),
    flagged: messages.some(({ flagged }) => flagged),
    hasAttachments: messages.some(({ hasAttachments }) => hasAttachments),
    participants: [...new Set(messages.map(({ fromName }) => fromName))],
  }
}

/** "Ann, Bo", or "Ann, Bo +2". */
export function describeParticipants([first = '', second, ...rest]: readonly string[]): string {
  if (!second) return first
  return rest.length ? `${first}, ${second} +${rest.length}` : `${first}, ${second}`
}
