// A window saves whole texts. What others have written since it read the old one stays.
import { joinTexts, mergeTexts } from '../../shared/mergeTexts.ts'
import type { Cells } from '../../shared/records/table.ts'
import { JOINED_KINDS, mergeContent } from '../../shared/sync/mergeContent.ts'

/** `began`: the content from which the new one was written, if that is known. */
export function besideOthers<Patch extends { content?: string }>(
  patch: Patch,
  { kind, content }: { kind: string; content: string },
  began: string | undefined,
): Patch {
  if (patch.content === undefined || began === undefined) return patch
  if (began === content || patch.content === content || !JOINED_KINDS.includes(kind)) return patch
  const joined = mergeContent(began, patch.content, content)
  return joined ? { ...patch, content: joined.content } : patch
}

/** The same for the notes of a desk or task. */
export const notesBesideOthers = (notes: string, stored: string, began: string | undefined): string =>
  began === undefined || began === stored ? notes : mergeTexts(began, notes, stored)

/** The same for the cells of a table, in the columns `ofWords`. */
export function cellsBesideOthers({ cells, began }: { cells: Cells; began?: Cells }, stored: Cells, ofWords: ReadonlySet<string>): Cells {
  if (!began) return cells
  const textOf = (value: unknown) => String(value ?? '')
  const join = ([column, next]: [string, unknown]) => {
    const [old, now] = [textOf(began[column]), textOf(stored[column])]
    const isNews = ofWords.has(column) && now !== '' && now.trim() !== old.trim()
    return [column, isNews ? joinTexts(old, textOf(next), now, ' / ').text : next]
  }
  return Object.fromEntries(Object.entries(cells).map(join))
}
