// Opens Visio drawings: the shapes with their texts, sizes and places, and the
// connectors that are glued at both ends. All pages end up below each other on one.
import { setImmediate } from 'node:timers/promises'
import { clean } from '../../shared/diagrams/body.ts'
import { DEFAULT_NODE_COLOR, type MapBody, type MapEdge, type MapNode } from '../../shared/diagrams/types.ts'
import { childrenNamed, descendants, findElement, fullText, parseLooseXml, type XmlElement } from '../../shared/diagrams/xml.ts'
import { platform } from '../platform/contract.ts'
import { readZip } from '../zip.ts'

export type VsdxImport = { ok: true; title: string; body: MapBody } | { ok: false; error?: string }

const PX_PER_INCH = 96
const UNTITLED = 'Imported Visio diagram'

/** Without an error the user has cancelled. */
export async function importVsdx(): Promise<VsdxImport> {
  const { dialogs, windows } = platform()
  const [file] = await dialogs.pick('file', {
    title: 'Import Visio diagram',
    filters: [{ name: 'Visio', extensions: ['vsdx'] }],
    over: windows.focused() ?? windows.all()[0],
  })
  return file === undefined ? { ok: false } : parseVsdx(file)
}

const MASTERS = /visio\/masters\/masters\.xml$/i
const PAGE_LIST = /visio\/pages\/pages\.xml$/i
const PAGE = /visio\/pages\/page(\d+)\.xml$/i

/** The file as bytes or as a path. */
export async function parseVsdx(file: Uint8Array | string): Promise<VsdxImport> {
  const archive = await readZip(file, (name) => MASTERS.test(name) || PAGE_LIST.test(name) || PAGE.test(name))
  if (!archive.ok) return { ok: false, error: `Could not read that Visio file: ${archive.error}` }
  const parts = [...archive.files]
  const read = (bytes: Uint8Array | undefined) => parseLooseXml(new TextDecoder().decode(bytes))
  const part = (name: RegExp) => read(parts.find(([each]) => name.test(each))?.[1])

  const number = (name: string) => Number(PAGE.exec(name)?.[1] ?? 0)
  const pages = parts.filter(([name]) => PAGE.test(name)).sort(([a], [b]) => number(a) - number(b))
  if (!pages.length) return { ok: false, error: 'No Visio pages found in that file.' }
  const masters = readMasters(part(MASTERS))
  const firstPage = findElement(part(PAGE_LIST), 'Page')

  const nodes: MapNode[] = []
  const edges: MapEdge[] = []
  let offset = 0
  for (const [i, [, bytes]] of pages.entries()) {
    // A large drawing must not hold up the rest of the core.
    await setImmediate()
    const page = parsePage(read(bytes), masters, i)
    if (!page.nodes.length) continue
    const least = (axis: 'x' | 'y') => page.nodes.reduce((low, node) => Math.min(low, node[axis]), Number.POSITIVE_INFINITY)
    const dx = 40 - least('x')
    const dy = 40 + offset - least('y')
    for (const node of page.nodes) {
      node.x += dx
      node.y += dy
      offset = Math.max(offset, node.y + (node.height ?? 0) + 40)
      nodes.push(node)
    }
    edges.push(...page.edges)
  }
  if (!nodes.length) return { ok: false, error: 'That Visio file has no shapes we can import.' }
  const title = firstPage?.attrs.get('Name') || firstPage?.attrs.get('NameU') || UNTITLED
  return { ok: true, title, body: { version: 1, nodes, edges, viewport: { x: 0, y: 0, zoom: 1 } } }
}

function readMasters(root: XmlElement): Map<string, string> {
  const masters = new Map<string, string>()
  for (const { name, attrs } of descendants(root)) {
    const id = attrs.get('ID')
    const label = attrs.get('NameU') ?? attrs.get('Name')
    if (name === 'Master' && id !== undefined && label !== undefined) masters.set(id, label)
  }
  return masters
}

/** What a shape itself says; a group's inner shapes speak for themselves. */
function* ownElements(shape: XmlElement): Generator<XmlElement> {
  for (const child of shape.children) {
    if (child.name === 'Shapes') continue
    yield child
    yield* descendants(child)
  }
}

interface VisioShape {
  id?: string
  master?: string
  cells: Map<string, string>
  text: string
}

