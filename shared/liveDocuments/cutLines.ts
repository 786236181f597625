// One person ends a paragraph in the middle, or joins two, while another writes in them: paragraph by paragraph these have too little in common,
// and words would stand twice or before others. As lines of one text they go together.
import { isObject } from '../records/common.ts'

/** Null where both have changed the same words. */
export type JoinLines = (old: string, first: string, second: string) => string | null
type Sequence = readonly unknown[]

/** The words of a paragraph without any formats. */
function lineOf(element: unknown): string | null {
  if (!isObject(element) || element.type !== 'paragraph') return null
  const { content = [] } = element
  if (!Array.isArray(content)) return null
  const runs = content.map((run) => (isObject(run) && run.type === 'text' && !run.marks && typeof run.text === 'string' ? run.text : '\n'))
  return runs.some((run) => run.includes('\n')) ? null : runs.join('')
}
const linesOf = (list: Sequence): string[] | null => {
  const lines = list.map(lineOf)
  return lines.includes(null) ? null : (lines as string[])
}
const looksOf = (element: unknown) => (isObject(element) ? JSON.stringify({ ...element, content: undefined }) : '')

/** Whether one of these lines stands in two of the others. */
const areCut = (whole: readonly string[], parts: readonly string[]): boolean =>
  parts.some((part, at) => {
    const next = parts[at + 1]?.trim()
    return (
      !!part.trim() && !!next && whole.some((line) => line.startsWith(part.trimEnd()) && sharesEnd(line.slice(part.trimEnd().length), next))
    )
  })
/** The next line may have been written on already, at either end. */
const sharesEnd = (rest: string, next: string): boolean => {
  const words = rest.trim()
  return words !== '' && (next.includes(words) || words.startsWith(next))
}

/** Null where nobody has ended or joined one. */
export function mergeCutLines(base: Sequence, first: Sequence, second: Sequence, join: JoinLines): unknown[] | null {
  const lists = [base, first, second].map(linesOf)
  const [old, own, other] = lists
  if (!old || !own || !other || new Set([...base, ...first, ...second].map(looksOf)).size !== 1) return null
  if (![own, other].some((lines) => areCut(old, lines) || areCut(lines, old))) return null
  const text = join(...([old, own, other].map((lines) => lines.join('\n')) as [string, string, string]))
  if (text === null) return null
  const { content: _, ...look } = first[0] as Record<string, unknown>
  return text.split('\n').map((line) => ({ ...look, ...(line && { content: [{ type: 'text', text: line }] }) }))
}
