// The little Markdown of stickies and notes: lines, task boxes, bullets and pipe tables. Every change names its line in the raw text.

export type NoteBlock =
  { type: 'table'; headers: string[]; rows: string[][]; index: number } | { type: 'line'; text: string; index: number }

const SEPARATOR = /^\|?\s*:?-{2,}:?\s*(?:\|\s*:?-{2,}:?\s*)*\|?$/
const TASK = /^((?:[-*+]\s+)?)\[([ xX])\](?:\s+(.*))?$/
const BULLET = /^[-*+•]\s+(.*)$/

const isRow = (line: string | undefined): line is string => !!line?.includes('|')
const isSeparator = (line: string | undefined) => isRow(line) && SEPARATOR.test(line.trim())

function cellsOf(line: string): string[] {
  const inner = line
    .trim()
    .replace(/^\|/, '')
    .replace(/(?<!\\)\|$/, '')
  return inner.split(/(?<!\\)\|/).map((cell) => cell.trim().replaceAll('\\|', '|'))
}

export function splitNoteBlocks(content: string): NoteBlock[] {
  const lines = content.split('\n')
  const blocks: NoteBlock[] = []
  for (let index = 0; index < lines.length; index++) {
    const text = lines[index] ?? ''
    if (!isRow(text) || !isSeparator(lines[index + 1])) {
      blocks.push({ type: 'line', text, index })
      continue
    }
    const start = index
    const rows: string[][] = []
    index++
    for (let next = lines[index + 1]; isRow(next) && !isSeparator(next); next = lines[index + 1]) {
      rows.push(cellsOf(next))
      index++
    }
    blocks.push({ type: 'table', headers: cellsOf(text), rows, index: start })
  }
  return blocks
}

export type NoteLine =
  { type: 'task'; done: boolean; text: string } | { type: 'bullet'; text: string } | { type: 'text'; text: string } | { type: 'empty' }

export function readNoteLine(line: string): NoteLine {
  const trimmed = line.trim()
  const task = TASK.exec(trimmed)
  if (task) return { type: 'task', done: task[2] !== ' ', text: task[3] ?? '' }
  const bullet = BULLET.exec(trimmed)
  if (bullet) return { type: 'bullet', text: bullet[1] ?? '' }
  return trimmed ? { type: 'text', text: line } : { type: 'empty' }
}

const MARK = /^(\s*)(?:([-*+•])\s+)?(?:(\[)[ xX]\]\s+)?/

/** What Enter writes at the end of that line: a list goes on. An empty point of a list ends it, and its mark goes. */
export function afterEnter(line: string): { insert: string } | { clear: true } | null {
  const [mark = '', indent = '', bullet, box] = MARK.exec(line) ?? []
  if (!bullet && !box) return null
  if (!line.slice(mark.length).trim()) return { clear: true }
  return { insert: `\n${indent}${bullet ? `${bullet} ` : ''}${box ? '[ ] ' : ''}` }
}

const onLines = (text: string, change: (line: string, index: number) => string) => text.split('\n').map(change).join('\n')

/** Lines with words. Tables stay tables. */
function onWrittenLines(text: string, change: (line: string) => string): string {
  const lines = new Set(splitNoteBlocks(text).flatMap(({ type, index }) => (type === 'line' ? index : [])))
  return onLines(text, (line, index) => (lines.has(index) && line.replace(MARK, '').trim() ? change(line) : line))
}

export const toggleTaskLine = (text: string, at: number): string =>
  onLines(text, (line, index) => (index === at ? line.replace(/\[([ xX])\]/, (_, mark) => (mark === ' ' ? '[x]' : '[ ]')) : line))

export const hasTasks = (text: string): boolean => /^[ \t]*(?:[-*+][ \t]+)?\[[ xX]\](?:[ \t]|$)/m.test(text)

/** Turns every line into a task, or takes all boxes away again. */
export function toggleChecklist(text: string): string {
  if (hasTasks(text)) {
    return onLines(text, (line) => {
      const task = TASK.exec(line.trim())
      return task ? `${/^\s*/.exec(line)?.[0] ?? ''}${task[3] ?? ''}` : line
    })
  }
  if (!text.trim()) return '[ ] '
  // Typed in a hurry, a box is "[]".
  return onWrittenLines(text, (line) => line.replace(/^(\s*)(?:[-*+•]\s+)?(?:\[\]\s+)?(?=\S)/, '$1[ ] '))
}

/** The whole note, for who has no words marked in it; and back again. */
export function toggleBold(text: string): string {
  const plain = text.replace(/\*\*(.+?)\*\*/g, '$1')
  const bold = onWrittenLines(plain, (line) => {
    // "2**10" says something else.
    if (line.includes('**')) return line
    const mark = MARK.exec(line)?.[0] ?? ''
    return `${mark}**${line.slice(mark.length).trimEnd()}**`
  })
  return bold === text ? plain : bold
}

export const bulletAll = (text: string): string =>
  onWrittenLines(text, (line) => (readNoteLine(line).type === 'text' ? line.replace(/^\s*/, '$&- ') : line))

export type BoldPiece = { bold: boolean; text: string }

export function splitBold(text: string): BoldPiece[] {
  return text
    .split(/(\*\*.+?\*\*)/)
    .filter(Boolean)
    .map((part) => (/^\*\*.+\*\*$/.test(part) ? { bold: true, text: part.slice(2, -2) } : { bold: false, text: part }))
}
