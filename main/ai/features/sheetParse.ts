// Rows and column names in a model's answer, in whichever of the usual wrappings they come.
import { isObject, parseJson } from '../../../shared/records/common.ts'

/** What parses first: the object, or the list without one. */
function* candidates(text: string): Generator<unknown> {
  const whole = text.trim()
  // The text inside the first code fence is used; without a fence the whole answer is searched.
  const inside = /```(?:json)?([\s\S]*?)```/i.exec(whole)?.[1]?.trim() ?? whole
  for (const [open, close] of [
    ['{', '}'],
    ['[', ']'],
  ] as const) {
    // From the first opening to the last closing bracket, so prose before and after falls away.
    const [from, to] = [inside.indexOf(open), inside.lastIndexOf(close)]
    if (from >= 0 && to > from) yield parseJson(inside.slice(from, to + 1))
  }
}
/**
 * Tries the candidates in turn and stops at the first that yields an entry. An empty list
 * therefore gives null, the same as no list.
 */
function listIn<T>(text: string, key: string, read: (list: readonly unknown[]) => T[]): T[] | null {
  for (const value of candidates(text)) {
    const list = isObject(value) ? value[key] : value
    const found = Array.isArray(list) ? read(list) : []
    if (found.length) return found
  }
  return null
}
const cellText = (value: unknown): string => String(value ?? '')

/**
 * An entry that isn't a list is dropped, while null inside a row becomes an empty cell so that
 * later cells keep their column.
 */
export const parseSheetRows = (text: string): string[][] | null =>
  listIn(text, 'rows', (rows) => rows.flatMap((row) => (Array.isArray(row) ? [row.map(cellText)] : [])))

export const parseSheetColumns = (text: string): string[] | null =>
  listIn(text, 'columns', (names) => {
    // Keyed by lower case, with the first spelling kept and the order unchanged.
    const kept = new Map<string, string>()
    for (const name of names.map((value) => cellText(value).trim())) {
      const key = name.toLowerCase()
      if (name && !kept.has(key)) kept.set(key, name)
    }
    return [...kept.values()]
  })
