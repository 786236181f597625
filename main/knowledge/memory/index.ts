// The assistant's long-term memory of the user. Nothing is deleted: what was forgotten or replaced is only switched off.
import { newId } from '../../../shared/newId.ts'
import { MEMORY_KINDS, type MemoryInput, type MemoryItem } from '../../../shared/records/memory.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { inTransaction, sql } from '../../db/statements.ts'

export * from './extract.ts'

type Row = Omit<MemoryItem, 'active'> & { active: number }
const SELECT = `SELECT id, kind, text, subject, due, source, source_ref AS sourceRef, confidence, active, created_at AS createdAt,
  updated_at AS updatedAt FROM zv_memory`
const rowToItem = (row: Row): MemoryItem => ({ ...row, active: row.active === 1 })

/** Words that say nothing about whether two sentences mean the same. */
const AUXILIARY: ReadonlySet<string> = new Set(
  `the a an and or but of to in on at by for with from as is are was were be been will would shall should has have had do does did that this
  these those it its their his her my our your`.split(/\s+/),
)
const plainWords = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{N}\s]/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
const contentWords = (text: string): Set<string> =>
  new Set(
    plainWords(text)
      .split(' ')
      .filter((word) => word && !AUXILIARY.has(word)),
  )

export const memoryDedupKey = (kind: string, text: string, subject: string): string => `${kind}:${plainWords(subject)}:${plainWords(text)}`

type Compared = Pick<MemoryItem, 'kind' | 'text' | 'subject'> & Partial<Pick<MemoryItem, 'source'>>
/** Whether the next memory says nearly the same as the prior one and takes its place. */
export function memorySupersedes(next: Compared, prior: Compared): boolean {
  if (next.kind !== prior.kind || plainWords(next.subject) !== plainWords(prior.subject)) return false
  const [words, known] = [contentWords(next.text), contentWords(prior.text)]
  const smaller = Math.min(words.size, known.size)
  const shared = [...words].filter((word) => known.has(word)).length
  // An invoice for Anna and a contract for Anna are two promises, though most of their words are the same. And whoever writes down that Mia
  // is allergic to nuts, and then that Leo is, wants both remembered.
  const isExact = next.kind === 'commitment' || (next.source === 'user' && prior.source === 'user')
  return shared >= 2 && (isExact ? shared === smaller : 3 * shared >= 2 * smaller)
}

function update(row: Row, { due, sourceRef, confidence = 1 }: MemoryInput): void {
  sql('UPDATE zv_memory SET due = ?, source_ref = ?, confidence = ?, active = 1, updated_at = ? WHERE id = ?').run(
    due === undefined ? row.due : due.trim(),
    sourceRef ?? row.sourceRef,
    Math.max(row.confidence, confidence),
    Date.now(),
    row.id,
  )
}
function insert(input: MemoryInput, key: string): string {
  const id = newId()
  const now = Date.now()
  const { kind, text, subject = '', due = '', source = 'user', sourceRef = '', confidence = 1 } = input
  sql(
    `INSERT INTO zv_memory (id, kind, text, subject, due, source, source_ref, confidence, active, dedup_key, created_at, updated_at, org_id)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, 1, ?, ?, ?, ?)`,
  ).run(id, kind, text.trim(), subject.trim(), due.trim(), source, sourceRef, confidence, key, now, now, getActiveOrgId())
  return id
}
const byId = (id: string): MemoryItem => rowToItem(sql<[string], Row>(`${SELECT} WHERE id = ?`).get(id) as Row)

function add(input: MemoryInput, together: ReadonlySet<string>): MemoryItem | null {
  const { kind, text, subject = '', source = 'user' } = input
  if (!text.trim()) return null
  const org = getActiveOrgId()
  const key = memoryDedupKey(kind, text.trim(), subject.trim())
  const known = sql<[string, string], Row>(`${SELECT} WHERE org_id = ? AND dedup_key = ?`).get(org, key)
  if (known) {
    // What the user has forgotten must not come back because its document is read again.
    if (!known.active && source !== 'user') return null
    update(known, input)
    return byId(known.id)
  }
  const next = byId(insert(input, key))
  const others = sql<[string, string, string], Row>(`${SELECT} WHERE org_id = ? AND kind = ? AND active = 1 AND id <> ?`).all(
    org,
    kind,
    next.id,
  )
  for (const prior of others) {
    const isStated = prior.source === 'user' && next.source !== 'user'
    if (isStated || together.has(prior.id) || !memorySupersedes(next, rowToItem(prior))) continue
    sql('UPDATE zv_memory SET active = 0, superseded_by = ?, updated_at = ? WHERE id = ?').run(next.id, Date.now(), prior.id)
  }
  return next
}

/** null when there is nothing to remember. */
export const addMemory = (input: MemoryInput): MemoryItem | null => inTransaction(() => add(input, new Set()))

/** Those of one text: none of them takes the place of another. */
export function addMemories(inputs: readonly MemoryInput[]): MemoryItem[] {
  return inTransaction(() => {
    const added = new Map<string, MemoryItem>()
    for (const input of inputs) {
      const item = add(input, new Set(added.keys()))
      if (item) added.set(item.id, item)
    }
    return [...added.values()]
  })
}

/** Commitments first, then the newest. */
export const listMemories = (limit = 100): MemoryItem[] =>
  sql<[string, number], Row>(
    `${SELECT} WHERE org_id = ? AND active = 1 ORDER BY kind = 'commitment' DESC, updated_at DESC, rowid DESC LIMIT ?`,
  )
    .all(getActiveOrgId(), limit)
    .map(rowToItem)

const SHARES = { commitment: 1 / 2, preference: 1 / 4, fact: 1 / 4 } as const

/** Some of each kind, so that many promises leave room for what the user likes. */
export function listMemoriesBalanced(limit = 12): MemoryItem[] {
  const ofKind = sql<[string, string, number], Row>(
    `${SELECT} WHERE org_id = ? AND active = 1 AND kind = ? ORDER BY updated_at DESC, rowid DESC LIMIT ?`,
  )
  const pools = MEMORY_KINDS.map((kind) => ({ kind, items: ofKind.all(getActiveOrgId(), kind, limit).map(rowToItem) }))
  const taken = new Set(pools.flatMap(({ kind, items }) => items.slice(0, Math.max(1, Math.round(limit * SHARES[kind])))))
  const [commitments = [], ...others] = pools.map(({ items }) => items)
  for (const item of [...commitments, ...others.flat().sort((a, b) => b.updatedAt - a.updatedAt)]) {
    if (taken.size >= limit) break
    taken.add(item)
  }
  const chosen = new Set([...taken].slice(0, limit))
  return pools.flatMap(({ items }) => items.filter((item) => chosen.has(item)))
}

export const forgetMemory = (id: string): boolean =>
  sql('UPDATE zv_memory SET active = 0, updated_at = ? WHERE id = ? AND org_id = ?').run(Date.now(), id, getActiveOrgId()).changes > 0
