// Saved ways of looking at the inbox. They live here alone: no tag touches the mail server.
import { randomUUID } from 'node:crypto'
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { MailTag, MailTagDraft, MailTagPatch } from '../../shared/records/mail.ts'
import { inTransaction, sql, sqlValue, updateColumns } from '../db/statements.ts'
import { getAccountKey } from './account.ts'

interface Row extends Omit<MailTag, 'rules' | 'pinned' | 'excluded'> {
  account: string | null
  rules: string
  pinned: string
  excluded: string
}
const toUids = (text: string): number[] =>
  text
    .split(',')
    .map((part) => Number.parseInt(part, 10))
    .filter(Number.isFinite)
const fromUids = (uids: readonly number[]): string => [...new Set(uids.filter(Number.isFinite))].join(',')

function toTag({ account, ...row }: Row): MailTag {
  const rules = parseJson(row.rules)
  // Numbers of messages mean something only to the account they were listed for.
  const counts = account === null || account === getAccountKey()
  return {
    ...row,
    colour: row.colour || 'sky',
    rules: isObject(rules) ? rules : {},
    pinned: counts ? toUids(row.pinned) : [],
    excluded: counts ? toUids(row.excluded) : [],
  }
}
const select = (rest: string, ...values: string[]): MailTag[] =>
  sql<string[], Row>(
    `SELECT id, name, colour, rules, node_id AS nodeId, pinned, excluded, sort_order AS sortOrder, created_at AS createdAt, updated_at AS updatedAt,
      lists_account AS account FROM mail_folders ${rest}`,
  )
    .all(...values)
    .map(toTag)

export const listMailTags = (): MailTag[] => select('ORDER BY sort_order, name COLLATE NOCASE')
export const getMailTag = (id: string): MailTag | null => select('WHERE id = ?', id)[0] ?? null

/** One that was deleted comes back as it was, with its id. */
export function createMailTag({ id = randomUUID(), name, colour, rules, nodeId, ...kept }: MailTagDraft & Partial<MailTag>): MailTag {
  const now = Date.now()
  const order = sqlValue<[], number>('SELECT COALESCE(MAX(sort_order) + 1, 0) FROM mail_folders').get() ?? 0
  sql(
    'INSERT INTO mail_folders (id, name, colour, rules, node_id, sort_order, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
  ).run(...[id, name?.trim() || 'New tag', colour || 'sky', JSON.stringify(rules ?? {}), nodeId ?? null, order, now, now])
  return updateMailTag(id, { pinned: kept.pinned, excluded: kept.excluded, sortOrder: kept.sortOrder }) as MailTag
}

export function updateMailTag(id: string, patch: MailTagPatch): MailTag | null {
  const { name, colour, rules, nodeId, sortOrder } = patch
  const known = patch.pinned || patch.excluded ? getMailTag(id) : null
  const columns: Record<string, unknown> = {
    ...(name?.trim() && { name: name.trim() }),
    ...(colour !== undefined && { colour: colour || 'sky' }),
    ...(rules !== undefined && { rules: JSON.stringify(rules ?? {}) }),
    ...(nodeId !== undefined && { node_id: nodeId }),
    ...(known && {
      pinned: fromUids(patch.pinned ?? known.pinned),
      excluded: fromUids(patch.excluded ?? known.excluded),
      lists_account: getAccountKey(),
    }),
    ...(sortOrder !== undefined && { sort_order: sortOrder }),
  }
  if (Object.keys(columns).length) updateColumns('mail_folders', id, { ...columns, updated_at: Date.now() })
  return getMailTag(id)
}

export const deleteMailTag = (id: string): boolean => sql('DELETE FROM mail_folders WHERE id = ?').run(id).changes > 0

/** Into one list and out of the other, so that the last word holds. */
function force(id: string, uid: number, into: 'pinned' | 'excluded', outOf: 'pinned' | 'excluded'): MailTag | null {
  const tag = getMailTag(id)
  return tag && updateMailTag(id, { [into]: [...tag[into], uid], [outOf]: tag[outOf].filter((one) => one !== uid) })
}
export const pinToTag = (id: string, uid: number): MailTag | null => force(id, uid, 'pinned', 'excluded')
export const excludeFromTag = (id: string, uid: number): MailTag | null => force(id, uid, 'excluded', 'pinned')

export function reorderMailTags(ids: readonly string[]): MailTag[] {
  inTransaction(() => {
    for (const [sort_order, id] of ids.entries()) updateColumns('mail_folders', id, { sort_order, updated_at: Date.now() })
  })
  return listMailTags()
}
