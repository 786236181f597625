// What a readable export or import came to, in one sentence.

import { isObject } from '../../../../shared/records/common.ts'
import { formatFullDay } from '../../lib/dates.ts'

export interface Outcome {
  tone: 'good' | 'bad'
  text: string
}

const number = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)
const text = (value: unknown) => (typeof value === 'string' ? value : '')
const good = (words: string): Outcome => ({ tone: 'good', text: words })
const bad = (words: string): Outcome => ({ tone: 'bad', text: words })
const records = (count: number) => `${count.toLocaleString()} records`

export function exported({ ok, error, path, bytes, counts }: Record<string, unknown>): Outcome {
  if (ok !== true) return bad(text(error) || 'Export failed.')
  const total = isObject(counts) ? Object.values(counts).reduce<number>((sum, count) => sum + number(count), 0) : 0
  const name = text(path).split(/[/\\]/).at(-1) ?? ''
  const size = (number(bytes) / 1e6).toFixed(1)
  return good(`Exported ${records(total)} to ${name} (${size} MB). File contents are referenced, not embedded — see the note inside.`)
}

export function imported({ ok, reason, imported: added, skipped, exportedAt }: Record<string, unknown>): Outcome {
  if (ok !== true) return bad(text(reason) || 'Import failed.')
  const made = new Date(typeof exportedAt === 'number' ? exportedAt : text(exportedAt))
  const parts = [
    `Imported ${records(number(added))}`,
    number(skipped) ? `, skipped ${number(skipped).toLocaleString()} already here` : '',
    exportedAt && !Number.isNaN(made.getTime()) ? ` (from an export made ${formatFullDay(made.getTime())})` : '',
  ]
  return good(`${parts.join('')}. Nothing existing was overwritten.`)
}

/** Of a backup that was saved. */
export const missingFiles = (count: number): string =>
  count === 1 ? '1 file could not be read and is missing in it' : `${count.toLocaleString()} files could not be read and are missing in it`
