// The words of text boxes and shapes, and changes to them that keep how the rest looks.
import type { Paragraph, ShapeElement, TextElement, TextRun, Words } from './types.ts'

export type WordElement = TextElement | (ShapeElement & Words)
/** Text boxes, and the shapes that somebody has written in. */
export const hasWords = (element: { type: string; paragraphs?: unknown } | undefined): element is WordElement =>
  element?.type === 'text' || (element?.type === 'shape' && element.paragraphs !== undefined)

export const paragraphText = ({ runs }: Paragraph): string => runs.map(({ text }) => text).join('')
/** Of boxes with a line height: their lines are as high as their own words ask for, not as the text of the page does. */
export function lineSize({ lineHeight }: Pick<Words, 'lineHeight'>, { runs }: Paragraph): number | undefined {
  return lineHeight ? Math.max(0, ...runs.map(({ fontSize = 0 }) => fontSize)) || undefined : undefined
}
/** What stands before a line of a numbered list. It counts on over blank lines and over what lies deeper, and any other line ends it. */
export function listNumber(paragraphs: readonly Paragraph[], at: number): number {
  const level = paragraphs[at]?.bulletLevel ?? 0
  let number = 1
  for (let before = at - 1; before >= 0; before--) {
    const { runs = [], listStyle = 'none', bulletLevel = 0 } = paragraphs[before] ?? {}
    if (bulletLevel > level && listStyle !== 'none') continue
    if (listStyle !== 'number' || bulletLevel !== level) break
    if (runs.some(({ text }) => text)) number++
  }
  return number
}
export const elementText = ({ paragraphs }: Pick<Words, 'paragraphs'>): string => paragraphs.map(paragraphText).join('\n')

export interface TextRange {
  start: number
  end: number
}

/** Ranges of the joined text. The new text looks like the run in which its range begins. */
export function replaceInRuns<R extends { text: string }>(runs: readonly R[], ranges: readonly TextRange[], replacement: string): R[] {
  let now = [...runs]
  for (const { start, end } of [...ranges].sort((a, b) => b.start - a.start)) {
    let at = 0
    let isPlaced = false
    now = now.map((run) => {
      const from = at
      at += run.text.length
      const overlaps = start < at && end > from
      const holdsPoint = start === end && start >= from && start <= at && !isPlaced
      if (!overlaps && !holdsPoint) return run
      const before = run.text.slice(0, Math.max(0, start - from))
      const after = run.text.slice(Math.max(0, end - from))
      const isFirst = !isPlaced && start >= from
      if (isFirst) isPlaced = true
      return { ...run, text: before + (isFirst ? replacement : '') + after }
    })
  }
  const kept = now.filter(({ text }) => text)
  const [first] = runs
  return kept.length || !first ? kept : [{ ...first, text: '' }]
}

/** A line for each paragraph. What was not typed anew keeps its bold and coloured words. */
export function withPlainText<E extends Words>(element: E, text: string): E {
  if (elementText(element) === text) return element
  const before = element.paragraphs
  const lines = text.split('\n')
  const isSame = (paragraph: Paragraph | undefined, line: string | undefined) =>
    paragraph !== undefined && line !== undefined && paragraphText(paragraph) === line
  let head = 0
  while (head < lines.length && isSame(before[head], lines[head])) head++
  let tail = 0
  while (tail < Math.min(lines.length, before.length) - head && isSame(before.at(-1 - tail), lines.at(-1 - tail))) tail++
  const paragraphs = lines.map((line, index): Paragraph => {
    if (index < head) return before[index] as Paragraph
    if (index >= lines.length - tail) return before[before.length - (lines.length - index)] as Paragraph
    // A further line looks like the one above it.
    const model = index < before.length - tail ? before[index] : before[Math.min(index, before.length - tail) - 1]
    return retype(model ?? before[0] ?? { runs: [{ text: '' }] }, line)
  })
  return { ...element, paragraphs }
}

function retype(paragraph: Paragraph, line: string): Paragraph {
  const old = paragraphText(paragraph)
  let start = 0
  while (start < Math.min(old.length, line.length) && old[start] === line[start]) start++
  let rest = 0
  while (rest < Math.min(old.length, line.length) - start && old.at(-1 - rest) === line.at(-1 - rest)) rest++
  const runs = replaceInRuns(paragraph.runs, [{ start, end: old.length - rest }], line.slice(start, line.length - rest))
  return { ...paragraph, runs }
}

export const styleRuns = <E extends Words>(element: E, style: Partial<Omit<TextRun, 'text'>>): E => ({
  ...element,
  paragraphs: element.paragraphs.map((paragraph) => ({ ...paragraph, runs: paragraph.runs.map((run) => ({ ...run, ...style })) })),
})
export const styleParagraphs = <E extends Words>(element: E, style: Partial<Omit<Paragraph, 'runs'>>): E => ({
  ...element,
  paragraphs: element.paragraphs.map((paragraph) => ({ ...paragraph, ...style })),
})
