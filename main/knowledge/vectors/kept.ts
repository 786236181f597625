// The stored vectors, unpacked and kept: reading thousands of them from the database for each question would take seconds.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { getDb, onDatabaseClose } from '../../db/database.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { inTransaction, sql } from '../../db/statements.ts'

export type MeaningType = 'knowledge' | 'document' | `chunk:${'document' | 'widget' | 'file' | 'chat'}`

export interface Tagged {
  model: string
  /** Of length 1, so that the product of two is their cosine. */
  vector: Float32Array
}
interface Kept {
  vectors: Map<string, Tagged>
  /** What changed since the reading began, which then comes too late for it. */
  changed: Set<string>
  read: Promise<void>
}

/** By type and organisation. */
const kept = new Map<string, Kept>()
onDatabaseClose(() => kept.clear())
const keyOf = (type: MeaningType) => `${type} ${getActiveOrgId()}`

export function unitVector(numbers: readonly number[]): Float32Array {
  const vector = Float32Array.from(numbers)
  const length = Math.sqrt(vector.reduce((sum, value) => sum + value * value, 0))
  return length > 0 ? vector.map((value) => value / length) : vector
}
/** 0 for vectors of two lengths. */
export function cosineOfUnits(a: Float32Array, b: Float32Array): number {
  if (a.length !== b.length) return 0
  let product = 0
  for (let at = 0; at < a.length; at++) product += (a[at] as number) * (b[at] as number)
  return product
}

function unpack(stored: string | null): Float32Array | null {
  try {
    const numbers: unknown = JSON.parse(stored ?? '')
    return Array.isArray(numbers) && numbers.length && numbers.every(Number.isFinite) ? unitVector(numbers) : null
  } catch {
    return null
  }
}

/** So many at once: a few milliseconds of work. */
const PAGE = 60

async function readVectors(type: MeaningType, { vectors, changed }: Omit<Kept, 'read'>): Promise<void> {
  const db = getDb()
  const org = getActiveOrgId()
  const page = sql<[string, string, string], { id: string; model: string | null; stored: string | null }>(
    `SELECT item_id AS id, model, vector_json AS stored FROM zv_embeddings WHERE item_type = ? AND org_id = ? AND item_id > ?
     ORDER BY item_id LIMIT ${PAGE}`,
  )
  for (let after = ''; db.open; await nextTurn()) {
    const rows = page.all(type, org, after)
    for (const { id, model, stored } of rows) {
      const vector = changed.has(id) ? null : unpack(stored)
      if (vector) vectors.set(id, { model: model ?? '', vector })
    }
    const last = rows.at(-1)
    if (!last) return
    after = last.id
  }
}

/** Of the active organisation, by id. Nobody but this module changes them. */
export async function keptVectors(type: MeaningType): Promise<ReadonlyMap<string, Tagged>> {
  const key = keyOf(type)
  let own = kept.get(key)
  if (!own) {
    const empty = { vectors: new Map(), changed: new Set<string>() }
    own = { ...empty, read: readVectors(type, empty) }
    kept.set(key, own)
  }
  try {
    await own.read
  } catch (error) {
    kept.delete(key)
    throw error
  }
  return own.vectors
}

export interface NewVector {
  id: string
  numbers: readonly number[]
}
/** No more digits than the kept form has: half the text. */
const pack = (numbers: readonly number[]) => JSON.stringify(numbers.map((value) => Number(value.toPrecision(7))))

export function setEmbeddings(type: MeaningType, model: string, made: readonly NewVector[]): void {
  const org = getActiveOrgId()
  const write = sql(
    `INSERT INTO zv_embeddings (item_type, item_id, model, dim, updated_at, org_id, vector_json) VALUES (?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (item_type, item_id) DO UPDATE SET model = excluded.model, dim = excluded.dim, updated_at = excluded.updated_at,
       org_id = excluded.org_id, vector_json = excluded.vector_json`,
  )
  inTransaction(() => {
    for (const { id, numbers } of made) write.run(type, id, model, numbers.length, Date.now(), org, pack(numbers))
  })
  const own = kept.get(keyOf(type))
  for (const { id, numbers } of made) {
    own?.changed.add(id)
    own?.vectors.set(id, { model, vector: unitVector(numbers) })
  }
}

/** With every change of a text: its old meaning would stand for the new words. */
export function forgetMeanings(type: MeaningType, ids: readonly string[]): void {
  if (!ids.length) return
  sql('DELETE FROM zv_embeddings WHERE item_type = ? AND item_id IN (SELECT value FROM json_each(?))').run(type, JSON.stringify(ids))
  for (const [key, { vectors, changed }] of kept) {
    if (!key.startsWith(`${type} `)) continue
    for (const id of ids) {
      changed.add(id)
      vectors.delete(id)
    }
  }
}
