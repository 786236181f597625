// The one reader of stored and imported diagrams. It accepts any JSON value,
// never fails, drops what it does not know and never mends a number. Reading
// what it returned gives the same again.
import { isShapeId } from './registry.ts'
import {
  ARROWS,
  type ArrowKind,
  DASHES,
  DEFAULT_NODE_COLOR,
  DEFAULT_SHAPE,
  type MapBinding,
  type MapBindingRule,
  type MapBindingSource,
  type MapBody,
  type MapCells,
  type MapEdge,
  type MapGraph,
  type MapLayer,
  type MapNode,
  type MapNodeData,
  type MapNodeStyle,
  type MapPage,
  type MapPoint,
  type MapSettings,
  type MapViewport,
  DIAGRAM_LIMITS as MOST,
  ROUTINGS,
  RULE_OPS,
} from './types.ts'

type Raw = Record<string, unknown>

export const isObj = (value: unknown): value is Raw => typeof value === 'object' && value !== null && !Array.isArray(value)
/** A longer text is absent, never cut. */
export const str = (value: unknown, max: number = MOST.text): string | undefined =>
  typeof value === 'string' && value.length <= max ? value : undefined
/** Adding 0 makes 0 of -0, which no JSON keeps. */
export const num = (value: unknown, lo = -10_000_000, hi = 10_000_000): number | undefined =>
  typeof value === 'number' && value >= lo && value <= hi ? value + 0 : undefined
export const bool = (value: unknown): boolean | undefined => (typeof value === 'boolean' ? value : undefined)

/** Removes the fields that are absent from a record just built, and returns it. */
export function clean<T extends object>(record: T): T {
  for (const key of Object.keys(record) as (keyof T)[]) if (record[key] === undefined) delete record[key]
  return record
}

const words = (value: unknown, max?: number) => str(value, max) || undefined
const yes = (value: unknown) => (value === true ? true : undefined)
const oneOf = <T extends string>(value: unknown, choices: readonly T[]): T | undefined => choices.find((choice) => choice === value)
const list = (value: unknown, most = Number.POSITIVE_INFINITY): unknown[] =>
  Array.isArray(value) ? (most < value.length ? value.slice(0, most) : value) : []
const records = (value: unknown, most?: number) => list(value, most).filter(isObj)
const some = <T>(items: T[]): T[] | undefined => (items.length ? items : undefined)
const filled = <T extends object>(record: T): T | undefined => (Object.keys(clean(record)).length ? record : undefined)
const anyText = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

/** Cut to at most `max` code units, without leaving half a character. */
export function cutText(text: string, max: number): string {
  if (text.length <= max) return text
  const last = text.charCodeAt(max - 1)
  return text.slice(0, last >= 0xd800 && last < 0xdc00 ? max - 1 : max)
}

