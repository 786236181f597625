// Reads Mermaid flowcharts. What it does not understand becomes a warning, and
// the rest is read on.

import { clean } from '../body.ts'
import type { LayoutDirection } from '../layout/layoutDiagram.ts'
import { DEFAULT_NODE_COLOR, type MapNode, type MapNodeStyle } from '../types.ts'
import { MermaidDiagram, type MermaidImport } from './diagram.ts'
import { type Cursor, type MermaidLink, parseLinkToken, skipSpace, take } from './links.ts'
import { placeImportedDiagram } from './place.ts'
import { diagramShapeForMermaid, mermaidShapeNamed, readBracketForm } from './shapes.ts'
import { applyMermaidStyle, parseMermaidStyle } from './styles.ts'
import { cleanMermaidLabel, ID_CHARS, splitMermaidStatements, splitOutsideQuotes } from './text.ts'

/**
 * Reads a flowchart statement by statement into one shared `Flowchart`, which holds the shapes,
 * the open subgraphs and the styling seen so far. Keyword statements change that state directly;
 * the rest is read as a chain of shape groups and links by a cursor that moves along the text.
 * Classes and styles may name shapes that appear further down, so they are only recorded at first
 * and applied after the last line. Placement comes at the very end.
 */
const LANE_COLOR = '#64748b'
/**
 * A dash or dot counts only between id characters: "a-b" is one id, while "A-->B" stops after "A"
 * and leaves the link to be read. The sticky flag ties the match to the cursor.
 */
const NODE_ID = new RegExp(`[${ID_CHARS}]+(?:[-.][${ID_CHARS}]+)*`, 'y')
const SUBGRAPH_ID = new RegExp(`^[${ID_CHARS}-]+`)

class Flowchart {
  readonly diagram: MermaidDiagram
  /** Ids of the subgraphs that are open, the innermost last. */
  readonly open: string[] = []
  /**
   * Keeps a subgraph from being treated as an ordinary shape: a mention does not move it to
   * another parent, a shape form does not change its look, and the default class passes it by.
   */
  readonly subgraphs = new Set<string>()
  readonly classes = new Map<string, MapNodeStyle>()
  /** The classes each shape was given, in order. */
  readonly pending = new Map<string, string[]>()
  readonly styles: { id: string; style: MapNodeStyle; where: string }[] = []
  private unnamed = 0

  constructor(warnings: string[]) {
    this.diagram = new MermaidDiagram(warnings)
  }

  /** The shape with that id, made when it is new; it joins the subgraph that is open. */
  ensureNode(id: string): MapNode | undefined {
    const outer = this.open.at(-1)
    // A subgraph mentioned inside itself must not become its own parent.
    const parentId = outer === id ? undefined : outer
    const known = this.diagram.nodes.get(id)
    if (known) {
      // The first subgraph that mentions a shape keeps it; later mentions elsewhere do not move
      // it.
      if (parentId !== undefined && known.parentId === undefined && !this.subgraphs.has(id)) known.parentId = parentId
      return known
    }
    const node = clean<MapNode>({ id, x: 0, y: 0, label: id, shape: 'process', color: DEFAULT_NODE_COLOR, parentId })
    return this.diagram.addNode(node) ? node : undefined
  }

  openSubgraph(heading: string): void {
    const id = SUBGRAPH_ID.exec(heading)?.[0] ?? ''
    const rest = heading.slice(id.length).trim()
    const bracketed = id && rest.startsWith('[') && rest.endsWith(']')
    const named = id && !rest
    // "one[Title]" and "one" keep the id "one", but "My title" is a heading without an id and gets
    // "subgraph1" or the next number. This runs before the id is pushed on `open`, so the new
    // subgraph joins the one around it.
    const node = this.ensureNode(bracketed || named ? id : `subgraph${++this.unnamed}`)
    if (!node) {
      // Beyond the limit: its "end" must still find something to close.
      this.open.push(this.open.at(-1) ?? '')
      return
    }
    node.label = named ? id : cleanMermaidLabel(bracketed ? rest.slice(1, -1) : heading)
    node.shape = 'lane'
    node.color = LANE_COLOR
    this.subgraphs.add(node.id)
    this.open.push(node.id)
  }

  addClass(id: string, name: string): void {
    const names = this.pending.get(id)
    if (names) names.push(name)
    else this.pending.set(id, [name])
  }
}

export function parseMermaidFlowchart(lines: readonly string[], direction: LayoutDirection, warnings: string[]): MermaidImport {
  const chart = new Flowchart(warnings)
  lines.slice(1).forEach((line, i) => {
    const where = `line ${i + 2}`
    for (const statement of splitMermaidStatements(line)) {
      const problem = readStatement(chart, statement, where)
      if (problem) chart.diagram.warn(`${where}: ${problem}`)
    }
  })
  finishStyles(chart)
  const { nodes, edges } = chart.diagram
  return { nodes: placeImportedDiagram([...nodes.values()], edges, direction), edges, warnings }
}

