// Counts the inbox on this computer and shows parts of it: a tag, what carries none, or what some rules let through. All of it is
// looked at, however much the window has loaded, and in slices, since a large mailbox would hold up the core.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { type FilteredMessage, mailFilterTest, mailTagTest, readInboxRules } from '../../shared/mailFilter.ts'
import type { MailCount, MailOverview, MailPart, StoredMail } from '../../shared/records/mail.ts'
import { sql } from '../db/statements.ts'
import { type MailboxScope, placeOf, selectMail } from './store.ts'
import { listMailTags } from './tags.ts'

const SLICE = 2000
type Header = FilteredMessage & { uid: number; number: number; date: number }
type Row = Omit<Header, 'seen' | 'flagged' | 'hasAttachments'> & Record<'seen' | 'flagged' | 'hasAttachments', number>

/** The newest first. */
async function walkInbox(scope: MailboxScope, visit: (message: Header) => void): Promise<void> {
  const next = sql<unknown[], Row>(
    `SELECT number, uid, from_name AS fromName, from_address AS fromAddress, subject, date, seen, flagged, has_attachments AS hasAttachments
     FROM mail_messages WHERE account_key = ? AND mailbox = ? AND headers_at > 0 AND (date < ? OR (date = ? AND uid < ?))
     ORDER BY date DESC, uid DESC LIMIT ${SLICE}`,
  )
  const place = placeOf(scope)
  let date = Number.MAX_SAFE_INTEGER
  let uid = 0
  for (;;) {
    const rows = next.all(...place, date, date, uid)
    for (const row of rows) visit({ ...row, seen: row.seen === 1, flagged: row.flagged === 1, hasAttachments: row.hasAttachments === 1 })
    const last = rows.at(-1)
    if (!last || rows.length < SLICE) return
    date = last.date
    uid = last.uid
    await nextTurn()
  }
}

const nothing = (): MailCount => ({ count: 0, unread: 0 })
function add(counts: MailCount, { seen }: Header): void {
  counts.count++
  if (!seen) counts.unread++
}

export async function countInbox(scope: MailboxScope): Promise<MailOverview> {
  const overview: MailOverview = { inbox: nothing(), unsorted: nothing(), tags: {} }
  const now = Date.now()
  const tags = listMailTags().map((tag) => {
    const counts = nothing()
    overview.tags[tag.id] = counts
    return { counts, carries: mailTagTest(tag, now) }
  })
  await walkInbox(scope, (message) => {
    add(overview.inbox, message)
    const carried = tags.filter(({ carries }) => carries(message))
    for (const { counts } of carried) add(counts, message)
    if (!carried.length) add(overview.unsorted, message)
  })
  return overview
}

function testOf(part: MailPart): (message: Header) => boolean {
  const now = Date.now()
  if ('rules' in part) {
    const rules = readInboxRules(part.rules)
    return rules ? mailFilterTest(rules, now) : () => true
  }
  const tags = listMailTags()
  if ('tagId' in part) {
    const tag = tags.find(({ id }) => id === part.tagId)
    // A tag that is gone hides nothing.
    return tag ? mailTagTest(tag, now) : () => true
  }
  const tests = tags.map((tag) => mailTagTest(tag, now))
  return (message) => !tests.some((carries) => carries(message))
}

export async function listPart(part: MailPart, limit: number, scope: MailboxScope): Promise<MailCount & { messages: StoredMail[] }> {
  const isHeld = testOf(part)
  const counts = nothing()
  const numbers: number[] = []
  await walkInbox(scope, (message) => {
    if (!isHeld(message)) return
    add(counts, message)
    if (numbers.length < limit) numbers.push(message.number)
  })
  const messages = selectMail('WHERE number IN (SELECT value FROM json_each(?)) ORDER BY date DESC, uid DESC', JSON.stringify(numbers))
  return { ...counts, messages }
}
