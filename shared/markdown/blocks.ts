// Markdown as the assistant writes it, read into blocks.
import { type Inline, parseInline } from './inline.ts'

export interface ListItem {
  /** null: no task. */
  checked: boolean | null
  blocks: Block[]
}
export type Align = 'left' | 'center' | 'right' | null
export type Block =
  | { type: 'heading'; level: number; children: Inline[] }
  | { type: 'paragraph'; children: Inline[] }
  | { type: 'list'; start: number | null; items: ListItem[] }
  | { type: 'quote'; blocks: Block[] }
  | { type: 'code'; language: string; text: string }
  | { type: 'table'; align: Align[]; head: Inline[][]; rows: Inline[][][] }
  | { type: 'rule' }

const FENCE = /^ {0,3}(`{3,}|~{3,})\s*([^`]*)$/
const HEADING = /^ {0,3}(#{1,6})(?:\s+(.*?))?(?:\s+#+)?\s*$/
const RULE = /^ {0,3}([-*_])(?:\s*\1){2,}\s*$/
const QUOTE = /^ {0,3}>\s?/
const ITEM = /^(\s*)([-*+•]|\d{1,9}[.)])(\s+|$)/
const TASK = /^\[([ xX])\]\s+/
const SEPARATOR = /^\s*\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?\s*$/
const DEEPEST = 10

const isTableStart = (line: string, next: string | undefined) =>
  line.includes('|') && next?.includes('-') && next.includes('|') && SEPARATOR.test(next)
