// What ER and class diagrams share: boxes whose label carries one line a member.
import { nodeSize } from '../registry.ts'
import type { ArrowKind, MapNode } from '../types.ts'
import { cleanMermaidLabel } from './text.ts'

/** Grows a box so that its members have room. */
export function addMemberLines(node: MapNode, lines: readonly string[]): void {
  if (!lines.length) return
  const { w, h } = nodeSize(node)
  node.label = [node.label, ...lines].join('\n')
  const longest = node.label.split('\n').reduce((most, line) => Math.max(most, line.length), 0)
  node.height = Math.max(h, 36 + 22 * lines.length)
  node.width = Math.max(w, Math.ceil(7.5 * longest) + 24)
}

export interface Relation {
  left: string
  right: string
  /** What stands right at the two ends of the connector. */
  start: ArrowKind | undefined
  end: ArrowKind | undefined
  dashed: boolean
  label: string
}

/**
 * Splits "left ||--o{ right : label" at its connector. A name may hold single dashes and dots,
 * so the connector is the first "--" or ".." outside quotes.
 */
export function readRelation(
  line: string,
  starts: ReadonlyMap<string, ArrowKind>,
  ends: ReadonlyMap<string, ArrowKind>,
): Relation | undefined {
  let at = -1
  let quoted = false
  for (let i = 0; i + 1 < line.length && at < 0; i++) {
    if (line[i] === '"') quoted = !quoted
    if (!quoted && (line[i] === '-' || line[i] === '.') && line[i] === line[i + 1]) at = i
  }
  if (at < 0) return undefined
  const head = line.slice(0, at)
  const tail = line.slice(at + 2)
  // An "o" that belongs to a name is no marker.
  const start = [...starts].find(
    ([marker]) => head.endsWith(marker) && !(marker[0] === 'o' && /\w/.test(head.at(-1 - marker.length) ?? '')),
  )
  const end = [...ends].find(([marker]) => tail.startsWith(marker) && !(marker === 'o' && /\w/.test(tail[1] ?? '')))
  const rest = end ? tail.slice(end[0].length) : tail
  const colon = colonOf(rest)
  return {
    left: head.slice(0, head.length - (start?.[0].length ?? 0)).trim(),
    right: rest.slice(0, colon).trim(),
    start: start?.[1],
    end: end?.[1],
    dashed: line[at] === '.',
    label: cleanMermaidLabel(rest.slice(colon + 1)),
  }
}

/** The colon before the label, or the end of the text. */
function colonOf(text: string): number {
  let quoted = false
  for (let i = 0; i < text.length; i++) {
    if (text[i] === '"') quoted = !quoted
    else if (!quoted && text[i] === ':') return i
  }
  return text.length
}
