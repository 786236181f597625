// Writes a page as a Mermaid flowchart that the import reads back into the same
// shapes, labels, containers and lines.
import { isContainer } from '../layers.ts'
import { wordsOf } from '../styles.ts'
import { DEFAULT_NODE_COLOR, type MapEdge, type MapNode } from '../types.ts'

/**
 * Writes shapes and edges out as flowchart text. Ids are first made unique and fit for the syntax,
 * then containers are written as nested subgraphs around their members, followed by the edges, and
 * last the style and click lines gathered on the way. Shape forms and link operators are picked by
 * small rule lists, with a plain rectangle where no shape rule fits. The id table built at the
 * start is what edges, styles and clicks refer to.
 */
const RESERVED = new Set(['end', 'graph', 'flowchart', 'subgraph', 'style', 'class', 'classdef', 'click', 'linkstyle', 'direction'])

/**
 * `used` is shared by all calls for one page and grows with each. "a-b" and "a b" both become
 * "a_b", so the second is written as "a_b_2"; "1-a" becomes "n_1_a" and "end" becomes "end_".
 */
export function mermaidSafeId(id: string, used: Set<string>): string {
  let safe = id.replace(/\W/g, '_')
  if (!/^[a-z_]/i.test(safe)) safe = `n_${safe}`
  if (RESERVED.has(safe.toLowerCase())) safe += '_'
  let free = safe
  for (let n = 2; used.has(free); n++) free = `${safe}_${n}`
  used.add(free)
  return free
}

const CODES: Record<string, string> = {
  '#': '#35;',
  '&': '#amp;',
  '"': '#quot;',
  '|': '#124;',
  '<': '#lt;',
  '>': '#gt;',
  '\\': '#92;',
  '*': '#42;',
  '`': '#96;',
}

/**
 * One pass over the text, so the "#" of an inserted code is not escaped again. Line breaks are
 * replaced afterwards, or the angle brackets of "<br>" would be escaped too.
 */
