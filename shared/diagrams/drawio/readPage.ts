// One page of a draw.io file as shapes, lines and layers.

import { clean, cutText } from '../body.ts'
import { portId } from '../boxes.ts'
import { isContainer } from '../layers.ts'
import { clamp01 } from '../routing/ports.ts'
import { DEFAULT_NODE_COLOR, DIAGRAM_LIMITS, type MapEdge, type MapLayer, type MapNode, type MapPoint, type Routing } from '../types.ts'
import { warn } from '../warnings.ts'
import { childrenNamed, type XmlElement } from '../xml.ts'
import { collectCells, type DrawioCell, parseDrawioStyle, styleColour, styleNumber } from './cells.ts'
import { cellLabelText } from './labels.ts'
import { arrowFromDrawio, readDash, readShapeStyle, type StyleKeys } from './readStyle.ts'
import { mapDrawioShape } from './shapeNames.ts'
import { drawioShapeStyle } from './writeStyle.ts'

export interface ImportedDrawioPage {
  name: string
  nodes: MapNode[]
  edges: MapEdge[]
  layers?: MapLayer[]
}

/**
 * Bound for walks up the parents: a foreign file may hold cells that are each other's parent, and
 * the walk would never end.
 */
const MOST_STEPS = 64

const roundTo2 = (value: number) => Math.round(value * 100) / 100
const attr = (el: XmlElement | undefined, name: string) => styleNumber(el?.attrs.get(name))
/**
 * Neither shape nor line: this covers the root cell as well as the layers below it.
 */
const isLayerLike = (cell: DrawioCell) => !cell.vertex && !cell.edge
const isGroup = (cell: DrawioCell) => cell.vertex && cell.style.base.includes('group')

/** What all readers of one page need to know. */
class Page {
  readonly name: string
  readonly warnings: string[]
  /**
   * Keeps the order of the file, which the shapes and lines of the result follow.
   */
  readonly cells = new Map<string, DrawioCell>()
  /** Cell ids of the layers that become layers of ours. */
  readonly layers = new Map<string, MapLayer>()
  /**
   * Kinds of text that have already been reported as cut, so a page with many long links gives one
   * warning.
   */
  private readonly cut = new Set<string>()

  /**
   * Cells without an id are numbered "cell-1", "cell-2" and so on; of two cells with one id the
   * first wins. Layers are read last because finding them needs the parents of all cells.
   */
  constructor(model: XmlElement, name: string, warnings: string[]) {
    this.name = name
    this.warnings = warnings
    let unnamed = 0
    for (const cell of collectCells(model)) {
      if (!cell.id) cell.id = `cell-${++unnamed}`
      if (this.cells.has(cell.id)) this.warn(`duplicate cell id "${cell.id.slice(0, 100)}" — later cell ignored`)
      else this.cells.set(cell.id, cell)
    }
    this.readLayers()
  }

  warn(sentence: string): void {
    warn(this.warnings, `${this.name}: ${sentence}`)
  }

  /** A text cut to what a diagram can hold; says so once for each kind of text. */
  text(text: string | undefined, most: number, what: string): string | undefined {
    if (!text) return undefined
    if (text.length <= most) return text
    if (!this.cut.has(what)) this.warn(`${what} of more than ${most} characters were cut`)
    this.cut.add(what)
    return cutText(text, most)
  }

  parent(cell: DrawioCell): DrawioCell | undefined {
    return cell.parent === undefined ? undefined : this.cells.get(cell.parent)
  }

  /** Positions inside groups and containers are relative to them. */
  parentOffset(cell: DrawioCell): MapPoint {
    // Adds up the corners of all surrounding shapes. In a container at x 100 that lies in a group
    // at x 50, the offset is 150. The walk ends at the first parent that is no shape, normally the
    // layer, and a missing coordinate counts as 0.
    const offset = { x: 0, y: 0 }
    let at = this.parent(cell)
    for (let steps = 0; at?.vertex && steps < MOST_STEPS; steps++) {
      offset.x += attr(at.geo, 'x') ?? 0
      offset.y += attr(at.geo, 'y') ?? 0
      at = this.parent(at)
    }
    return offset
  }

