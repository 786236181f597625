// Reads what agents send: models give numbers as text and leave things out. Nothing here fails.
import { isObject } from '../../../shared/records/common.ts'

/** Trimmed; empty for nothing. */
export const str = (value: unknown): string => (value === undefined || value === null ? '' : String(value).trim())

/** A number, or a text that is one. */
export function asNumber(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : null
}

/** A whole number within bounds; the fallback is given as it is. */
export function num(value: unknown, fallback: number, min: number, max: number): number {
  const number = asNumber(value)
  return number === null ? fallback : Math.min(max, Math.max(min, Math.trunc(number)))
}

export function bool(value: unknown, fallback: boolean): boolean {
  if (typeof value === 'boolean') return value
  return value === 'true' || (value !== 'false' && fallback)
}

/** Null also for a day that its month does not have, which would be read as one of the next month. */
export function parseIsoMs(value: unknown): number | null {
  const written = str(value)
  const time = Date.parse(written)
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})/.exec(written) ?? []
  const isNoDay = day !== undefined && new Date(Date.UTC(Number(year), Number(month) - 1, Number(day))).getUTCDate() !== Number(day)
  return Number.isNaN(time) || isNoDay ? null : time
}

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
export const textsOf = (value: unknown): string[] => listOf(value).map(str)
export const filledTexts = (value: unknown): string[] => textsOf(value).filter((text) => text)
export const commaTexts = (value: unknown): string[] => filledTexts(str(value).split(','))
export const fieldsOf = (value: unknown): Record<string, unknown> => (isObject(value) ? value : {})

const MOST_ITEMS = 200
const MOST_BRANCHES = 60
const DEEPEST = 6

/** Items for a task list: texts, or objects with a title. */
export function mcpItems(raw: unknown): { title: string; dueAt: number | null }[] {
  return listOf(raw)
    .slice(0, MOST_ITEMS)
    .flatMap((entry) => {
      const { title, dueAt } = typeof entry === 'string' ? { title: entry, dueAt: null } : fieldsOf(entry)
      const due = typeof dueAt === 'number' && Number.isFinite(dueAt) ? dueAt : parseIsoMs(dueAt)
      return str(title) ? [{ title: str(title), dueAt: due }] : []
    })
}

export interface OutlineBranch {
  label: string
  children: OutlineBranch[]
}
export function mcpOutline(raw: unknown, depth = 0): OutlineBranch[] {
  if (depth > DEEPEST) return []
  return listOf(raw)
    .slice(0, MOST_BRANCHES)
    .map(fieldsOf)
    .flatMap(({ label, children }) => (str(label) ? [{ label: str(label), children: mcpOutline(children, depth + 1) }] : []))
}
