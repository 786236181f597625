// Draws a tree of ideas from left to right: a column for each level, a row for each leaf.
import type { IdeaKind, MindMapNode } from './content.ts'

export interface LabelBox {
  width: number
  height: number
  /** The label as it is broken into lines. */
  lines: readonly string[]
}
export interface PlacedIdea {
  id: string
  label: string
  lines: readonly string[]
  kind: IdeaKind
  /** The centre. */
  x: number
  y: number
  width: number
  height: number
  hasAttachments: boolean
  hasCanvas: boolean
  pending: boolean
  pendingParentId: string | null
}
export interface IdeaEdge {
  from: string
  to: string
  x1: number
  y1: number
  x2: number
  y2: number
}
export interface MindMapLayout {
  nodes: PlacedIdea[]
  edges: IdeaEdge[]
  width: number
  height: number
}

const [NARROWEST, WIDEST] = [60, 200]
const COLUMN_GAP = 48
const ROW_GAP = 12
const MARGIN = 20
const [PADDING_X, PADDING_Y, LINE] = [12, 7, 18]
const MOST_KEPT = 10_000

/** `widthOf`: how wide a text is drawn. What was measured is remembered by its label. */
export function labelMeasure(widthOf: (text: string) => number): (label: string) => LabelBox {
  const known = new Map<string, LabelBox>()
  const most = WIDEST - 2 * PADDING_X
  function measure(label: string): LabelBox {
    const lines: string[] = []
    let line = ''
    for (let word of (label.trim() || 'Untitled').split(/\s+/)) {
      if (line && widthOf(`${line} ${word}`) <= most) {
        line += ` ${word}`
        continue
      }
      if (line) lines.push(line)
      while (widthOf(word) > most && word.length > 1) {
        let fits = Math.max(1, Math.floor((word.length * most) / widthOf(word)))
        while (fits > 1 && widthOf(word.slice(0, fits)) > most) fits--
        // Never between the halves of one sign.
        if (/[\ud800-\udbff]/.test(word.charAt(fits - 1))) fits++
        lines.push(word.slice(0, fits))
        word = word.slice(fits)
      }
      line = word
    }
    lines.push(line)
    const width = Math.max(...lines.map(widthOf)) + 2 * PADDING_X
    return { lines, width: Math.min(WIDEST, Math.max(NARROWEST, Math.ceil(width))), height: lines.length * LINE + 2 * PADDING_Y }
  }
  return (label) => {
    const found = known.get(label) ?? measure(label)
    if (known.size > MOST_KEPT) known.clear()
    known.set(label, found)
    return found
  }
}
const byLength = labelMeasure((text) => text.length * 7)

export function layoutMindMapTree(root: MindMapNode, measure: (label: string) => LabelBox = byLength): MindMapLayout {
  const nodes: PlacedIdea[] = []
  const edges: IdeaEdge[] = []
  let [offset, right, bottom] = [0, 0, 0]
  function place(idea: MindMapNode, depth: number, pendingParentId: string | null): PlacedIdea {
    const { id, label, kind } = idea
    const box = measure(label)
    const placed: PlacedIdea = {
      ...{ id, label, kind, ...box, pendingParentId },
      x: MARGIN + depth * (WIDEST + COLUMN_GAP) + box.width / 2,
      y: 0,
      hasAttachments: idea.attachedWidgetIds.length > 0,
      hasCanvas: idea.taskId !== undefined,
      pending: pendingParentId !== null,
    }
    nodes.push(placed)
    const below = [
      ...idea.children.map((child) => place(child, depth + 1, null)),
      ...idea.pendingChildren.map((child) => place(child, depth + 1, id)),
    ]
    const [first, last] = [below[0], below.at(-1)]
    if (first && last) placed.y = (first.y + last.y) / 2
    else {
      placed.y = MARGIN + offset + box.height / 2
      offset += box.height + ROW_GAP
    }
    for (const child of below) {
      edges.push({ from: id, to: child.id, x1: placed.x + box.width / 2, y1: placed.y, x2: child.x - child.width / 2, y2: child.y })
    }
    right = Math.max(right, placed.x + box.width / 2)
    bottom = Math.max(bottom, placed.y + box.height / 2)
    return placed
  }
  place(root, 0, null)
  return { nodes, edges, width: right + MARGIN, height: bottom + MARGIN }
}
