// Reading the nodes of rich text: their words, what they are made of, their first table.
import type { DocNode, RowsForm } from './forms.ts'
import { writeTextRows } from './textRows.ts'

const HOLDERS = new Set(['bulletList', 'orderedList', 'taskList', 'listItem', 'taskItem', 'blockquote', 'callout'])
const LISTS = new Set(['bulletList', 'orderedList', 'taskList'])
const USUAL = new Set([
  ...HOLDERS,
  ...['paragraph', 'text', 'hardBreak', 'heading', 'table', 'tableRow', 'tableCell', 'tableHeader', 'codeBlock', 'horizontalRule', 'image'],
])

const isInLine = ({ type }: DocNode) => type === 'text' || type === 'hardBreak'

/** Only still there until somebody agrees that it goes: nobody reads it as part of the text. */
export const isStruckOut = ({ marks = [], content = [] }: DocNode): boolean =>
  marks.some(({ type }) => type === 'deletion') || (content.length > 0 && content.every(isStruckOut))

/** Of one block or one piece of a line; blocks inside it stand on lines of their own. Among words there are none, whatever else is there. */
export function nodeText(node: DocNode): string {
  const { type, text, content = [] } = node
  if (isStruckOut(node)) return ''
  if (type === 'hardBreak') return '\n'
  return text ?? content.map(nodeText).join(content.some(isInLine) ? '' : '\n')
}

/** A table keeps its rows; every other line is a row of one cell. */
export function rowsOfNodes(nodes: readonly DocNode[]): string[][] {
  return nodes.flatMap((node): string[][] => {
    const { type, content = [] } = node
    if (type === 'table') return cellsOfTable(content)
    if (HOLDERS.has(type)) return rowsOfNodes(content)
    const text = nodeText(node).trim()
    return text ? [[text]] : []
  })
}

/** Cells that are merged leave blank ones behind, so that each text stays below its heading. */
export function cellsOfTable(rows: readonly DocNode[], textOf = (cell: DocNode) => nodeText(cell).trim()): string[][] {
  /** So many rows more are taken in each column by a cell above. */
  const taken: number[] = []
  return rows.map(({ content = [] }) => {
    const texts: string[] = []
    const skipTaken = () => {
      for (let left = taken[texts.length]; left; left = taken[texts.length]) {
        taken[texts.length] = left - 1
        texts.push('')
      }
    }
    for (const cell of content) {
      skipTaken()
      const start = texts.length
      const width = Math.max(1, Number(cell.attrs?.colspan ?? 1))
      texts.push(textOf(cell), ...Array<string>(width - 1).fill(''))
      taken.length = Math.max(taken.length, texts.length)
      taken.fill(Math.max(1, Number(cell.attrs?.rowspan ?? 1)) - 1, start, texts.length)
    }
    skipTaken()
    return texts
  })
}

export const plainTextOfNodes = (nodes: readonly DocNode[]): string =>
  rowsOfNodes(nodes)
    .map((row) => row.join('\t'))
    .join('\n')

const linesOfBlock = (node: DocNode): string =>
  HOLDERS.has(node.type)
    ? (node.content ?? [])
        .filter((inner) => !isStruckOut(inner))
        .map(linesOfBlock)
        .join('\n')
    : node.type === 'table'
      ? tableText(node)
      : nodeText(node)
const tableText = ({ content = [] }: DocNode): string => writeTextRows(cellsOfTable(content))

const withoutMarks = ({ marks: _, ...node }: DocNode): DocNode => ({
  ...node,
  ...(node.content && { content: node.content.map(withoutMarks) }),
})

/** Whoever copies only what is struck out wants just that. */
export function readNodes(copied: readonly DocNode[]): DocNode[] {
  const read = copied.filter((node) => !isStruckOut(node))
  return read.length ? read : copied.map(withoutMarks)
}

/** For the text fields of other programs: blocks apart, items and rows on lines of their own, tabs between cells. */
export function copiedTextOfNodes(copied: readonly DocNode[]): string {
  const nodes = readNodes(copied)
  if (nodes[0]?.type === 'tableRow') return writeTextRows(cellsOfTable(nodes))
  return nodes
    .filter(({ type }) => type !== 'image')
    .map(linesOfBlock)
    .join('\n\n')
}

export interface ContentTally {
  tables: number
  images: number
  headings: number
  lists: number
  quotes: number
  codeBlocks: number
  marks: Set<string>
  /** Types that not every text knows, such as mentions and live widgets. */
  other: Set<string>
}

export function tallyDocContent(nodes: readonly DocNode[]): ContentTally {
  const tally: ContentTally = {
    tables: 0,
    images: 0,
    headings: 0,
    lists: 0,
    quotes: 0,
    codeBlocks: 0,
    marks: new Set(),
    other: new Set(),
  }
  const visit = ({ type, marks = [], content = [] }: DocNode) => {
    if (type === 'table') tally.tables++
    else if (type === 'heading') tally.headings++
    else if (type === 'blockquote') tally.quotes++
    else if (type === 'codeBlock') tally.codeBlocks++
    else if (LISTS.has(type)) tally.lists++
    else if (type === 'image') tally.images++
    else if (!USUAL.has(type)) tally.other.add(type)
    for (const mark of marks) tally.marks.add(mark.type)
    content.forEach(visit)
  }
  nodes.forEach(visit)
  return tally
}

export function extractFirstTable(nodes: readonly DocNode[]): (RowsForm & { spans: boolean }) | null {
  for (const node of nodes) {
    if (node.type !== 'table') {
      const inner = node.content && extractFirstTable(node.content)
      if (inner) return inner
      continue
    }
    const lines = (node.content ?? []).filter(({ type }) => type === 'tableRow')
    const cells = lines.flatMap(({ content = [] }) => content)
    const first = lines[0]?.content ?? []
    return {
      rows: cellsOfTable(lines),
      header: first.length > 0 && first.every(({ type }) => type === 'tableHeader'),
      spans: cells.some(({ attrs }) => Number(attrs?.colspan ?? 1) > 1 || Number(attrs?.rowspan ?? 1) > 1),
    }
  }
  return null
}