function readShape(shape: XmlElement): VisioShape {
  const cells = new Map<string, string>()
  let text: string | undefined
  for (const each of ownElements(shape)) {
    const name = each.attrs.get('N')
    const value = each.attrs.get('V')
    if (each.name === 'Cell' && name !== undefined && value !== undefined) cells.set(name, value)
    if (each.name === 'Text') text ??= fullText(each).replace(/\s+/g, ' ').trim()
  }
  return { id: shape.attrs.get('ID'), master: shape.attrs.get('Master'), cells, text: text ?? '' }
}

const isConnector = ({ cells }: VisioShape) => cells.has('BeginX') || cells.has('EndX')

export function parsePage(root: XmlElement, masters: ReadonlyMap<string, string>, page: number): { nodes: MapNode[]; edges: MapEdge[] } {
  const shapes = childrenNamed(findElement(root, 'Shapes'), 'Shape').map(readShape)
  const nodes: MapNode[] = []
  for (const shape of shapes) {
    const inches = (name: string, missing?: number) => {
      const value = Number(shape.cells.get(name) ?? missing)
      return Number.isFinite(value) ? value : missing
    }
    const [pinX, pinY] = [inches('PinX'), inches('PinY')]
    if (!shape.id || isConnector(shape) || pinX === undefined || pinY === undefined) continue
    const width = Math.max(24, Math.round((inches('Width', 1) ?? 1) * PX_PER_INCH))
    const height = Math.max(18, Math.round((inches('Height', 0.5) ?? 0.5) * PX_PER_INCH))
    nodes.push({
      id: `p${page}_${shape.id}`,
      x: Math.round(pinX * PX_PER_INCH - width / 2),
      // Visio's y axis points upwards.
      y: Math.round(-pinY * PX_PER_INCH - height / 2),
      label: shape.text,
      shape: shapeFromMaster(masters.get(shape.master ?? '')),
      color: DEFAULT_NODE_COLOR,
      width,
      height,
    })
  }
  const labels = new Map(shapes.map((shape) => [shape.id, shape.text]))
  return { nodes, edges: readConnections(root, new Set(nodes.map((node) => node.id)), labels, page) }
}

function readConnections(
  root: XmlElement,
  ids: ReadonlySet<string>,
  labels: ReadonlyMap<string | undefined, string>,
  page: number,
): MapEdge[] {
  const connectors = new Map<string, { begin?: string; end?: string }>()
  for (const { name, attrs } of descendants(root)) {
    const from = attrs.get('FromSheet')
    const to = attrs.get('ToSheet')
    if (name !== 'Connect' || !from || !to) continue
    const ends = connectors.get(from) ?? {}
    connectors.set(from, ends)
    const cell = attrs.get('FromCell')?.toLowerCase() ?? ''
    if (cell.includes('begin')) ends.begin = to
    else if (cell.includes('end')) ends.end = to
  }
  const edges: MapEdge[] = []
  for (const [connector, { begin, end }] of connectors) {
    const [source, target] = [`p${page}_${begin}`, `p${page}_${end}`]
    if (begin === undefined || end === undefined || !ids.has(source) || !ids.has(target)) continue
    const label = labels.get(connector) || undefined
    edges.push(clean<MapEdge>({ id: `p${page}_${connector}_e${edges.length}`, source, target, label, style: 'solid' }))
  }
  return edges
}

/** By words in the name of the stencil shape; the first rule that fits counts. */
const RULES: readonly (readonly [names: RegExp, shape: string])[] = [
  [/decision|diamond/, 'decision'],
  [/terminator|start|\bend\b|begin/, 'terminator'],
  [/parallelogram|input|output/, 'data'],
  [/^(?!.*data store).*\bdata\b/, 'data'],
  [/database|data store|\bstore\b|cylinder/, 'database'],
  [/circle|ellipse|\bstate\b|connector node|on-page reference|off-page/, 'circle'],
  [/hexagon|preparation|prepare/, 'hexagon'],
]

export function shapeFromMaster(master = ''): string {
  // Long names are no names; patterns see only their beginning.
  const name = master.slice(0, 200).toLowerCase().replace(/\s+/g, ' ')
  return RULES.find(([names]) => names.test(name))?.[1] ?? 'process'
}
