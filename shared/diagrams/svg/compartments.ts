// Where the label of a shape goes. Canvas and pictures place it alike.

import { getShape, nodeSize } from '../registry.ts'
import type { ShapeGeometry, ShapeTextBox } from '../shapes/kit.ts'
import type { ResolvedNodeStyle } from '../styles.ts'
import type { MapNode } from '../types.ts'
import { LINE_HEIGHT } from './text.ts'

/** The glyph that a shape shows, if any. */
export const nodeIcon = (node: MapNode): string | undefined => {
  const shape = getShape(node.shape)
  return node.icon || (shape.special === 'icon' ? shape.icon : undefined)
}

export interface IconPlace {
  name: string
  cx: number
  cy: number
  size: number
}

export function iconPlace(node: MapNode, w: number, h: number, text: ShapeTextBox): IconPlace | undefined {
  const name = nodeIcon(node)
  if (!name) return undefined
  if (getShape(node.shape).special === 'icon') {
    const tile = text.y > 0.4 * h ? text.y : h
    const size = Math.max(14, Math.min(0.7 * w, tile - 8))
    return { name, cx: w / 2, cy: 4 + size / 2, size }
  }
  const size = Math.max(12, Math.min(22, 0.5 * text.h))
  return { name, cx: text.x + text.w / 2, cy: text.y + 2 + size / 2, size }
}

/** The rectangle of the label, or nothing when the shape has no room for one. */
export function labelBox(node: MapNode, geometry: ShapeGeometry, style: Pick<ResolvedNodeStyle, 'fontSize'>): ShapeTextBox | undefined {
  const { special } = getShape(node.shape)
  const { w, h } = nodeSize(node)
  const text = { ...geometry.text }
  // The text itself is not mirrored, but stands where the drawing leaves room for it.
  if (node.flipX) text.x = w - text.x - text.w
  if (node.flipY && special !== 'image') text.y = h - text.y - text.h
  const line = LINE_HEIGHT * style.fontSize
  // A picture's name stands below it.
  if (special === 'image') return { ...text, h: line }
  if (special === 'widget' || text.w <= 0 || text.h <= 0) return undefined
  // Two lines fit below a pictogram, the second a little beyond its box.
  if (special === 'icon') return { ...text, h: Math.max(text.h, 2 * line) }
  if (!node.icon) return text
  const moved = Math.min(26, 0.4 * text.h)
  return { ...text, y: text.y + moved, h: Math.max(10, text.h - moved) }
}

/** Swimlanes carry their names turned, except in a header across the top. */
export const isVertical = (node: MapNode, box: ShapeTextBox): boolean => getShape(node.shape).special === 'lane' && box.h > box.w

export interface ClassCompartments {
  header: { text: string; height: number }
  rows: { y: number; text: string; key: boolean }[]
  /** Heights of the lines between the compartments, the one below the header first. */
  rules: number[]
  fontSize: number
}

const STEREOTYPE = /^\s*(«.*»|<<.*>>)\s*$/
const RULE = /^\s*-[-\s]*-\s*$/

/**
 * The label of a class or entity as header and members, cut off at the bottom
 * of the shape. Nothing when it has no members: then the name stands alone in
 * the text box, over the dividers that the shape draws by itself.
 */
export function classCompartments(node: MapNode, h: number, text: ShapeTextBox, fontSize: number): ClassCompartments | undefined {
  const lines = node.label.split(/\r?\n/)
  let names = 1
  while (names < lines.length && STEREOTYPE.test(lines[names - 1] ?? '')) names++
  if (names >= lines.length) return undefined
  const entity = getShape(node.shape).special === 'erdEntity'
  const needed = (1.9 + (names - 1) * LINE_HEIGHT) * fontSize
  // An entity draws the band of its header itself.
  const height = entity ? Math.max(needed, text.h) : needed
  const rows: ClassCompartments['rows'] = []
  const rules = [height]
  const size = Math.max(9, fontSize - 1)
  let y = height + 4
  for (const line of lines.slice(names)) {
    if (y > h) break
    if (RULE.test(line)) {
      rules.push(y)
      y += 4
      continue
    }
    rows.push({ y: y + 0.62 * fontSize, text: line.trim(), key: entity && /^\s*(PK\b|#|\*)/.test(line) })
    y += 1.3 * fontSize
  }
  return { header: { text: lines.slice(0, names).join('\n'), height }, rows, rules, fontSize: size }
}
