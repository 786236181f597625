// Paragraphs and rows that somebody suggests to add. Word marks the end of a paragraph as new; in a document here it is the paragraph
// that begins there.

import { withoutCommentMarks } from '../../../shared/writing/commentMarks.ts'
import type { Losses } from '../losses.ts'
import { all, at, childOf, childrenOf, textOf, type Xml } from '../package.ts'
import { type Change, changeOf } from './runs.ts'
import { type Element, elementsOf, isElement, type Node, childrenOf as nodesIn, textOf as wordsOf } from './tree.ts'

const ADDED = ['w:ins', 'w:moveTo']
const TAKEN = ['w:del', 'w:moveFrom']

/** Words and pictures that stand there whatever is decided about the changes of these kinds. */
const wordsBeside = (node: Xml, changes: readonly string[]): string =>
  changes.includes(node.name)
    ? ''
    : node.name === 'w:drawing'
      ? '▢'
      : /^w:(?:t|delText)$/.test(node.name)
        ? textOf(node)
        : childrenOf(node)
            .map((child) => wordsBeside(child, changes))
            .join('')

export function addedParagraphs(root: Xml | undefined, losses: Losses): ReadonlySet<Xml> {
  const added = new Set<Xml>()
  for (const row of all(root, 'w:tr')) {
    if (childOf(childOf(row, 'w:trPr'), 'w:ins')) for (const paragraph of all(row, 'w:p')) added.add(paragraph)
  }
  const visit = (holder: Xml): void => {
    const inside = childrenOf(holder)
    for (const [index, node] of inside.entries()) {
      visit(node)
      const end = node.name === 'w:p' ? at(node, 'w:pPr', 'w:rPr') : undefined
      // What goes as a whole is struck out, and the paragraph goes with it.
      if (childOf(end, ...TAKEN) && wordsBeside(node, TAKEN)) losses.add('suggested joining of paragraphs')
      if (!childOf(end, ...ADDED)) continue
      const next = inside[index + 1]
      if (!added.has(node) && !wordsBeside(node, ADDED)) added.add(node)
      else if (next?.name === 'w:p') added.add(next)
    }
  }
  if (root) visit(root)
  return added
}

// ── on the way out ───────────────────────────────────────────────────────────
interface Block {
  node: Element
  /** Paragraphs of two cells are never joined. */
  cell: Element | null
}

function blocksIn(nodes: readonly Node[], cell: Element | null = null): Block[] {
  return nodes.filter(isElement).flatMap((node) => {
    if (/^(?:p|h[1-6])$/.test(node.name)) return [{ node, cell }]
    return blocksIn(nodesIn(node), /^t[dh]$/.test(node.name) ? node : cell)
  })
}
const firstAddition = (node: Element): Change | null => {
  const own = changeOf(node)
  if (own?.kind === 'ins') return own
  for (const child of elementsOf(node)) {
    const found = firstAddition(child)
    if (found) return found
  }
  return null
}
const oldWords = (node: Node): string =>
  !isElement(node) ? withoutCommentMarks(wordsOf(node)) : changeOf(node)?.kind === 'ins' ? '' : nodesIn(node).map(oldWords).join('')
const isAdded = ({ node }: Block) => 'data-added' in node.attribs

const addedPictures = (nodes: readonly Node[]): Element[] =>
  nodes.filter(isElement).flatMap((node) => (node.name === 'img' && 'data-added' in node.attribs ? [node] : addedPictures(nodesIn(node))))

function addedRows(nodes: readonly Node[]): Element[] {
  return nodes.filter(isElement).flatMap((node) => {
    const blocks = node.name === 'tr' ? blocksIn([node]) : []
    return [...(blocks.length && blocks.every(isAdded) ? [node] : []), ...addedRows(nodesIn(node))]
  })
}

/** Of markup: paragraphs and rows whose end is to be marked as new, and new pictures, with who suggests it. */
export function newEndsOf(nodes: readonly Node[]): ReadonlyMap<Element, Change> {
  const ends = new Map<Element, Change>()
  const blocks = blocksIn(nodes)
  // One without words, as below a picture, came with what was added around it.
  let latest = blocks.map(({ node }) => firstAddition(node)).find(Boolean) ?? {
    kind: 'ins',
    author: 'Unknown',
    date: new Date().toISOString(),
  }
  const add = (node: Element, by: Element) => {
    latest = firstAddition(by) ?? latest
    ends.set(node, latest)
  }
  for (const [index, block] of blocks.entries()) {
    if (!isAdded(block)) continue
    const before = blocks[index - 1]
    add(oldWords(block.node).trim() && before?.cell === block.cell ? before.node : block.node, block.node)
  }
  for (const row of addedRows(nodes)) add(row, row)
  for (const picture of addedPictures(nodes)) add(picture, picture)
  return ends
}
