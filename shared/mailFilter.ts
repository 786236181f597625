// Which messages of a mailbox a desk wants to see.
import { bareLetters } from './bareLetters.ts'
import { isObject } from './records/common.ts'

export interface InboxRules {
  /** Parts of a name, an address or a domain; any may match. */
  from: string[]
  subject: string[]
  unreadOnly: boolean
  flaggedOnly: boolean
  withAttachments: boolean
  sinceDays: number | null
}
export interface FilteredMessage {
  fromName: string
  fromAddress: string
  subject: string
  date: number | null
  seen: boolean
  flagged: boolean
  hasAttachments: boolean
}

const DAY = 86_400_000
const texts = (value: unknown) => (Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [])
export function readInboxRules(value: unknown): InboxRules | null {
  if (!isObject(value)) return null
  return {
    from: texts(value.from),
    subject: texts(value.subject),
    unreadOnly: value.unreadOnly === true,
    flaggedOnly: value.flaggedOnly === true,
    withAttachments: value.withAttachments === true,
    sinceDays: typeof value.sinceDays === 'number' ? value.sinceDays : null,
  }
}

const plain = (text: string) => bareLetters(text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()).replace(/\s+/g, ' ').trim()
function holdsOne(terms: readonly string[]): (text: string) => boolean {
  const wanted = terms.map(plain).filter((term) => term)
  if (!wanted.length) return () => true
  return (text) => {
    const found = plain(text)
    return wanted.some((term) => found.includes(term))
  }
}

/** For many messages: the rules are made ready once. */
export function mailFilterTest(rules: InboxRules, now: number): (message: FilteredMessage) => boolean {
  const [isFrom, isAbout] = [holdsOne(rules.from), holdsOne(rules.subject)]
  return (message) => {
    if ((rules.unreadOnly && message.seen) || (rules.flaggedOnly && !message.flagged)) return false
    if (rules.withAttachments && !message.hasAttachments) return false
    if (!isFrom(`${message.fromName} ${message.fromAddress}`) || !isAbout(message.subject)) return false
    if (!rules.sinceDays || rules.sinceDays <= 0) return true
    return message.date !== null && message.date > 0 && now - message.date <= rules.sinceDays * DAY
  }
}
export const matchesMailFilter = (message: FilteredMessage, rules: InboxRules, now: number): boolean => mailFilterTest(rules, now)(message)

/** What a tag holds: by its rules, and by two lists of message numbers that have the last word. */
export interface TagRule {
  rules: Partial<InboxRules>
  pinned: readonly number[]
  excluded: readonly number[]
}
export function mailTagTest({ rules, pinned, excluded }: TagRule, now: number): (message: FilteredMessage & { uid: number }) => boolean {
  const read = readInboxRules(rules)
  // A tag without rules carries what was pinned to it, and not the whole inbox.
  const hasRules = read && (read.from.length || read.subject.length || read.unreadOnly || read.flaggedOnly || read.withAttachments)
  const matches = read && hasRules ? mailFilterTest(read, now) : () => false
  return (message) => !excluded.includes(message.uid) && (pinned.includes(message.uid) || matches(message))
}

/** The rules in a few words, for people. */
export function describeMailFilter({ from, subject, unreadOnly, flaggedOnly, withAttachments, sinceDays }: Partial<InboxRules>): string {
  const parts = [
    from?.length && `from ${from.join(' or ')}`,
    subject?.length && `about ${subject.join(' or ')}`,
    unreadOnly && 'unread',
    flaggedOnly && 'flagged',
    withAttachments && 'with attachments',
    sinceDays && `in the last ${sinceDays} days`,
  ].filter(Boolean)
  return parts.join(' · ') || 'Everything in the inbox'
}