/** Most lines are words: one look says so. */
const MAY_START = /^\s*[`~#*_>+•\-\d]/
const startsBlock = (line: string, next: string | undefined) =>
  (MAY_START.test(line) && (FENCE.test(line) || HEADING.test(line) || RULE.test(line) || QUOTE.test(line) || ITEM.test(line))) ||
  isTableStart(line, next)

function cellsOf(line: string): string[] {
  const inner = line
    .trim()
    .replace(/^\|/, '')
    .replace(/(?<!\\)\|$/, '')
  return inner.split(/(?<!\\)\|/).map((cell) => cell.trim().replaceAll('\\|', '|'))
}
function alignOf(cell: string): Align {
  const [left, right] = [cell.startsWith(':'), cell.endsWith(':')]
  return left && right ? 'center' : right ? 'right' : left ? 'left' : null
}

const indentOf = (line: string) => line.length - line.trimStart().length

/** The lines of one list from `from` on, by item, and the first line behind it. */
function readList(lines: readonly string[], from: number): { items: string[][]; end: number } {
  const [, indent = '', marker = ''] = ITEM.exec(lines[from] ?? '') ?? []
  const base = indent.length
  const isOrdered = /\d/.test(marker)
  const items: string[][] = []
  let inside = 0
  let at = from
  for (; at < lines.length; at++) {
    const line = lines[at] ?? ''
    const own = items.at(-1)
    if (!line.trim()) {
      own?.push('')
      continue
    }
    const item = ITEM.exec(line)
    const depth = indentOf(line)
    if (item && depth < base + 2 && !RULE.test(line)) {
      if (/\d/.test(item[2] ?? '') !== isOrdered) break
      inside = item[0].trimEnd().length + Math.min(Math.max((item[3] ?? '').length, 1), 4)
      items.push([line.slice(inside)])
    } else if (own && depth >= base + 2) own.push(line.slice(Math.min(depth, inside)))
    else if (own && own.at(-1) !== '' && !startsBlock(line, lines[at + 1])) own.push(line.trimStart())
    else break
  }
  return { items, end: at }
}

function itemOf(lines: string[], depth: number): ListItem {
  const task = TASK.exec(lines[0] ?? '')
  const rest = task ? [(lines[0] ?? '').slice(task[0].length), ...lines.slice(1)] : lines
  return { checked: task ? task[1] !== ' ' : null, blocks: readBlocks(rest, depth + 1) }
}

function readBlocks(lines: readonly string[], depth: number): Block[] {
  const blocks: Block[] = []
  eachBlock(lines, depth, (block) => blocks.push(block))
  return blocks
}

function eachBlock(lines: readonly string[], depth: number, add: (block: Block) => void): void {
  let at = 0
  const take = (test: (line: string) => boolean) => {
    const from = at
    while (at < lines.length && test(lines[at] ?? '')) at++
    return lines.slice(from, at)
  }
  while (at < lines.length) {
    const line = lines[at] ?? ''
    const mayStart = MAY_START.test(line)
    const fence = mayStart ? FENCE.exec(line) : null
    const heading = mayStart ? HEADING.exec(line) : null
    if (!line.trim()) at++
    else if (fence) {
      at++
      const [, mark = '```', info = ''] = fence
      const text = take((one) => !(one.trim().startsWith(mark) && !one.trim().replaceAll(mark[0] ?? '`', '')))
      at++
      add({ type: 'code', language: info.trim().split(/\s/)[0] ?? '', text: text.join('\n') })
    } else if (heading) {
      at++
      add({ type: 'heading', level: heading[1]?.length ?? 1, children: parseInline(heading[2] ?? '') })
    } else if (mayStart && RULE.test(line)) {
      at++
      add({ type: 'rule' })
    } else if (mayStart && depth < DEEPEST && QUOTE.test(line)) {
      const inner = take((one) => QUOTE.test(one)).map((one) => one.replace(QUOTE, ''))
      add({ type: 'quote', blocks: readBlocks(inner, depth + 1) })
    } else if (mayStart && depth < DEEPEST && ITEM.test(line)) {
      const start = Number.parseInt(ITEM.exec(line)?.[2] ?? '', 10)
      const { items, end } = readList(lines, at)
      at = Math.max(end, at + 1)
      add({ type: 'list', start: Number.isNaN(start) ? null : start, items: items.map((item) => itemOf(item, depth)) })
    } else if (isTableStart(line, lines[at + 1])) {
      const align = cellsOf(lines[at + 1] ?? '').map(alignOf)
      const head = cellsOf(line)
      at += 2
      const rows = take((one) => one.includes('|')).map(cellsOf)
      const fitted = rows.map((row) => head.map((_, column) => parseInline(row[column] ?? '')))
      add({ type: 'table', align, head: head.map((cell) => parseInline(cell)), rows: fitted })
    } else {
      const from = at++
      take((one) => one.trim() !== '' && !startsBlock(one, lines[at + 1]))
      const text = lines.slice(from, at).map((one) => one.trimStart())
      add({ type: 'paragraph', children: parseInline(text.join('\n').trimEnd()) })
    }
  }
}

const linesOf = (text: string) => text.replace(/\r\n?/g, '\n').replaceAll('\t', '    ').split('\n')
export const parseMarkdown = (text: string): Block[] => readBlocks(linesOf(text), 0)

/** Hands over one block after the other, so that those of a long text never stand in memory together. */
export const eachMarkdownBlock = (text: string, take: (block: Block) => void): void => eachBlock(linesOf(text), 0, take)

/**
 * The text in parts that can be drawn each by itself, so that a growing answer draws only its last one anew. A part ends at a
 * blank line before an unindented line that is no list item, outside fences.
 */
export function splitMarkdown(text: string): string[] {
  const parts: string[] = []
  let own: string[] = []
  let fence = ''
  let afterBlank = false
  for (const line of text.split('\n')) {
    const mark = FENCE.exec(line)?.[1] ?? ''
    if (afterBlank && !fence && line.trim() && !/^\s/.test(line) && !ITEM.test(line)) {
      parts.push(own.join('\n'))
      own = []
    }
    if (!fence) fence = mark
    else if (line.trim().startsWith(fence) && !line.trim().replaceAll(fence[0] ?? '`', '')) fence = ''
    afterBlank = !line.trim()
    own.push(line)
  }
  return [...parts, own.join('\n')].filter((part) => part.trim())
}