const listed = (text: string) =>
  text
    .split(',')
    .map((item) => item.trim())
    .filter(Boolean)

/** "keyword first rest": the first word after the keyword, and what follows it. */
function wordAndRest(text: string): [word: string, rest: string] {
  const at = text.search(/\s/)
  return at < 0 ? [text, ''] : [text.slice(0, at), text.slice(at).trim()]
}

/** What could not be carried over, if anything. */
function readStatement(chart: Flowchart, statement: string, where: string): string | undefined {
  const { diagram } = chart
  const [first, rest] = wordAndRest(statement)
  const [word, more] = wordAndRest(rest)
  switch (first.toLowerCase()) {
    case 'subgraph':
      chart.openSubgraph(rest)
      return undefined
    case 'end':
      // With text after it, "end" is an ordinary shape: "end --> B" leaves the switch and is read
      // as a chain.
      if (rest) break
      return chart.open.pop() === undefined ? '"end" without a matching subgraph' : undefined
    case 'direction':
      // Accepted without a warning, but the layout keeps the direction given for the whole chart.
      if (/^(?:TB|TD|BT|LR|RL)$/i.test(rest)) return undefined
      break
    case 'classdef': {
      if (!more) break
      const style = parseMermaidStyle(more, diagram.warnings, where)
      for (const name of listed(word)) chart.classes.set(name, style)
      return undefined
    }
    case 'class': {
      // The last word is the class and all before it are ids, so the list may hold spaces: "A, B
      // big" gives "big" to A and to B.
      const at = rest.search(/\s\S+$/)
      if (at < 0) break
      for (const id of listed(rest.slice(0, at))) chart.addClass(id, rest.slice(at).trim())
      return undefined
    }
    case 'style':
      if (!more) break
      chart.styles.push({ id: word, style: parseMermaidStyle(more, diagram.warnings, where), where })
      return undefined
    case 'linkstyle':
      return 'linkStyle is not supported and was ignored'
    case 'click':
      return readClick(chart, word, more)
    case 'title':
    case 'acctitle':
    case 'acctitle:':
    case 'accdescr':
    case 'accdescr:':
      return undefined
  }
  return parseFlowchartChain(chart, statement, where)
}

function readClick(chart: Flowchart, id: string, action: string): string | undefined {
  const address = /^(?:href\s+)?"([^"]*)"/i.exec(action)?.[1]
  if (address === undefined) return 'click callback ignored'
  // Looked up at once, unlike classes and styles: the shape must have been mentioned before its
  // click line.
  const node = chart.diagram.nodes.get(id)
  if (!node || !/^(?:https?|mailto):/i.test(address)) return 'click handler ignored (only href links to known nodes are imported)'
  node.link = address
  return undefined
}

/** "A & B --> C --> D": every shape of a group is joined to every shape of the next. */
function parseFlowchartChain(chart: Flowchart, statement: string, where: string): string | undefined {
  const cursor: Cursor = { text: statement, at: 0 }
  // Shapes and edges are stored while reading, so what comes before an unreadable part stays in
  // the diagram.
  let left = readGroup(chart, cursor, where)
  if (!left) return `could not parse "${statement}"`
  for (;;) {
    skipSpace(cursor)
    if (cursor.at >= statement.length) return undefined
    const at = cursor.at
    // A head such as "o--o" needs the space before it.
    cursor.at = /\s/.test(statement[at - 1] ?? '') ? at - 1 : at
    const link = parseLinkToken(cursor)
    if (!link) return `ignored unexpected text "${statement.slice(at)}"`
    const right = readGroup(chart, cursor, where)
    if (!right) return `edge has no target in "${statement}"`
    // The diagram is full and has given its own warning, so the rest of the chain is dropped
    // without another.
    if (!connect(chart.diagram, left, right, link)) return undefined
    // The right group starts the next link: "A --> B --> C" joins A to B, then B to C.
    left = right
  }
}

function connect(diagram: MermaidDiagram, left: readonly string[], right: readonly string[], link: MermaidLink): boolean {
  // The end arrow is stated even when it is "none", since the export takes a missing one for an
  // arrow. A missing start means none.
  const fields = clean({
    label: link.label || undefined,
    startArrow: link.start === 'none' ? undefined : link.start,
    endArrow: link.end,
    dash: link.kind === 'dotted' ? ('dashed' as const) : link.kind === 'invisible' ? ('none' as const) : undefined,
    strokeWidth: link.kind === 'thick' ? 3 : undefined,
    style: link.kind === 'dotted' ? ('dashed' as const) : ('solid' as const),
  })
  // "A & B --> C & D" gives four edges: A to C, A to D, B to C, B to D. The first refusal stops
  // both loops.
  return left.every((source) => right.every((target) => diagram.addEdge({ source, target, ...fields })))
}