  /**
   * Gives the nearest layer above a cell, through any containers, groups or lines between them.
   */
  layerOf(cell: DrawioCell): DrawioCell | undefined {
    let at = this.parent(cell)
    for (let steps = 0; at && steps < MOST_STEPS; steps++) {
      if (isLayerLike(at)) return at
      at = this.parent(at)
    }
    return undefined
  }

  private readLayers(): void {
    // A layer is a cell whose parent is the root, that is, a layer-like cell with no parent of its
    // own.
    const found = [...this.cells.values()].filter((cell) => {
      const parent = this.parent(cell)
      return isLayerLike(cell) && parent && isLayerLike(parent) && !this.parent(parent)
    })
    found.forEach((cell, k) => {
      const visible = !isHidden(cell)
      const locked = isLocked(cell)
      // A first layer that is visible and unlocked stands for our base layer: it is not stored,
      // and its shapes get no layerId. If it is hidden or locked it has to be kept, or that state
      // would be lost.
      if (k === 0 && visible && !locked) return
      if (this.layers.size === DIAGRAM_LIMITS.layers) return
      const label = this.text(cellLabelText(cell.value, cell.style.keys), DIAGRAM_LIMITS.name, 'layer names')
      this.layers.set(cell.id, { id: `layer-${cell.id}`, name: label ?? (k ? `Layer ${k + 1}` : 'Default layer'), visible, locked })
    })
    if (found.length > DIAGRAM_LIMITS.layers + 1) this.warn(`only the first ${DIAGRAM_LIMITS.layers} layers were kept`)
  }
}

const isHidden = (cell: DrawioCell) => cell.el?.attrs.get('visible') === '0'
const isLocked = (cell: DrawioCell) => cell.style.keys.get('locked') === '1'

/**
 * Shapes come first, since nesting can be mended only when all of them are known, and lines are
 * checked against the finished set of shape ids. Groups yield no shape of their own; they live on
 * in the groupId of their members.
 */
export function readGraphModel(model: XmlElement, name: string, warnings: string[]): ImportedDrawioPage {
  const page = new Page(model, name, warnings)
  const nodes: MapNode[] = []
  const unsupported = new Map<string, number>()
  const lineLabels: DrawioCell[] = []
  for (const cell of page.cells.values()) {
    if (!cell.vertex || isGroup(cell)) continue
    // A shape whose parent is a line is how draw.io stores additional text on that line.
    if (page.parent(cell)?.edge) lineLabels.push(cell)
    else nodes.push(readShape(page, cell, unsupported))
  }
  mendNesting(nodes)
  for (const [shape, count] of unsupported) {
    page.warn(`${count} shape(s) of type "${shape.slice(0, 100)}" are not supported and were imported as rectangles`)
  }

  const extras = readLineLabels(lineLabels)
  const ids = new Set(nodes.map((node) => node.id))
  const edges: MapEdge[] = []
  let skipped = 0
  for (const cell of page.cells.values()) {
    if (!cell.edge) continue
    const source = cell.el?.attrs.get('source')
    const target = cell.el?.attrs.get('target')
    // Only ids of imported shapes count, so a line that ends at a group, at another line or at
    // nothing is skipped and counted.
    if (source !== undefined && target !== undefined && ids.has(source) && ids.has(target)) {
      edges.push(readLine(page, cell, source, target, extras.get(cell.id)))
    } else skipped++
  }
  if (skipped) page.warn(`${skipped} edge(s) without both a source and a target shape were skipped`)
  return clean<ImportedDrawioPage>({ name, nodes, edges, layers: page.layers.size ? [...page.layers.values()] : undefined })
}

/**
 * Turns one cell into a shape with absolute position. Its parentId may still name a shape that is
 * no container; mendNesting settles that afterwards.
 */
