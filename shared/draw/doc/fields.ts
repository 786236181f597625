// What this release does not read of a stored record is carried over as it came, so that a drawing of a newer one survives being
// opened and saved here. A field that is read elsewhere brings its own reader.
import type { Stored } from './values.ts'

export type FieldScope = 'doc' | 'layer' | 'artboard' | 'node'
type FieldReader = (value: unknown) => unknown

const readers = new Map<string, FieldReader>()

/** The reader's answer takes the place of the value; without an answer the field is dropped. */
export function registerDrawField(scope: FieldScope, key: string, read: FieldReader): void {
  readers.set(`${scope} ${key}`, read)
}
export const fieldHook = (scope: FieldScope, key: string): FieldReader | undefined => readers.get(`${scope} ${key}`)

export function extras(record: Stored, known: ReadonlySet<string>, scope?: FieldScope): Stored {
  const kept: [string, unknown][] = []
  for (const key of Object.keys(record)) {
    if (known.has(key)) continue
    const read = scope && fieldHook(scope, key)
    const value = read ? read(record[key]) : record[key]
    if (!read || value !== undefined) kept.push([key, value])
  }
  // Assigned one by one, a field named "__proto__" would become the prototype.
  return kept.length ? Object.fromEntries(kept) : {}
}
