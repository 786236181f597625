// Mermaid's style lists ("fill:#eee,stroke-width:2px") as styles of ours.
import { clean } from '../body.ts'
import type { MapNode, MapNodeStyle } from '../types.ts'
import { warn } from '../warnings.ts'

/**
 * Reads a Mermaid style list into a style object and lays that over a node. Parsing goes piece by
 * piece, takes numbers without their units (`2px` gives 2), and reports unsupported properties in
 * the caller's `warnings`; applying changes the node that is passed in.
 */
const leadingNumber = (value: string): number | undefined => {
  const found = Number.parseFloat(value)
  return Number.isFinite(found) ? found : undefined
}

export function parseMermaidStyle(spec: string, warnings: string[], where: string): MapNodeStyle {
  const style: MapNodeStyle = {}
  for (const piece of spec.split(',')) {
    const colon = piece.indexOf(':')
    const key = piece.slice(0, colon).trim().toLowerCase()
    const value = piece
      .slice(colon + 1)
      .trim()
      .replace(/;$/, '')
      .trim()
    // Pieces without a colon, key or value go without a warning, such as the second 5 of
    // `stroke-dasharray:5,5`.
    if (colon < 0 || !key || !value) continue
    if (key === 'fill') style.fill = value
    else if (key === 'stroke') style.stroke = value
    else if (key === 'color') style.textColor = value
    else if (key === 'stroke-width') style.strokeWidth = leadingNumber(value)
    else if (key === 'stroke-dasharray') style.strokeDash = 'dashed'
    else if (key === 'font-size') style.fontSize = leadingNumber(value)
    else if (key === 'font-weight') style.bold = value === 'bold' || Number.parseInt(value, 10) >= 600
    else if (key === 'font-style') style.italic = value === 'italic'
    else if (key === 'opacity') style.opacity = leadingNumber(value)
    else if (key === 'rx' || key === 'ry') style.radius = leadingNumber(value)
    else warn(warnings, `${where}: style property "${key}" is not supported and was ignored`)
  }
  return clean(style)
}

/**
 * Properties given here win over those the node already has.
 */
export function applyMermaidStyle(node: MapNode, style: MapNodeStyle): void {
  if (!Object.keys(style).length) return
  node.style = { ...node.style, ...style }
  // The node's own colour follows a stroke written as `#…`, `rgb…` or a single word; other
  // notations stay in the style alone.
  if (style.stroke && /^(?:#|rgb|[a-z]+$)/i.test(style.stroke)) node.color = style.stroke
}