function readShape(page: Page, cell: DrawioCell, unsupported: Map<string, number>): MapNode {
  const { base, keys } = cell.style
  const width = attr(cell.geo, 'width')
  const height = attr(cell.geo, 'height')
  const mapped = mapDrawioShape(base, keys, width !== undefined && width === height)
  if (!mapped.known) {
    const name = keys.get('shape') ?? base[0] ?? '?'
    unsupported.set(name, (unsupported.get(name) ?? 0) + 1)
  }
  const offset = page.parentOffset(cell)
  const stroke = styleColour(keys.get('strokeColor'))
  const layerCell = page.layerOf(cell)
  // Undefined for the base layer and for layers beyond the limit. In the latter case the layer's
  // locked and hidden state is put on the shape itself further down.
  const layer = layerCell && page.layers.get(layerCell.id)
  const parent = page.parent(cell)
  // Two flips cancel out: if the mapped shape is already upside down compared with ours, flipV=1
  // brings it back upright.
  const flipY = (keys.get('flipV') === '1') !== (mapped.flipY === true)
  // Zero and negative sizes are treated like missing ones.
  const size = (value: number | undefined) => (value !== undefined && value > 0 ? roundTo2(value) : undefined)
  const { wrapper } = cell
  const link = wrapper?.attrs.get('link')
  return clean<MapNode>({
    id: cell.id,
    x: roundTo2(offset.x + (attr(cell.geo, 'x') ?? 0)),
    y: roundTo2(offset.y + (attr(cell.geo, 'y') ?? 0)),
    label: cellLabelText(cell.value, keys),
    shape: mapped.shape,
    color: styleColour(keys.get('ombriColor')) ?? (stroke === 'none' ? undefined : stroke) ?? DEFAULT_NODE_COLOR,
    width: size(width),
    height: size(height),
    rotation: readRotation(keys, mapped.shape) || undefined,
    flipX: keys.get('flipH') === '1' ? true : undefined,
    flipY: flipY ? true : undefined,
    parentId: parent?.vertex && !isGroup(parent) ? parent.id : undefined,
    groupId: parent && isGroup(parent) ? `g-${parent.id}` : undefined,
    locked: isLocked(cell) || (layerCell && !layer && isLocked(layerCell)) ? true : undefined,
    hidden: isHidden(cell) || (layerCell && !layer && isHidden(layerCell)) ? true : undefined,
    layerId: layer?.id,
    style: readShapeStyle(ownLook(cell, mapped.shape), mapped.shape, width, height),
    image: readImage(keys.get('image')),
    link: link?.startsWith('data:') ? undefined : page.text(link, DIAGRAM_LIMITS.link, 'links'),
    description: page.text(wrapper?.attrs.get('tooltip'), DIAGRAM_LIMITS.text, 'descriptions'),
    data: wrapper && readData(page, wrapper),
  })
}

/** Our own files write draw.io's form of a shape first: what only that form brings is not the shape's own look. */
function ownLook(cell: DrawioCell, shape: string): StyleKeys {
  const { keys } = cell.style
  const text = cell.el?.attrs.get('style') ?? ''
  // The marker separates draw.io's form of the shape from the settings after it. Files without
  // ombriShape or without the marker keep all their keys.
  const at = text.indexOf('whiteSpace=wrap;')
  if (!keys.has('ombriShape') || at < 0) return keys
  const form = parseDrawioStyle(drawioShapeStyle({ shape })).keys
  const later = parseDrawioStyle(text.slice(at)).keys
  // A key is dropped only if it has exactly the value the form brings and is not stated again
  // after the marker. A changed value, or one repeated later, counts as the shape's own.
  return new Map([...keys].filter(([key, value]) => later.has(key) || form.get(key) !== value))
}

/** Triangles point east in draw.io and north here. */
const TURNS: Record<string, number> = { south: 180, west: 270, north: 0 }