/** The ids of "A & B & C"; nothing when no shape stands at the cursor. */
function readGroup(chart: Flowchart, cursor: Cursor, where: string): string[] | undefined {
  const first = readNode(chart, cursor, where)
  if (first === undefined) return undefined
  const ids = [first]
  for (;;) {
    // Looks ahead on a copy, so the real cursor stays right behind the shape when no "&" follows.
    const next = { ...cursor }
    skipSpace(next)
    if (next.text[next.at] !== '&') return ids
    cursor.at = next.at + 1
    const id = readNode(chart, cursor, where)
    if (id === undefined) {
      chart.diagram.warn(`${where}: expected a node after "&"`)
      return ids
    }
    ids.push(id)
  }
}

function readNode(chart: Flowchart, cursor: Cursor, where: string): string | undefined {
  skipSpace(cursor)
  const id = take(cursor, NODE_ID)?.[0]
  if (id === undefined) return undefined
  cursor.at += id.length
  const node = chart.ensureNode(id)
  // Read even when the limit refused the shape, because the cursor must get past the brackets to
  // reach the next link.
  const given = cursor.text.startsWith('@{', cursor.at) ? readBlock(chart, cursor, id, where) : readBrackets(cursor)
  if (node && given) {
    if (given.label !== undefined) node.label = given.label
    if (given.shape !== undefined && !chart.subgraphs.has(id)) {
      // `Object.assign` replaces only the fields it is given, so a flip from an earlier form would
      // stay on the new shape.
      delete node.flipX
      delete node.flipY
      Object.assign(node, diagramShapeForMermaid(given.shape))
    }
  }
  const className = take(cursor, /:::([\w-]+)/y)
  if (className) {
    cursor.at += className[0].length
    chart.addClass(id, className[1] ?? '')
  }
  return id
}

interface GivenShape {
  shape?: string
  label?: string
}

function readBrackets(cursor: Cursor): GivenShape | undefined {
  const form = readBracketForm(cursor.text, cursor.at)
  if (form) cursor.at = form.end
  return form
}

/** `@{ shape: doc, label: "text" }` */
function readBlock(chart: Flowchart, cursor: Cursor, id: string, where: string): GivenShape {
  const from = cursor.at + 2
  const inside = splitOutsideQuotes(cursor.text.slice(from), '}', 2)
  if (inside.length < 2) {
    chart.diagram.warn(`${where}: unterminated @{ … } on node "${id}"`)
    // Gives up the rest of the statement, so the chain ends here without a second warning.
    cursor.at = cursor.text.length
    return {}
  }
  const pairs = inside[0] ?? ''
  // Moves past the closing brace: in "A@{ shape: doc }" the inside starts at 3 and is 12 long, so
  // reading goes on at 16.
  cursor.at = from + pairs.length + 1
  const given: GivenShape = {}
  for (const pair of splitOutsideQuotes(pairs, ',')) {
    const colon = pair.indexOf(':')
    const value = pair.slice(colon + 1)
    // A pair without a colon gets an empty name and is skipped.
    const name = pair.slice(0, Math.max(0, colon)).trim().toLowerCase()
    if (name === 'label') given.label = cleanMermaidLabel(value)
    if (name !== 'shape') continue
    const wanted = value.trim().replaceAll('"', '')
    given.shape = mermaidShapeNamed(wanted)
    if (given.shape === undefined) {
      chart.diagram.warn(`${where}: shape "${wanted}" is not supported; using a rectangle`)
      given.shape = 'rect'
    }
  }
  return given
}

function finishStyles(chart: Flowchart): void {
  const { diagram, classes, pending, subgraphs } = chart
  const { nodes } = diagram
  if (chart.open.length) diagram.warn(`${chart.open.length} subgraph(s) were not closed with "end"`)
  for (const [id, names] of pending) {
    const node = nodes.get(id)
    if (!node) diagram.warn(`class applied to unknown node "${id}"`)
    for (const name of node ? names : []) {
      const style = classes.get(name)
      // The default class is dealt with below, so naming it here neither applies it nor warns.
      if (name === 'default') continue
      if (style && node) applyMermaidStyle(node, style)
      else diagram.warn(`class "${name}" is not defined`)
    }
  }
  const usual = classes.get('default')
  if (usual) {
    for (const node of nodes.values()) {
      // Only a class that is defined counts as the shape's own; a shape whose classes are all
      // unknown still gets the default.
      const hasOwn = pending.get(node.id)?.some((name) => name !== 'default' && classes.has(name))
      if (!subgraphs.has(node.id) && !hasOwn) applyMermaidStyle(node, usual)
    }
  }
  // Applied last, so a style written for one shape comes on top of its classes and of the default.
  for (const { id, style, where } of chart.styles) {
    const node = nodes.get(id)
    if (node) applyMermaidStyle(node, style)
    else diagram.warn(`${where}: style for unknown node "${id}"`)
  }
}
