// What is being written right now. An answer or a reload that was made before a write must not take back what the user did since.
import type { Widget, WidgetPatch } from '../../../../shared/records/widget.ts'

type Field = keyof Widget
const underWay = new Map<string, Map<Field, number>>()
const answered = new Map<string, number>()
let turn = 0

/** Returns the write's number. */
export function beginWrite(id: string, patch: WidgetPatch): number {
  const fields = underWay.get(id) ?? new Map<Field, number>()
  underWay.set(id, fields)
  turn++
  for (const field of Object.keys(patch) as Field[]) fields.set(field, turn)
  return turn
}

/** False when a newer write of this widget has been answered already: this answer is out of date. */
export function endWrite(id: string, write: number): boolean {
  const fields = underWay.get(id)
  for (const [field, last] of fields ?? []) if (last === write) fields?.delete(field)
  if (!fields?.size) underWay.delete(id)
  if (write < (answered.get(id) ?? 0)) return false
  answered.set(id, write)
  return true
}

/** The core's record, with the window's own values in the fields still being written. */
export function withOwnFields(record: Widget, own: Widget | undefined): Widget {
  const fields = underWay.get(record.id)
  if (!own || !fields) return record
  const kept = [...fields.keys()].map((field) => [field, own[field]])
  return { ...record, ...Object.fromEntries(kept) }
}

/** Keeps the identity of a record that says nothing new, so that nothing is drawn again. */
export function unlessSame(record: Widget, own: Widget | undefined): Widget {
  if (!own) return record
  const fields = Object.keys(record) as Field[]
  return fields.every((field) => field === 'updatedAt' || Object.is(record[field], own[field])) ? own : record
}