function readRotation(keys: StyleKeys, shape: string): number {
  // A triangle without a direction points east, a quarter turn from ours, hence 90. With
  // ombriShape present the angle is already in our terms, and nothing is added.
  const pointing = shape === 'triangle' && !keys.has('ombriShape') ? (TURNS[keys.get('direction') ?? ''] ?? 90) : 0
  // The result lies from 0 up to but not including 360: a triangle without a direction and with
  // rotation 300 gives 390 and so 30, and a rectangle with rotation -90 gives 270.
  const degrees = ((styleNumber(keys.get('rotation')) ?? 0) + pointing) % 360
  return degrees < 0 ? degrees + 360 : degrees
}

/** The marker that data is base64 cannot stand in a style, where ";" ends a value; it is put back. */
function readImage(address: string | undefined): string | undefined {
  // Matches only when the comma follows the image type directly, as in "data:image/png,";
  // addresses that still have their marker, and web addresses, pass through unchanged. The
  // lookahead takes up to 64 characters of the data as a sample.
  const embedded = /^(data:image\/[\w.+-]+),(?=(.{0,64}))/.exec(address ?? '')
  if (!address || !embedded) return address || undefined
  // Base64 uses neither "%" nor "<", so either of them in the sample shows that the data is text
  // and must not get the marker.
  const percentEncoded = /[%<]/.test(embedded[2] ?? '')
  return percentEncoded ? address : `${embedded[1]};base64,${address.slice((embedded[1]?.length ?? 0) + 1)}`
}

/**
 * Attributes that belong to the wrapper itself; the export reserves the same names, so data fields
 * and these never mix.
 */
const OWN_FIELDS = new Set(['id', 'label', 'link', 'tooltip', 'placeholders'])

function readData(page: Page, wrapper: XmlElement): Record<string, string> | undefined {
  const fields = [...wrapper.attrs].filter(([key]) => !OWN_FIELDS.has(key))
  if (fields.length > DIAGRAM_LIMITS.dataFields) page.warn(`only the first ${DIAGRAM_LIMITS.dataFields} data fields of a shape were kept`)
  const kept = fields
    .slice(0, DIAGRAM_LIMITS.dataFields)
    .map(([key, value]) => [key, page.text(value, DIAGRAM_LIMITS.cellText, 'data fields') ?? ''])
  return kept.length ? Object.fromEntries(kept) : undefined
}

/** Only containers hold others here; elsewhere a shape and what lies in it become a group. */
function mendNesting(nodes: readonly MapNode[]): void {
  const byId = new Map(nodes.map((node) => [node.id, node]))
  for (const node of nodes) {
    if (node.parentId === undefined) continue
    const parent = byId.get(node.parentId)
    if (parent && isContainer(parent)) continue
    // Removing the parent does not move the shape, because its position is already absolute. A
    // parent that was not imported is dropped without forming a group.
    delete node.parentId
    if (!parent) continue
    const group = `g-${parent.id}`
    // An existing group is kept on either side, so a shape belongs to one group at most.
    node.groupId ??= group
    parent.groupId ??= group
  }
}

interface LineLabel {
  text: string
  position?: number
}

/**
 * Several labels on one line are joined with line breaks in file order, and the position of the
 * last one counts for all. Positions from -1 to 1 become 0 to 1, so x -0.5 gives 0.25.
 */
function readLineLabels(cells: readonly DrawioCell[]): Map<string, LineLabel> {
  const labels = new Map<string, LineLabel>()
  for (const cell of cells) {
    const text = cellLabelText(cell.value, cell.style.keys)
    if (!text || cell.parent === undefined) continue
    // Without relative="1" the x is not a place along the line, so no position is taken from it.
    const x = cell.geo?.attrs.get('relative') === '1' ? attr(cell.geo, 'x') : undefined
    const before = labels.get(cell.parent)
    labels.set(cell.parent, {
      text: before ? `${before.text}\n${text}` : text,
      position: x === undefined ? undefined : clamp01((x + 1) / 2),
    })
  }
  return labels
}

