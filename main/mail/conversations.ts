// Which stored letters belong together by what they answer, however long ago they came and wherever they lie by now.
import type { StoredMail } from '../../shared/records/mail.ts'
import { CONVERSATION_ROOT } from '../db/schema/mail.ts'
import { sql } from '../db/statements.ts'
import { type MailboxScope, placeOf, selectMail } from './store.ts'

const MOST_LETTERS = 500
/** A chain of answers that each name only the one before. */
const MOST_STEPS = 50

interface Links {
  number: number
  messageId: string | null
  root: string | null
}
const LINKS = `SELECT number, message_id AS messageId, ${CONVERSATION_ROOT} AS root FROM mail_messages WHERE account_key = ? AND mailbox = ?`
const AMONG = 'IN (SELECT value FROM json_each(?))'

/** The letters with these numbers and all others of their conversations, or of those that `ids` name; in no order. */
export function conversationsOf(uids: readonly number[], scope: MailboxScope, ids: readonly string[] = []): StoredMail[] {
  const place = placeOf(scope)
  const found = new Set<number>()
  const asked = new Set<string>()
  // Two searches that an index answers each; joined by OR they would read the whole mailbox.
  const search = sql<unknown[], Links>(`${LINKS} AND message_id ${AMONG} UNION ${LINKS} AND ${CONVERSATION_ROOT} ${AMONG}`)
  let letters = sql<unknown[], Links>(`${LINKS} AND uid ${AMONG}`).all(...place, JSON.stringify(uids))
  let next = [...ids]
  for (let step = 0; step < MOST_STEPS && found.size < MOST_LETTERS; step++) {
    for (const { number, messageId, root } of letters) {
      found.add(number)
      for (const id of [messageId, root]) if (id && !asked.has(id)) next.push(id)
    }
    if (!next.length) break
    for (const id of next) asked.add(id)
    const names = JSON.stringify(next)
    letters = search.all(...place, names, ...place, names).filter(({ number }) => !found.has(number))
    next = []
  }
  return withoutDoubles(selectMail(`WHERE number ${AMONG}`, JSON.stringify([...found])))
}

/** Brought back by another device, or delivered twice, a letter has a second number: the one in the inbox counts. */
export function withoutDoubles<T extends { messageId: string | null; away?: boolean }>(letters: readonly T[]): T[] {
  const there = new Set(letters.flatMap(({ away, messageId }) => (away ? [] : (messageId ?? []))))
  return letters.filter(({ away, messageId }) => !away || !messageId || !there.has(messageId))
}
