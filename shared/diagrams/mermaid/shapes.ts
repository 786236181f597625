// What Mermaid calls its shapes, how it writes them, and which of ours they are.
import type { MapNode } from '../types.ts'
import { cleanMermaidLabel } from './text.ts'

/**
 * Turns Mermaid's notation for a node's shape into shape fields of ours. A node reaches a Mermaid
 * shape name in one of two ways: by a name of the block form, looked up in the aliases, or by its
 * brackets, which also yield the label and the place where reading goes on. Both ways end in the
 * same set of names, and a last lookup turns such a name into a shape id with its flips.
 */
type ShapeFields = Pick<MapNode, 'shape' | 'flipX' | 'flipY'>

/**
 * Some differences get lost here: `circle` and `doublecircle` both become a circle. The two `-alt`
 * forms have no shape of their own and are mirror images, one flipped in x, the other in y.
 */
const SHAPES: Record<string, ShapeFields> = {
  rect: { shape: 'process' },
  rounded: { shape: 'fc-alternate-process' },
  stadium: { shape: 'terminator' },
  subroutine: { shape: 'fc-predefined-process' },
  database: { shape: 'database' },
  circle: { shape: 'circle' },
  doublecircle: { shape: 'circle' },
  asymmetric: { shape: 'process' },
  decision: { shape: 'decision' },
  hexagon: { shape: 'hexagon' },
  parallelogram: { shape: 'data' },
  'parallelogram-alt': { shape: 'data', flipX: true },
  trapezoid: { shape: 'trapezoid' },
  'trapezoid-alt': { shape: 'trapezoid', flipY: true },
  document: { shape: 'fc-document' },
}

/**
 * A name without an entry falls back to a plain process box.
 */
export const diagramShapeForMermaid = (shape: string): ShapeFields => SHAPES[shape] ?? { shape: 'process' }

/** Names that the block form `@{ shape: … }` knows. */
const ALIASES: ReadonlyMap<string, string> = new Map(
  Object.entries({
    rect: 'rect rectangle proc process',
    rounded: 'rounded event',
    stadium: 'stadium pill terminal',
    subroutine: 'subproc subroutine framed-rectangle',
    database: 'cyl cylinder database db',
    circle: 'circle circ',
    doublecircle: 'dbl-circ double-circle',
    decision: 'diam diamond decision question',
    hexagon: 'hex hexagon prepare',
    parallelogram: 'lean-r in-out',
    'parallelogram-alt': 'lean-l out-in',
    trapezoid: 'trap-b priority',
    'trapezoid-alt': 'trap-t manual',
    document: 'doc document',
    asymmetric: 'odd',
  }).flatMap(([shape, names]) => names.split(' ').map((name) => [name, shape] as const)),
)

/**
 * Case doesn't matter, so `Diam` gives `decision`; an unknown name gives undefined.
 */
export const mermaidShapeNamed = (name: string): string | undefined => ALIASES.get(name.toLowerCase())

/** In the order in which they are tried; `not` would be the closing of another form. */
const BRACKETS: readonly { open: string; close: string; shape: string; not?: string }[] = [
  { open: '(((', close: ')))', shape: 'doublecircle' },
  { open: '([', close: '])', shape: 'stadium' },
  { open: '[[', close: ']]', shape: 'subroutine' },
  { open: '[(', close: ')]', shape: 'database' },
  { open: '((', close: '))', shape: 'circle' },
  { open: '{{', close: '}}', shape: 'hexagon' },
  { open: '[/', close: '/]', shape: 'parallelogram', not: '\\]' },
  { open: '[/', close: '\\]', shape: 'trapezoid', not: '/]' },
  { open: '[\\', close: '\\]', shape: 'parallelogram-alt', not: '/]' },
  { open: '[\\', close: '/]', shape: 'trapezoid-alt', not: '\\]' },
  { open: '[', close: ']', shape: 'rect' },
  { open: '(', close: ')', shape: 'rounded' },
  { open: '{', close: '}', shape: 'decision' },
  { open: '>', close: ']', shape: 'asymmetric' },
]

export interface BracketForm {
  shape: string
  label: string
  /** Where the text goes on. */
  end: number
}

export function readBracketForm(text: string, at: number): BracketForm | undefined {
  // Several forms can open alike: `[/a\]` matches both `[/` forms and the plain `[`, and the order
  // of the table decides which is tried first.
  const forms = BRACKETS.filter(({ open }) => text.startsWith(open, at))
  // A quoted label may hold what looks like the end of an earlier form.
  for (const { open, close, shape } of forms) {
    // All forms are tried for a quoted label before any unquoted one. Otherwise `[/"a/]"\]` would
    // end at the `/]` within the quotes.
    const quoted = quotedLabel(text, at + open.length, close)
    if (quoted) return { shape, ...quoted }
  }
  for (const { open, close, shape, not } of forms) {
    const from = at + open.length
    const end = text.indexOf(close, from)
    // A longer form that is never closed leaves the text to a shorter one: `[(a]` becomes a `rect`
    // labelled `(a`.
    if (end < 0) continue
    const inside = text.slice(from, end)
    // In `[/a\] --> [/b/]` the first `/]` belongs to the second node. The `\]` before it rules out
    // the parallelogram, so the trapezoid ends after `a`.
    if (not !== undefined && inside.includes(not)) continue
    return { shape, label: cleanMermaidLabel(inside), end: end + close.length }
  }
  return undefined
}

/** A label in double quotes may hold the closing of its shape. */
function quotedLabel(text: string, from: number, close: string): { label: string; end: number } | undefined {
  const skip = (at: number) => {
    let next = at
    while (text[next] === ' ' || text[next] === '\t') next++
    return next
  }
  const open = skip(from)
  if (text[open] !== '"') return undefined
  const end = text.indexOf('"', open + 1)
  if (end < 0) return undefined
  const after = skip(end + 1)
  // The closing must follow the quote directly or after blanks. For `["a"]` read from 0, `end` is
  // 5.
  return text.startsWith(close, after) ? { label: cleanMermaidLabel(text.slice(open, end + 1)), end: after + close.length } : undefined
}