function readRouting({ base, keys }: DrawioCell['style']): Routing {
  // Curved is tested first, since a curved line may also name an edgeStyle and would otherwise be
  // read as orthogonal.
  if (keys.get('curved') === '1') return 'curved'
  const edgeStyle = keys.get('edgeStyle')
  const orthogonal = (edgeStyle !== undefined && edgeStyle !== 'none') || base.includes('orthogonal') || keys.get('orthogonal') === '1'
  return orthogonal ? 'orthogonal' : 'straight'
}

function readLine(page: Page, cell: DrawioCell, source: string, target: string, extra: LineLabel | undefined): MapEdge {
  const { keys } = cell.style
  const own = cellLabelText(cell.value, keys)
  const label = [own, extra?.text].filter(Boolean).join('\n')
  const x = attr(cell.geo, 'x')
  // The line's own label decides the position if it has one with an x other than 0: x 0.5 gives
  // 0.75. Otherwise the position of the attached labels is used, and the exact middle is left
  // undefined as the default.
  const position = own && x ? clamp01((x + 1) / 2) : extra?.position === 0.5 ? undefined : extra?.position
  const dash = readDash(keys)
  // "none" is not passed on as a colour; it sets the dash to "none" below, whatever dash pattern
  // the style names.
  const stroke = styleColour(keys.get('strokeColor'))
  // A fixed port needs both coordinates; with only one of them the end stays without a port.
  // Values outside 0 to 1 are pulled to the edge of the shape.
  const port = (end: 'exit' | 'entry') => {
    const [fx, fy] = [styleNumber(keys.get(`${end}X`)), styleNumber(keys.get(`${end}Y`))]
    return fx === undefined || fy === undefined ? undefined : portId(clamp01(fx), clamp01(fy))
  }
  const layerCell = page.layerOf(cell)
  return clean<MapEdge>({
    id: cell.id,
    source,
    target,
    label: label || undefined,
    sourceHandle: port('exit'),
    targetHandle: port('entry'),
    style: dash ? 'dashed' : 'solid',
    routing: readRouting(cell.style),
    waypoints: readWaypoints(page, cell),
    startArrow: arrowFromDrawio(keys.get('startArrow'), keys.get('startFill'), 'none'),
    endArrow: arrowFromDrawio(keys.get('endArrow'), keys.get('endFill'), 'arrow'),
    stroke: stroke === 'none' ? undefined : stroke,
    strokeWidth: styleNumber(keys.get('strokeWidth')),
    dash: stroke === 'none' ? 'none' : dash,
    labelPos: position,
    fontSize: styleNumber(keys.get('fontSize')) || undefined,
    textColor: styleColour(keys.get('fontColor')),
    locked: isLocked(cell) ? true : undefined,
    layerId: layerCell && page.layers.get(layerCell.id)?.id,
    description: page.text(cell.wrapper?.attrs.get('tooltip'), DIAGRAM_LIMITS.text, 'descriptions'),
  })
}

function readWaypoints(page: Page, cell: DrawioCell): MapPoint[] | undefined {
  const list = childrenNamed(cell.geo, 'Array').find((child) => child.attrs.get('as') === 'points')
  const points = childrenNamed(list, 'mxPoint')
  if (!points.length) return undefined
  if (points.length > DIAGRAM_LIMITS.waypoints) page.warn(`only the first ${DIAGRAM_LIMITS.waypoints} bends of a line were kept`)
  // Bends are relative to the line's parent just as shapes are, so a line inside a container at x
  // 100 with a bend at x 20 gets 120.
  const offset = page.parentOffset(cell)
  return points
    .slice(0, DIAGRAM_LIMITS.waypoints)
    .map((point) => ({ x: roundTo2(offset.x + (attr(point, 'x') ?? 0)), y: roundTo2(offset.y + (attr(point, 'y') ?? 0)) }))
}
