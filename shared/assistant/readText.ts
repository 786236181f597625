// Models write an object or a number where a text belongs.
import { isObject } from '../records/common.ts'

/** The text that was meant, or the empty text. */
export function readText(value: unknown): string {
  if (typeof value === 'string') return value
  if (typeof value === 'number' || typeof value === 'boolean') return String(value)
  if (Array.isArray(value)) {
    return value
      .map(readText)
      .filter((text) => text)
      .join(', ')
  }
  if (!isObject(value)) return ''
  const named = [value.label, value.title, value.text, value.name, value.value].find((part) => typeof part === 'string' && part.trim())
  return readText(named)
}