function plainText(value: unknown): string {
  if (value === null || value === undefined) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** Into 0 to 360. Adding 360 only to negative angles keeps all others to the last digit. */
function foldAngle(degrees: number): number {
  const rest = degrees % 360
  return rest < 0 ? (rest + 360) % 360 : rest
}

export function normPoints(raw: unknown): MapPoint[] | undefined {
  const points: MapPoint[] = []
  for (const entry of records(raw, MOST.waypoints)) {
    const [x, y] = [num(entry.x), num(entry.y)]
    if (x !== undefined && y !== undefined) points.push({ x, y })
  }
  return some(points)
}

export function normViewport(raw: unknown): MapViewport {
  const view = isObj(raw) ? raw : {}
  return { x: num(view.x) ?? 0, y: num(view.y) ?? 0, zoom: num(view.zoom, 0.01, 64) ?? 1 }
}

export function normCells(raw: unknown): MapCells | undefined {
  const rows = list(raw, MOST.rows).filter(Array.isArray)
  return some(rows.map((row) => list(row, MOST.columns).map((cell) => cutText(plainText(cell), MOST.cellText))))
}

export function normData(raw: unknown): MapNodeData | undefined {
  if (!isObj(raw)) return undefined
  const entries: [string, string][] = []
  for (const [key, value] of Object.entries(raw)) {
    if (entries.length === MOST.dataFields) break
    if (key.length > MOST.dataKey || !['string', 'number', 'boolean'].includes(typeof value)) continue
    entries.push([key, cutText(String(value), MOST.cellText)])
  }
  // Not by assignment: a key "__proto__" must stay a plain entry.
  return entries.length ? Object.fromEntries(entries) : undefined
}

export function normStyle(raw: unknown): MapNodeStyle | undefined {
  if (!isObj(raw)) return undefined
  return filled<MapNodeStyle>({
    fill: str(raw.fill, 64),
    fillOpacity: num(raw.fillOpacity, 0, 1),
    stroke: str(raw.stroke, 64),
    strokeWidth: num(raw.strokeWidth, 0, 40),
    strokeDash: oneOf(raw.strokeDash, DASHES),
    radius: num(raw.radius, 0, 500),
    opacity: num(raw.opacity, 0, 1),
    shadow: bool(raw.shadow),
    fontFamily: str(raw.fontFamily, 120),
    fontSize: num(raw.fontSize, 4, 400),
    bold: bool(raw.bold),
    italic: bool(raw.italic),
    underline: bool(raw.underline),
    strike: bool(raw.strike),
    textColor: str(raw.textColor, 64),
    textAlign: oneOf(raw.textAlign, ['left', 'center', 'right']),
    vAlign: oneOf(raw.vAlign, ['top', 'middle', 'bottom']),
  })
}

function normSource(raw: unknown): MapBindingSource | undefined {
  if (!isObj(raw)) return undefined
  const { kind } = raw
  const [tableId, widgetId, appId, toolId] = [raw.tableId, raw.widgetId, raw.appId, raw.toolId].map(anyText)
  if (kind === 'table' && tableId) return clean<MapBindingSource>({ kind, tableId, rowId: str(raw.rowId, MOST.id) })
  if (kind === 'widget' && widgetId) return { kind, widgetId }
  if (kind === 'app' && appId) return { kind, appId }
  if (kind === 'tool' && toolId) return { kind, toolId }
  return undefined
}

export function normBinding(raw: unknown): MapBinding | undefined {
  const source = isObj(raw) ? normSource(raw.source) : undefined
  if (!isObj(raw) || !source) return undefined
  const rules: MapBindingRule[] = []
  for (const rule of records(raw.rules, MOST.rules)) {
    const op = oneOf(rule.op, RULE_OPS)
    if (typeof rule.columnId !== 'string' || !op) continue
    rules.push(
      clean<MapBindingRule>({
        id: anyText(rule.id) ?? `r${rules.length + 1}`,
        columnId: rule.columnId,
        op,
        value: str(rule.value, 500),
        fill: str(rule.fill, 64),
        stroke: str(rule.stroke, 64),
        textColor: str(rule.textColor, 64),
        icon: str(rule.icon, 80),
      }),
    )
  }
  const fields = list(raw.fields).filter((field) => typeof field === 'string')
  return clean<MapBinding>({
    source,
    labelTemplate: str(raw.labelTemplate, 1_000),
    rules: some(rules),
    fields: some(fields.slice(0, MOST.shownFields)),
  })
}

export function normLayers(raw: unknown): MapLayer[] | undefined {
  const layers = new Map<string, MapLayer>()
  for (const { id, name, visible, locked } of records(raw, MOST.layers)) {
    if (typeof id !== 'string' || !id || layers.has(id)) continue
    layers.set(id, { id, name: words(name, MOST.name) ?? 'Layer', visible: visible !== false, locked: locked === true })
  }
  return some([...layers.values()])
}

export function normSettings(raw: unknown): MapSettings | undefined {
  if (!isObj(raw)) return undefined
  return filled<MapSettings>({
    grid: bool(raw.grid),
    gridSize: num(raw.gridSize, 2, 200),
    snap: bool(raw.snap),
    guides: bool(raw.guides),
    lineJumps: bool(raw.lineJumps),
    background: str(raw.background, 64),
    theme: str(raw.theme, 64),
    defaultRouting: oneOf(raw.defaultRouting, ROUTINGS),
    defaultEndArrow: oneOf(raw.defaultEndArrow, ARROWS),
    minimap: bool(raw.minimap),
  })
}

export function normalizeNode(raw: unknown): MapNode | undefined {
  if (!isObj(raw)) return undefined
  const id = anyText(raw.id)
  if (!id) return undefined
  const widgetId = anyText(raw.widgetId)
  return clean<MapNode>({
    id,
    x: num(raw.x) ?? 0,
    y: num(raw.y) ?? 0,
    label: typeof raw.label === 'string' ? raw.label : '',
    shape: isShapeId(raw.shape) ? raw.shape : DEFAULT_SHAPE,
    color: anyText(raw.color) ?? DEFAULT_NODE_COLOR,
    width: num(raw.width, 1, 100_000),
    height: num(raw.height, 1, 100_000),
    widgetId,
    embedDisplay: widgetId && raw.embedDisplay === 'object' ? 'object' : undefined,
    rotation: foldAngle(num(raw.rotation, -36_000, 36_000) ?? 0) || undefined,
    flipX: yes(raw.flipX),
    flipY: yes(raw.flipY),
    parentId: words(raw.parentId, MOST.id),
    groupId: words(raw.groupId, MOST.id),
    locked: yes(raw.locked),
    hidden: yes(raw.hidden),
    layerId: words(raw.layerId, MOST.id),
    style: normStyle(raw.style),
    icon: words(raw.icon, 80),
    image: words(raw.image, MOST.image),
    link: words(raw.link, MOST.link),
    description: words(raw.description),
    data: normData(raw.data),
    binding: normBinding(raw.binding),
    cells: normCells(raw.cells),
  })
}

/** Nothing when an end is missing or the id was seen before; an accepted id is added to the seen ones. */
export function normalizeEdge(raw: unknown, nodeIds: { has(id: string): boolean }, seen: Set<string>): MapEdge | undefined {
  if (!isObj(raw)) return undefined
  const { source, target, arrow } = raw
  if (typeof source !== 'string' || typeof target !== 'string' || !nodeIds.has(source) || !nodeIds.has(target)) return undefined
  const id = anyText(raw.id) ?? `e-${source}-${target}`
  if (seen.has(id)) return undefined
  seen.add(id)
  const head = (value: unknown, older: ArrowKind | undefined) => oneOf(value, ARROWS) ?? older
  return clean<MapEdge>({
    id,
    source,
    target,
    label: anyText(raw.label),
    sourceHandle: typeof raw.sourceHandle === 'string' ? raw.sourceHandle : undefined,
    targetHandle: typeof raw.targetHandle === 'string' ? raw.targetHandle : undefined,
    style: raw.style === 'dashed' ? 'dashed' : 'solid',
    animated: raw.animated ? true : undefined,
    routing: oneOf(raw.routing, ROUTINGS),
    waypoints: normPoints(raw.waypoints),
    startArrow: head(raw.startArrow, arrow === 'both' ? 'arrow' : undefined),
    endArrow: head(raw.endArrow, arrow === 'none' ? 'none' : undefined),
    cornerRadius: num(raw.cornerRadius, 0, 200),
    stroke: str(raw.stroke, 64),
    strokeWidth: num(raw.strokeWidth, 0.5, 40),
    dash: oneOf(raw.dash, DASHES),
    labelPos: num(raw.labelPos, 0, 1),
    fontSize: num(raw.fontSize, 4, 400),
    textColor: str(raw.textColor, 64),
    locked: yes(raw.locked),
    layerId: words(raw.layerId, MOST.id),
    description: words(raw.description),
  })
}

/** Nodes and lines of one page; of two with one id the first wins. */
export function normGraph(rawNodes: unknown, rawEdges: unknown): MapGraph {
  const nodes = new Map<string, MapNode>()
  for (const raw of list(rawNodes)) {
    const node = normalizeNode(raw)
    if (node && !nodes.has(node.id)) nodes.set(node.id, node)
  }
  for (const node of nodes.values()) {
    if (node.parentId !== undefined && (node.parentId === node.id || !nodes.has(node.parentId))) delete node.parentId
  }
  const seen = new Set<string>()
  const edges = list(rawEdges).map((raw) => normalizeEdge(raw, nodes, seen))
  return { nodes: [...nodes.values()], edges: edges.filter((edge) => edge !== undefined) }
}

export function normalizeBody(raw: unknown): MapBody {
  const body = isObj(raw) ? raw : {}
  const pages = new Map<string, MapPage>()
  for (const page of records(body.pages, MOST.pages)) {
    if (typeof page.id !== 'string' || !page.id || pages.has(page.id)) continue
    pages.set(
      page.id,
      clean<MapPage>({
        id: page.id,
        name: words(page.name, MOST.name) ?? `Page ${pages.size + 2}`,
        ...normGraph(page.nodes, page.edges),
        layers: normLayers(page.layers),
        viewport: isObj(page.viewport) ? normViewport(page.viewport) : undefined,
      }),
    )
  }
  return clean<MapBody>({
    version: 1,
    ...normGraph(body.nodes, body.edges),
    viewport: normViewport(body.viewport),
    layers: normLayers(body.layers),
    pageName: words(body.pageName, MOST.name),
    pages: some([...pages.values()]),
    settings: normSettings(body.settings),
  })
}
export { normalizeBody as normalizeMapBody }

/** What a new diagram document begins with. */
export const starterMapBody = (): MapBody => ({
  version: 1,
  nodes: [{ id: 'n1', x: 240, y: 60, label: 'Start', shape: 'terminator', color: DEFAULT_NODE_COLOR }],
  edges: [],
  viewport: { x: 0, y: 0, zoom: 1 },
})