export const escapeMermaidLabel = (text: string): string =>
  text.replace(/[#&"|<>\\*`]/g, (char) => CODES[char] ?? char).replace(/\r\n?|\n/g, '<br>')

/**
 * Hex values, rgb() or rgba() and single words pass; other forms, such as hsl() or var(), give
 * null, and `notesOn` then leaves that part out.
 */
export function cssColorOrNull(text: string | undefined): string | null {
  const colour = (text ?? '').trim()
  return /^(?:#[\da-f]{3,8}|rgba?\([\d\s.,%]+\)|[a-z]+)$/i.test(colour) ? colour : null
}

/** By the shape's id, the first rule that fits; `L` stands for the label. */
const FORMS: readonly (readonly [test: (id: string, node: MapNode) => boolean, form: string | ((node: MapNode) => string)])[] = [
  [(id) => id === 'process', (node) => ((node.style?.radius ?? 0) >= 10 ? '(L)' : '[L]')],
  [(id) => id === 'terminator' || /stadium|terminal|capsule|pill/.test(id), '([L])'],
  [(id) => /decision|diamond|rhombus|gateway/.test(id), '{L}'],
  [(id) => id === 'data' || id.includes('parallelogram'), (node) => (node.flipX ? '[\\L\\]' : '[/L/]')],
  [(id) => id.includes('trapezoid'), (node) => (node.flipY ? '[\\L/]' : '[/L\\]')],
  [(id) => /database|cylinder|basic-can|data-store/.test(id), '[(L)]'],
  [(id) => /double-?circle/.test(id), '(((L)))'],
  [(id) => /circle|ellipse|event|initial|on-page-reference/.test(id), '((L))'],
  [(id) => /hexagon|preparation/.test(id), '{{L}}'],
  [(id) => /predefined|subroutine|subprocess/.test(id), '[[L]]'],
  [(id) => id.includes('asymmetric'), '>L]'],
  [(id) => id.includes('document'), '@{ shape: doc, label: L }'],
  [(id) => /rounded|alternate-process|task/.test(id), '(L)'],
]

export function mermaidNodeSyntax(node: MapNode, escapedLabel: string): string {
  // The order of `FORMS` decides: "double-circle" fits the plain circle rule too, but meets the
  // double one first.
  const form = FORMS.find(([test]) => test(node.shape, node))?.[1] ?? '[L]'
  // The label is passed through a function because `replace` would read "$&" in a plain string as
  // a pattern.
  return (typeof form === 'string' ? form : form(node)).replace('L', () => `"${escapedLabel}"`)
}

export function mermaidLinkOperator(edge: Partial<MapEdge>): string {
  if (edge.dash === 'none') return '~~~'
  const head = (kind: string, plain: string) => {
    if (kind === 'none') return ''
    if (kind === 'circle' || kind === 'circleOpen') return 'o'
    // Diamonds, triangles and crow's feet have no sign here and are written as a plain arrowhead.
    return kind === 'bar' ? 'x' : plain
  }
  const start = head(edge.startArrow ?? 'none', '<')
  const end = head(edge.endArrow ?? 'arrow', '>')
  const dashed = edge.dash === undefined ? edge.style === 'dashed' : edge.dash !== 'solid'
  if (dashed) return `${start}-.-${end}`
  // Without an end head a third line character fills its place: "---" or "===" against "-->" or
  // "==>".
  return (edge.strokeWidth ?? 0) >= 3 ? `${start}==${end || '='}` : `${start}--${end || '-'}`
}

export function diagramToMermaid(nodes: readonly MapNode[], edges: readonly MapEdge[], direction = 'TD'): string {
  const byId = new Map(nodes.map((node) => [node.id, node]))
  const used = new Set<string>()
  const ids = new Map(nodes.map((node) => [node.id, mermaidSafeId(node.id, used)]))
  const members = new Map<string, MapNode[]>()
  const top: MapNode[] = []
  for (const node of nodes) {
    const parent = byId.get(node.parentId ?? '')
    // A parent that is absent, is the shape itself or is no container leaves the shape at the top
    // level.
    if (!parent || parent === node || !isContainer(parent)) top.push(node)
    else if (members.has(parent.id)) members.get(parent.id)?.push(node)
    else members.set(parent.id, [node])
  }

  const lines = [`flowchart ${direction}`]
  const notes: string[] = []
  const written = new Set<string>()
  /** Shapes to write and, after a container's members, its end. */
  type Task = { node: MapNode; depth: number; ends?: true }
  // Containers in a circle have no top: they follow in the order of the page.
  for (const root of [...top, ...nodes]) {
    const tasks: Task[] = [{ node: root, depth: 1 }]
    for (let task = tasks.pop(); task; task = tasks.pop()) {
      const { node, depth } = task
      const id = ids.get(node.id) ?? node.id
      const indent = '  '.repeat(depth)
      if (task.ends) lines.push(`${indent}end`)
      else {
        // The second round over all nodes meets shapes already written. This check also stops two
        // containers that name each other as parent from looping.
        if (written.has(node.id)) continue
        written.add(node.id)
        const label = escapeMermaidLabel(node.cells ? wordsOf(node) : (node.label ?? ''))
        if (isContainer(node)) {
          lines.push(`${indent}subgraph ${id}["${label}"]`)
          // The stack hands out the last task first, so the end goes in before the members, and
          // the members go in reversed to come out in page order.
          tasks.push({ node, depth, ends: true })
          for (const member of (members.get(node.id) ?? []).toReversed()) tasks.push({ node: member, depth: depth + 1 })
          continue
        }
        lines.push(`${indent}${id}${mermaidNodeSyntax(node, label)}`)
      }
      // A container skips this at its opening and gets here with its end task, so its notes are
      // gathered once.
      notes.push(...notesOn(node, id))
    }
  }
  for (const edge of edges) {
    const [source, target] = [ids.get(edge.source), ids.get(edge.target)]
    if (source === undefined || target === undefined) continue
    const label = edge.label ? `|"${escapeMermaidLabel(edge.label)}"|` : ''
    lines.push(`  ${source} ${mermaidLinkOperator(edge)}${label} ${target}`)
  }
  return `${[...lines, ...notes].join('\n')}\n`
}

function notesOn(node: MapNode, id: string): string[] {
  const { style = {}, link } = node
  const own = cssColorOrNull(node.color)
  // A shape in the default colour gets no stroke, which keeps untouched shapes free of a style
  // line. An explicit stroke wins over the shape's colour.
  const stroke = cssColorOrNull(style.stroke) ?? (own === DEFAULT_NODE_COLOR ? null : own)
  const [fill, text] = [cssColorOrNull(style.fill), cssColorOrNull(style.textColor)]
  const dashed = style.strokeDash !== undefined && style.strokeDash !== 'solid' && style.strokeDash !== 'none'
  const parts = [
    fill && `fill:${fill}`,
    stroke && `stroke:${stroke}`,
    text && `color:${text}`,
    style.strokeWidth && `stroke-width:${style.strokeWidth}px`,
    dashed && 'stroke-dasharray:5 5',
  ].filter(Boolean)
  const notes = parts.length ? [`  style ${id} ${parts.join(',')}`] : []
  if (link && /^(?:https?|mailto):/i.test(link)) notes.push(`  click ${id} href "${link.replaceAll('"', '%22')}"`)
  return notes
}
