// The cells of a draw.io page: shapes, lines, groups and layers are all cells,
// told apart by their attributes and their parents.
import { childrenNamed, type XmlElement } from '../xml.ts'

export interface DrawioStyle {
  /** Words without a value, in order. */
  base: string[]
  keys: Map<string, string>
}

export interface DrawioCell {
  id: string
  el?: XmlElement
  parent?: string
  vertex: boolean
  edge: boolean
  value?: string
  style: DrawioStyle
  geo?: XmlElement
  /** The element round the cell that carries its label and the user's own fields. */
  wrapper?: XmlElement
}

export function parseDrawioStyle(text = ''): DrawioStyle {
  const base: string[] = []
  const keys = new Map<string, string>()
  for (const piece of text.split(';')) {
    const at = piece.indexOf('=')
    if (at >= 0) keys.set(piece.slice(0, at).trim(), piece.slice(at + 1).trim())
    else if (piece.trim()) base.push(piece.trim())
  }
  return { base, keys }
}

/** Only what is a number as a whole: "12px" is none. */
export function styleNumber(text: string | undefined): number | undefined {
  if (!text?.trim()) return undefined
  const value = Number(text)
  return Number.isFinite(value) ? value : undefined
}

export const styleColour = (text: string | undefined): string | undefined =>
  !text || text === 'default' || text === 'inherit' ? undefined : text

function readCell(el: XmlElement | undefined): DrawioCell {
  const attrs = el?.attrs
  return {
    id: attrs?.get('id') ?? '',
    el,
    parent: attrs?.get('parent'),
    vertex: attrs?.get('vertex') === '1',
    edge: attrs?.get('edge') === '1',
    value: attrs?.get('value'),
    style: parseDrawioStyle(attrs?.get('style')),
    geo: childrenNamed(el, 'mxGeometry')[0],
  }
}

export function collectCells(model: XmlElement): DrawioCell[] {
  const cells: DrawioCell[] = []
  const stack = model.children.toReversed()
  for (let el = stack.pop(); el; el = stack.pop()) {
    if (el.name === 'mxCell') cells.push(readCell(el))
    else if (el.name === 'object' || el.name === 'UserObject') {
      const inner = readCell(childrenNamed(el, 'mxCell')[0])
      cells.push({ ...inner, id: el.attrs.get('id') ?? inner.id, value: el.attrs.get('label') ?? inner.value, wrapper: el })
    } else for (let i = el.children.length - 1; i >= 0; i--) stack.push(el.children[i] as XmlElement)
  }
  return cells
}
