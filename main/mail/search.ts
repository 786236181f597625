// Finds stored messages by their words, senders and dates, and gathers the threads they belong to.
import type { MailSearchFilter, MailSearchHit, StoredMail } from '../../shared/records/mail.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { conversationsOf } from './conversations.ts'
import { clamp, getStoredAttachments, getStoredMail, type MailboxScope, placeOf, selectMail } from './store.ts'

const STOP_WORDS = new Set(
  `the and for was were what when who how why did does you your me my about from with that this there their have has had are any all can
  could would should said say says tell find show get got into out over been email emails mail inbox message messages
  a am an as at be by do go he i if in is it no of on or so to up us we`.split(/\s+/),
)
const DAY_MS = 86_400_000

/** Each word of weight as a match expression of the index. */
function wordsOf(question: string): string[] {
  const words = question
    .toLowerCase()
    .replace(/[^\p{L}\p{N}\s]+/gu, ' ')
    .split(/\s+/)
    .filter((word) => word.length >= 3 && !STOP_WORDS.has(word))
  return [...new Set(words)].map(matchOf)
}
function matchOf(word: string): string {
  const isPlural = word.length > 4 && word.endsWith('s') && !word.endsWith('ss')
  return isPlural ? `"${word}"* OR "${word.slice(0, -1)}"*` : `"${word}"*`
}

/** Free text as a match expression of the index, or null when no word of weight is in it. */
export const toMailFtsQuery = (question: string): string | null => wordsOf(question).join(' OR ') || null

/**
 * What somebody typed to find a letter. Each piece between blanks has to stand in it, also a short one; an address or "Q3/2025" is one
 * piece. Words such as "the" count only where nothing else is left.
 */
function typedWords(query: string): { match: string; isWeighty: boolean } | null {
  const pieces = query
    .toLowerCase()
    .split(/\s+/)
    .map((piece) => piece.replace(/[^\p{L}\p{N}]+/gu, ' ').trim())
    .filter(Boolean)
  const weighty = pieces.filter((piece) => !STOP_WORDS.has(piece))
  const wanted = [...new Set(weighty.length ? weighty : pieces)]
  return wanted.length ? { match: wanted.map((piece) => `(${matchOf(piece)})`).join(' AND '), isWeighty: weighty.length > 0 } : null
}

export interface MailSearch extends MailboxScope {
  limit?: number
  beforeDate?: number
  filter?: MailSearchFilter
}
interface Row {
  number: number
  sender: string
  subject: string
}

/** With all the words. Those that have them in the subject or the sender come first, and of equals the newest. */
export function searchStoredMail(query: string, { limit, beforeDate, filter = {}, ...scope }: MailSearch): MailSearchHit[] {
  const most = clamp(limit, 12, 500)
  const wanted = (list: readonly string[] | undefined) => (list ?? []).map((one) => one.trim().toLowerCase()).filter(Boolean)
  const [from, subject] = [wanted(filter.from), wanted(filter.subject)]
  const { unreadOnly, flaggedOnly, withAttachments, sinceDays, after, before } = filter
  const conditions: [condition: string, value?: unknown][] = []
  if (unreadOnly) conditions.push(['seen = 0'])
  if (flaggedOnly) conditions.push(['flagged = 1'])
  if (withAttachments) conditions.push(['has_attachments = 1'])
  if (sinceDays != null) conditions.push(['date >= ?', Date.now() - sinceDays * DAY_MS])
  if (after != null) conditions.push(['date >= ?', after])
  if (before != null) conditions.push(['date < ?', before])
  const isNarrowed = conditions.length + from.length + subject.length > 0
  const typed = typedWords(query)
  // "What is unread?" asks for what is unread.
  const words = typed && (typed.isWeighty || !isNarrowed) ? typed.match : null
  if (!words && !isNarrowed) return []
  if (beforeDate) conditions.push(['date < ?', beforeDate])

  const holds = (text: string, terms: readonly string[]) => !terms.length || terms.some((term) => text.toLowerCase().includes(term))
  const found = new Set<number>()
  const collect = (match: string | null) => {
    // Walking down the dates and asking for membership takes a hundredth of ranking all matches first.
    const all: typeof conditions = match
      ? [...conditions, ['number IN (SELECT rowid FROM mail_fts WHERE mail_fts MATCH ?)', match]]
      : conditions
    const rows = sql<unknown[], Row>(
      `SELECT number, from_name || ' ' || from_address AS sender, subject FROM mail_messages
       WHERE account_key = ? AND mailbox = ? ${all.map(([condition]) => `AND ${condition}`).join(' ')} ORDER BY date DESC, uid DESC`,
    ).iterate(...placeOf(scope), ...all.flatMap(([, value]) => (value === undefined ? [] : [value])))
    for (const row of rows) {
      if (found.size >= most) break
      if (holds(row.sender, from) && holds(row.subject, subject)) found.add(row.number)
    }
  }
  try {
    if (words) collect(`{subject sender} : (${words})`)
    if (found.size < most) collect(words)
    return [...found].flatMap((number) => readHit(number, 0, scope))
  } catch (error) {
    console.error('[mail] a search failed:', error)
    return []
  }
}

