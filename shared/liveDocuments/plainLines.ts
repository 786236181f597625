// Paragraphs without any formats are put together as the lines of one text. Compared one by one, those that somebody has ended in the middle,
// or joined, have too little in common: words would stand there twice, or before others.
import { isObject } from '../records/common.ts'

/** Null where both have changed the same words. */
export type JoinLines = (old: string, first: string, second: string) => string | null
type Sequence = readonly unknown[]

function lineOf(element: unknown): string | null {
  if (!isObject(element) || element.type !== 'paragraph') return null
  const { content = [] } = element
  if (!Array.isArray(content)) return null
  const isPlain = (run: unknown) =>
    isObject(run) && run.type === 'text' && !run.marks && typeof run.text === 'string' && !run.text.includes('\n')
  return content.every(isPlain) ? content.map(({ text }) => text).join('') : null
}
const looksOf = (element: unknown) => (isObject(element) ? JSON.stringify({ ...element, content: undefined }) : '')

/** With an empty line at the end, in which somebody is about to write: as a mere line feed it would be that of the other's next line. */
const hasBegun = (list: Sequence): boolean => list.length > 1 && lineOf(list.at(-1)) === ''
const withoutBegun = (lines: readonly (string | null)[]) => (lines.length > 1 && lines.at(-1) === '' ? lines.slice(0, -1) : lines)

/** Null where there is more than plain lines, or where there was nothing yet. */
export function mergePlainLines(base: Sequence, first: Sequence, second: Sequence, join: JoinLines): unknown[] | null {
  const all = [...base, ...first, ...second]
  if (!all.every((element) => lineOf(element) !== null) || new Set(all.map(looksOf)).size !== 1) return null
  const [old, own, other] = [base, first, second].map((list) => withoutBegun(list.map(lineOf)).join('\n')) as [string, string, string]
  const joined = old.trim() && first.length && second.length ? join(old, own, other) : null
  if (joined === null) return null
  const text = [first, second].some(hasBegun) ? `${joined}\n` : joined
  const { content: _, ...look } = first[0] as Record<string, unknown>
  return text.split('\n').map((line) => ({ ...look, ...(line && { content: [{ type: 'text', text: line }] }) }))
}
