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
const BULLETS = '-*+•'
const TASK = /^\[([ xX])\]\s+/
const SEPARATOR = /^\s*\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?\s*$/
const DEEPEST = 10

/** The first place from there on that is not blank. Nearly always that is a plain letter behind plain spaces. */
function wordsAt(line: string, from = 0): number {
  let at = from
  while (at < line.length && line.charCodeAt(at) === 32) at++
  if (at === line.length) return at
  const code = line.charCodeAt(at)
  return code > 32 && code < 128 ? at : line.length - line.slice(at).trimStart().length
}

const isDigit = (code: number) => code >= 48 && code <= 57
/** The end of the "-" or "12." with which a list item begins there, or -1. */
function markerEnd(line: string, from: number): number {
  let at = from
  while (at < line.length && isDigit(line.charCodeAt(at))) at++
  const isMarker = at === from ? BULLETS.includes(line[at] ?? ' ') : at - from < 10 && (line[at] === '.' || line[at] === ')')
  if (!isMarker) return -1
  at++
  return at === line.length || wordsAt(line, at) > at ? at : -1
}

const isTableStart = (line: string, next = '') => line.includes('|') && next.includes('-') && next.includes('|') && SEPARATOR.test(next)

/** The first sign of a line tells which patterns are worth a try; most lines are words and need none. */
const RULE_SIGNS = '-*_'
const fenceOf = (line: string, sign: string) => (sign === '`' || sign === '~' ? FENCE.exec(line) : null)
const headingOf = (line: string, sign: string) => (sign === '#' ? HEADING.exec(line) : null)
const isRule = (line: string, sign: string) => RULE_SIGNS.includes(sign) && RULE.test(line)
const isQuote = (line: string, sign: string) => sign === '>' && QUOTE.test(line)

/** Of a line whose words begin at `indent`. */
function startsBlock(line: string, indent: number, next: string | undefined): boolean {
  const sign = line[indent] ?? ''
  return (
    fenceOf(line, sign) !== null ||
    headingOf(line, sign) !== null ||
    isRule(line, sign) ||
    isQuote(line, sign) ||
    markerEnd(line, indent) >= 0 ||
    isTableStart(line, next)
  )
}

function cellsOf(line: string): string[] {
  const row = line.trim()
  const inner = row.startsWith('|') ? row.slice(1) : row
  if (!inner.includes('\\')) return (inner.endsWith('|') ? inner.slice(0, -1) : inner).split('|').map((cell) => cell.trim())
  return inner
    .replace(/(?<!\\)\|$/, '')
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|'))
}
function alignOf(cell: string): Align {
  const [left, right] = [cell.startsWith(':'), cell.endsWith(':')]
  return left && right ? 'center' : right ? 'right' : left ? 'left' : null
}

/** The lines of one list from `from` on, by item, and the first line behind it. */
function readList(lines: readonly string[], from: number): { items: string[][]; end: number } {
  const base = wordsAt(lines[from] ?? '')
  const isOrdered = isDigit((lines[from] ?? '').charCodeAt(base))
  const items: string[][] = []
  let inside = 0
  let at = from
  for (; at < lines.length; at++) {
    const line = lines[at] ?? ''
    const own = items.at(-1)
    const depth = wordsAt(line)
    if (depth === line.length) {
      own?.push('')
      continue
    }
    const marker = depth < base + 2 ? markerEnd(line, depth) : -1
    if (marker >= 0 && !isRule(line, line[depth] ?? '')) {
      if (isDigit(line.charCodeAt(depth)) !== isOrdered) break
      inside = marker + Math.min(Math.max(wordsAt(line, marker) - marker, 1), 4)
      items.push([line.slice(inside)])
    } else if (own && depth >= base + 2) own.push(line.slice(Math.min(depth, inside)))
    else if (own && own.at(-1) !== '' && !startsBlock(line, depth, lines[at + 1])) own.push(line.slice(depth))
    else break
  }
  return { items, end: at }
}

function itemOf(lines: string[], depth: number): ListItem {
  const first = lines[0] ?? ''
  const task = first.startsWith('[') ? TASK.exec(first) : null
  if (task) lines[0] = first.slice(task[0].length)
  return { checked: task ? task[1] !== ' ' : null, blocks: readBlocks(lines, depth + 1) }
}

function readBlocks(lines: readonly string[], depth: number): Block[] {
  const blocks: Block[] = []
  eachBlock(lines, depth, (block) => blocks.push(block))
  return blocks
}

/** The first line from there on that fails the test. */
function endOf(lines: readonly string[], from: number, test: (line: string) => boolean): number {
  let at = from
  while (at < lines.length && test(lines[at] ?? '')) at++
  return at
}

function eachBlock(lines: readonly string[], depth: number, add: (block: Block) => void): void {
  let at = 0
  while (at < lines.length) {
    const line = lines[at] ?? ''
    const indent = wordsAt(line)
    if (indent === line.length) {
      at++
      continue
    }
    const sign = line[indent] ?? ''
    const fence = fenceOf(line, sign)
    const heading = headingOf(line, sign)
    if (fence) {
      const [, mark = '```', info = ''] = fence
      const end = endOf(lines, at + 1, (one) => !(one.trim().startsWith(mark) && !one.trim().replaceAll(mark[0] ?? '`', '')))
      add({ type: 'code', language: info.trim().split(/\s/)[0] ?? '', text: lines.slice(at + 1, end).join('\n') })
      at = end + 1
    } else if (heading) {
      at++
      add({ type: 'heading', level: heading[1]?.length ?? 1, children: parseInline(heading[2] ?? '') })
    } else if (isRule(line, sign)) {
      at++
      add({ type: 'rule' })
    } else if (depth < DEEPEST && isQuote(line, sign)) {
      const end = endOf(lines, at, (one) => QUOTE.test(one))
      const inner = lines.slice(at, end).map((one) => one.replace(QUOTE, ''))
      at = end
      add({ type: 'quote', blocks: readBlocks(inner, depth + 1) })
    } else if (depth < DEEPEST && markerEnd(line, indent) >= 0) {
      const start = isDigit(line.charCodeAt(indent)) ? Number.parseInt(line.slice(indent), 10) : null
      const { items, end } = readList(lines, at)
      at = Math.max(end, at + 1)
      add({ type: 'list', start, items: items.map((own) => itemOf(own, depth)) })
    } else if (isTableStart(line, lines[at + 1])) {
      const align = cellsOf(lines[at + 1] ?? '').map(alignOf)
      const head = cellsOf(line)
      const end = endOf(lines, at + 2, (one) => one.includes('|'))
      const rows = lines.slice(at + 2, end).map(cellsOf)
      at = end
      const fitted = rows.map((row) => head.map((_, column) => parseInline(row[column] ?? '')))
      add({ type: 'table', align, head: head.map((cell) => parseInline(cell)), rows: fitted })
    } else {
      let text = line.slice(indent)
      for (at++; at < lines.length; at++) {
        const one = lines[at] ?? ''
        const own = wordsAt(one)
        if (own === one.length || startsBlock(one, own, lines[at + 1])) break
        text += `\n${one.slice(own)}`
      }
      add({ type: 'paragraph', children: parseInline(text.trimEnd()) })
    }
  }
}

const linesOf = (text: string) => (text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text).replaceAll('\t', '    ').split('\n')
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
    if (afterBlank && !fence && line.trim() && !/^\s/.test(line) && markerEnd(line, 0) < 0) {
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
