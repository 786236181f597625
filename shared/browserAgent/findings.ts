// What a browsing run has found for its user. It grows from round to round: earlier pages are not shown to the model again, so this is
// its memory too. Field names come from the model, so they are looked up in maps and own keys only.
import { cutText } from '../cutText.ts'
import { isObject } from '../records/common.ts'

export interface AgentFindings {
  /** In the order of the columns. */
  fields: string[]
  records: Record<string, string>[]
  answer: string
}

export const MAX_RECORDS = 200
export const MAX_FIELDS = 16
export const MAX_FIELD_NAME = 60
export const MAX_CELL = 500
export const MAX_ANSWER = 4000

export const noFindings = (): AgentFindings => ({ fields: [], records: [], answer: '' })
export const hasFindings = ({ records, answer }: AgentFindings): boolean => records.length > 0 || answer.trim() !== ''

export function cleanCell(value: unknown, most = MAX_CELL): string {
  if (typeof value === 'number') return Number.isFinite(value) ? String(value) : ''
  if (typeof value === 'boolean') return value ? 'yes' : 'no'
  return typeof value === 'string' ? cutText(value.replace(/\s+/g, ' ').trim(), most) : ''
}

const fieldName = (value: unknown): string => cleanCell(value, MAX_FIELD_NAME)
/** A record whose fields may have any name, "__proto__" included. */
const recordOf = (cells: Iterable<readonly [string, string]>): Record<string, string> => Object.fromEntries(cells)

export function normalizeFindings(raw: unknown): AgentFindings {
  if (!isObject(raw)) return noFindings()
  const fields = new Set((Array.isArray(raw.fields) ? raw.fields : []).map(fieldName).filter(Boolean))
  const given = (Array.isArray(raw.records) ? raw.records : []).filter(isObject).slice(0, MAX_RECORDS)
  const cells = given.map((record) => {
    const read = new Map<string, string>()
    for (const [key, value] of Object.entries(record)) {
      const [name, text] = [fieldName(key), cleanCell(value)]
      if (name && text) read.set(name, text)
    }
    return read
  })
  // Fields that the list leaves out come after it.
  for (const record of cells) for (const name of record.keys()) fields.add(name)
  return kept([...fields], cells, cleanCell(raw.answer, MAX_ANSWER))
}

/** Within the limits, and without fields that no record uses. */
function kept(fields: readonly string[], records: readonly ReadonlyMap<string, string>[], answer: string): AgentFindings {
  const first = fields.slice(0, MAX_FIELDS)
  const rows = records
    .map((record) => first.flatMap((name) => (record.has(name) ? [[name, record.get(name) ?? ''] as const] : [])))
    .filter((row) => row.length)
    .slice(0, MAX_RECORDS)
  const used = new Set(rows.flatMap((row) => row.map(([name]) => name)))
  return { fields: first.filter((name) => used.has(name)), records: rows.map(recordOf), answer }
}

/** Records that agree in their first field are one: the later values win, the earlier place stays. */
export function mergeFindings(older: AgentFindings, newer: AgentFindings): AgentFindings {
  const fields = [...new Set([...older.fields, ...newer.fields])].slice(0, MAX_FIELDS)
  const merged = new Map<string, Map<string, string>>()
  for (const record of [...older.records, ...newer.records]) {
    const first = fields.find((name) => Object.hasOwn(record, name))
    const key = first === undefined ? JSON.stringify(record) : `${first}:${record[first]?.toLowerCase()}`
    const known = merged.get(key) ?? new Map<string, string>()
    merged.set(key, known)
    for (const [name, value] of Object.entries(record)) known.set(name, value)
  }
  return kept(fields, [...merged.values()], newer.answer.trim() || older.answer)
}

export function findingsDigest(findings: AgentFindings, maxChars = 4000): string {
  if (!hasFindings(findings)) return 'NOTHING RECORDED YET.'
  const { fields, records, answer } = findings
  const lines = answer.trim() ? [`ANSWER SO FAR: ${answer}`] : []
  if (records.length) lines.push(`RECORDS SO FAR (${records.length}):`)
  for (const [at, record] of records.entries()) {
    const cells = fields.flatMap((name) => (Object.hasOwn(record, name) && record[name] ? [`${name}=${record[name]}`] : []))
    lines.push(`  ${at + 1}. ${cells.join(' | ')}`)
  }
  const text = lines.join('\n')
  return text.length > maxChars ? `${cutText(text, maxChars)}\n  …(truncated)` : text
}
