// A shape as high as its words need: what is cut off on the page is cut off on paper too.
import { getShape, nodeSize } from '../registry.ts'
import { resolveNodeStyle } from '../styles.ts'
import type { MapNode } from '../types.ts'
import { classCompartments, isVertical, labelBox } from './compartments.ts'
import { LINE_HEIGHT, wrapText } from './text.ts'

const GROWING: ReadonlySet<string | undefined> = new Set([undefined, 'text', 'sticky', 'umlClass', 'erdEntity'])
/** The room for words grows by less than the shape, in a diamond by half. */
const MOST_ROUNDS = 40
const HIGHEST = 2000

function lackOf(node: MapNode, fontSize: number): number {
  const { special, draw } = getShape(node.shape)
  const { w, h } = nodeSize(node)
  const geometry = draw(w, h, node)
  const line = LINE_HEIGHT * fontSize
  const isClass = special === 'umlClass' || special === 'erdEntity'
  const members = isClass && classCompartments(node, HIGHEST, geometry.text, fontSize)
  if (members) return (members.rows.at(-1)?.y ?? 0) + line / 2 - h
  const box = labelBox(node, geometry, { fontSize })
  if (!box || isVertical(node, box)) return 0
  const lines = wrapText(node.label, Math.max(8, box.w), fontSize, Number.POSITIVE_INFINITY).length
  return lines <= Math.max(1, Math.floor(box.h / line)) ? 0 : lines * line - box.h
}

/** The same shape where all its words are seen. Lines at its sides stay straight: it grows up and down. */
export function withRoomForWords(node: MapNode): MapNode {
  if (!node.label || !GROWING.has(getShape(node.shape).special)) return node
  const { fontSize } = resolveNodeStyle(node)
  const { h } = nodeSize(node)
  let grown = node
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const lack = lackOf(grown, fontSize)
    const onEachSide = Math.ceil((nodeSize(grown).h + lack - h) / 2)
    const height = h + 2 * onEachSide
    if (lack <= 0 || height > HIGHEST) break
    grown = { ...node, height, y: node.y - onEachSide }
  }
  return grown
}