const readHit = (number: number, score: number, scope: MailboxScope): MailSearchHit[] =>
  selectMail('WHERE number = ?', number).map((message) => ({ message, attachments: getStoredAttachments(message.uid, scope), score }))

/** So many messages are weighed for a word at most: the core stands still meanwhile. */
const MOST_WEIGHED = 1000

/**
 * The messages that answer a question, the best first and of equals the newest. A word counts the more the fewer messages have it:
 * the one offer of a caterer stands before fifty newsletters that speak of costs too.
 */
export function answeringMail(question: string, { limit, ...scope }: MailboxScope & { limit: number }): MailSearchHit[] {
  const count = sqlValue<[string], number>('SELECT count(*) FROM mail_fts WHERE mail_fts MATCH ?')
  const newest = sql<unknown[], { number: number; date: number }>(
    `SELECT number, date FROM mail_messages WHERE account_key = ? AND mailbox = ?
     AND number IN (SELECT rowid FROM mail_fts WHERE mail_fts MATCH ?) ORDER BY date DESC, uid DESC LIMIT ${MOST_WEIGHED}`,
  )
  const words = wordsOf(question)
    .map((match) => ({ match, messages: count.get(match) ?? 0 }))
    .filter(({ messages }) => messages > 0)
    .sort((a, b) => a.messages - b.messages)
  const all = sqlValue<[], number>('SELECT count(*) FROM mail_messages').get() ?? 0
  const found = new Map<number, { date: number; score: number }>()
  const asked: string[] = []
  for (const { match, messages } of words) {
    // Where a rarer word has found something, a common one only tells those finds apart.
    const isCommon = messages > MOST_WEIGHED && found.size > 0
    const wanted = isCommon ? `(${asked.join(' OR ')}) AND (${match})` : match
    for (const { number, date } of newest.all(...placeOf(scope), wanted))
      found.set(number, { date, score: (found.get(number)?.score ?? 0) + Math.log(1 + all / messages) })
    if (!isCommon) asked.push(match)
  }
  return [...found]
    .sort(([, a], [, b]) => b.score - a.score || b.date - a.date)
    .slice(0, limit)
    .flatMap(([number, { score }]) => readHit(number, score, scope))
}

export interface ThreadSearch extends MailboxScope {
  mode: 'one' | 'thread'
  uids: readonly number[]
  rootMessageId?: string
  limit?: number
}

const speaksOf = ({ messageId, inReplyTo, references }: StoredMail, id: string): boolean =>
  messageId === id || inReplyTo === id || references.includes(id)

/**
 * The given messages, or all that belong to their conversation; oldest first. `rootMessageId` names any message of it. It decides
 * over the numbers, which name other messages once the server has counted anew.
 */
export function storedThread({ mode, uids, rootMessageId: named, limit, ...scope }: ThreadSearch): StoredMail[] {
  const place = placeOf(scope)
  const byDate = (messages: readonly StoredMail[]) => [...messages].sort((a, b) => a.date - b.date)
  const given = [...new Set(uids)].flatMap((uid) => {
    const message = getStoredMail(uid, scope)
    return message && (!named || !message.messageId || speaksOf(message, named)) ? message : []
  })
  const own = named
    ? selectMail('WHERE account_key = ? AND mailbox = ? AND message_id = ? ORDER BY headers_at DESC LIMIT 1', ...place, named)
    : []
  if (mode === 'one') return byDate(given.length ? given : own)
  const most = clamp(limit, 50, 200)
  const known = [...given, ...own]
  const thread = conversationsOf(
    known.map(({ uid }) => uid),
    scope,
    named ? [named] : [],
  )
  // The letter that is named may be gone while others still speak of it.
  const others =
    thread.length || !named ? [] : selectMail('WHERE account_key = ? AND mailbox = ? AND instr(refs, ?) LIMIT ?', ...place, named, most)
  return byDate(thread.length ? thread : others).slice(0, most)
}
