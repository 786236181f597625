// Writes diagrams as plain draw.io files.
import { fmt } from '../boxes.ts'
import { isContainer } from '../layers.ts'
import { nodeSize } from '../registry.ts'
import { wordsOf } from '../styles.ts'
import { BASE_LAYER_ID, type MapEdge, type MapNode, type MapPage } from '../types.ts'
import { drawioLabelHtml } from './labels.ts'
import { drawioEdgeStyle, drawioVertexStyle } from './writeStyle.ts'

/** Two decimals at most. */
export const drawioNumber = fmt

/**
 * Ids of the two cells that open each page: the root and the single layer below it. Both are put
 * into the set of taken names before any shape is named, so a shape whose own id is "__obx_root"
 * is written as "__obx_root-2".
 */
const ROOT = '__obx_root'
const LAYER = '__obx_layer'

type Attributes = readonly (readonly [name: string, value: string | undefined])[]

const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  '\n': '&#xa;',
  '\r': '&#xd;',
  '\t': '&#x9;',
}
/** Characters that no XML file may hold, in any form. */
const FORBIDDEN = /[^\P{Cc}\t\n\r]|[\ufffe\uffff]/gu

/**
 * The order counts. Lone surrogates become U+FFFD, then characters that must not appear are
 * dropped, and the escapes come last in a single pass, so the "&" of a new "&lt;" is not escaped
 * again. Line breaks and tabs are written as character references because an XML reader turns raw
 * ones inside an attribute into spaces.
 */
export const escapeXmlAttr = (text: string): string =>
  text
    .replace(/\p{Cs}/gu, '\uFFFD')
    .replace(FORBIDDEN, '')
    .replace(/[&<>"\n\r\t]/g, (char) => ESCAPES[char] ?? char)

class Writer {
  private readonly lines: string[] = []
  private depth = 0

  /**
   * An undefined value leaves its attribute out, while an empty string is still written as key="".
   * Children are written by the callback, between the two tags and one level deeper; without a
   * callback the element closes itself.
   */
  element(name: string, attributes: Attributes, content?: () => void): void {
    const written = attributes.map(([key, value]) => (value === undefined ? '' : ` ${key}="${escapeXmlAttr(value)}"`)).join('')
    this.line(`<${name}${written}${content ? '>' : ' />'}`)
    if (!content) return
    this.depth++
    content()
    this.depth--
    this.line(`</${name}>`)
  }

  private line(text: string): void {
    this.lines.push('  '.repeat(this.depth) + text)
  }

  text(): string {
    return `${this.lines.join('\n')}\n`
  }
}

const MODEL: Attributes = Object.entries({
  dx: '0',
  dy: '0',
  grid: '1',
  gridSize: '10',
  guides: '1',
  tooltips: '1',
  connect: '1',
  arrows: '1',
  fold: '1',
  page: '1',
  pageScale: '1',
  pageWidth: '850',
  pageHeight: '1100',
  math: '0',
  shadow: '0',
})

export type DrawioExportPage = Pick<MapPage, 'nodes' | 'edges' | 'layers'> & { name?: string }

export function writeDrawioFile(pages: readonly DrawioExportPage[]): string {
  const out = new Writer()
  // With "compressed" set to false, the graph model stands as readable XML inside each diagram
  // element and not as a packed payload.
  const file: Attributes = [
    ['host', 'OmbrixDiagrams'],
    ['type', 'device'],
    ['compressed', 'false'],
  ]
  out.element('mxfile', file, () => {
    pages.forEach((page, i) => {
      // Page ids and fallback names count from 1. An empty name falls back as well as a missing
      // one, so the third page without a name is "Page-3".
      const heading: Attributes = [
        ['id', `page-${i + 1}`],
        ['name', page.name || `Page-${i + 1}`],
      ]
      out.element('diagram', heading, () => out.element('mxGraphModel', MODEL, () => out.element('root', [], () => writeCells(out, page))))
    })
  })
  return out.text()
}

/**
 * Tries the wanted name, then "-2", "-3" and so on, and records the result. With "a" and "a-2"
 * already taken, "a" becomes "a-3". Callers must pass the same set for all names that have to
 * differ.
 */
function uniqueName(wanted: string, taken: Set<string>): string {
  let name = wanted
  for (let n = 2; taken.has(name); n++) name = `${wanted}-${n}`
  taken.add(name)
  return name
}

function writeCells(out: Writer, page: DrawioExportPage): void {
  out.element('mxCell', [['id', ROOT]])
  out.element('mxCell', [
    ['id', LAYER],
    ['parent', ROOT],
  ])
  // Shapes and lines share one set because the cells of a page share one space of ids. Shapes are
  // named first, so a line with the same id as a shape is the one that gets the suffix.
  const taken = new Set([ROOT, LAYER])
  const ids = new Map(page.nodes.map((node) => [node.id, uniqueName(node.id, taken)]))
  const lineIds = page.edges.map((edge) => uniqueName(edge.id, taken))
  const byId = new Map(page.nodes.map((node) => [node.id, node]))
  // The file gets one layer only, so the visibility of the page's layers is carried by the shapes
  // themselves.
  const hiddenLayers = new Set(page.layers?.filter((layer) => !layer.visible).map((layer) => layer.id))

  // A parent that is missing, is the node itself or is no container counts as none; such a shape
  // is placed straight on the layer.
  const containerOf = (node: MapNode) => {
    const parent = node.parentId === undefined ? undefined : byId.get(node.parentId)
    return parent && parent !== node && isContainer(parent) ? parent : undefined
  }
  /** Steps up to a shape without a container; 0 also for shapes whose containers run in a circle. */
  const depthOf = (node: MapNode) => {
    const met = new Set([node])
    // For A in B in C the set ends as A, B, C, which gives A depth 2. If B lies in A again, A is
    // met a second time and the walk stops instead of running forever.
    for (let at = containerOf(node); at; at = containerOf(at)) {
      if (met.has(at)) return 0
      met.add(at)
    }
    return met.size - 1
  }
  // Containers must be written before what they hold. The sort is stable, so shapes of equal depth
  // keep their order on the page.
  const nested = page.nodes.map((node) => ({ node, depth: depthOf(node) })).sort((a, b) => a.depth - b.depth)
  for (const { node, depth } of nested) {
    // Depth 0 also drops the container of a shape caught in a circle, which keeps circular parents
    // out of the file.
    const container = depth > 0 ? containerOf(node) : undefined
    const hidden = node.hidden || hiddenLayers.has(node.layerId ?? BASE_LAYER_ID)
    writeShape(out, node, ids.get(node.id) ?? node.id, container, ids.get(container?.id ?? '') ?? LAYER, hidden)
  }
  page.edges.forEach((edge, i) => {
    const [source, target] = [ids.get(edge.source), ids.get(edge.target)]
    // A line is written only if both ends are shapes of this page. It refers to them by their
    // written ids, which may differ from the ids in the page.
    if (source !== undefined && target !== undefined) writeLine(out, edge, lineIds[i] ?? edge.id, source, target)
  })
}

function writeShape(out: Writer, node: MapNode, id: string, container: MapNode | undefined, parent: string, hidden: boolean): void {
  const { w, h } = nodeSize(node)
  // Page positions are absolute, but draw.io counts from the container's corner: a shape at x 130
  // in a container at x 100 is written with x 30. The container passed here must therefore be the
  // one that "parent" names.
  const geometry: Attributes = [
    ['x', drawioNumber(node.x - (container?.x ?? 0))],
    ['y', drawioNumber(node.y - (container?.y ?? 0))],
    ['width', drawioNumber(w)],
    ['height', drawioNumber(h)],
    ['as', 'geometry'],
  ]
  const cell: Attributes = [
    ['style', drawioVertexStyle(node)],
    ['vertex', '1'],
    ['parent', parent],
    ['visible', hidden ? '0' : undefined],
  ]
  const writeCell = (attributes: Attributes) => out.element('mxCell', attributes, () => out.element('mxGeometry', geometry))
  const label = drawioLabelHtml(node.cells ? wordsOf(node) : node.label)
  const extra: Attributes = [['link', node.link || undefined], ['tooltip', node.description || undefined], ...dataAttributes(node.data)]
  // An mxCell has no place for a link, a tooltip or data, so a UserObject is put around it. The
  // wrapper then carries the id and label, and the inner cell has neither. An empty link or
  // description does not cause a wrapper, but a data field with an empty value does.
  if (extra.some(([, value]) => value !== undefined))
    out.element('UserObject', [['label', label], ...extra, ['id', id]], () => writeCell(cell))
  else writeCell([['id', id], ['value', label], ...cell])
}

const RESERVED = ['id', 'label', 'link', 'tooltip', 'placeholders']

/** Keys as attribute names: letters and digits of any script stay, and no two keys become one name. */
function dataAttributes(data: MapNode['data'] = {}): Attributes {
  const taken = new Set(RESERVED)
  return Object.entries(data).flatMap(([key, value]) => {
    // Other characters become "_", and a name that starts with neither a letter nor "_" gets one
    // in front: "Cost (EUR)" turns into "Cost__EUR_" and "1st" into "_1st". Fields whose name ends
    // up reserved are left out, since they would clash with the wrapper's own attributes.
    const plain = key.replace(/[^\p{L}\p{Nd}_.-]/gu, '_')
    const name = /^[\p{L}_]/u.test(plain) ? plain : `_${plain}`
    return RESERVED.includes(name) ? [] : [[uniqueName(name, taken), value] as const]
  })
}

/**
 * Lines hang directly on the layer even when their ends lie in containers, so bends are written in
 * page coordinates without any offset.
 */
function writeLine(out: Writer, edge: MapEdge, id: string, source: string, target: string): void {
  const { labelPos, waypoints } = edge
  const cell: Attributes = [
    ['id', id],
    ['value', drawioLabelHtml(edge.label ?? '')],
    ['style', drawioEdgeStyle(edge)],
    ['edge', '1'],
    ['parent', LAYER],
    ['source', source],
    ['target', target],
  ]
  // Label positions run from 0 to 1 here and from -1 to 1 in draw.io, so 0.25 becomes -0.5. The
  // middle is draw.io's default and is left out.
  const geometry: Attributes = [
    ['x', labelPos === undefined || labelPos === 0.5 ? undefined : drawioNumber(labelPos * 2 - 1)],
    ['relative', '1'],
    ['as', 'geometry'],
  ]
  const points = waypoints?.length
    ? () =>
        out.element('Array', [['as', 'points']], () => {
          for (const { x, y } of waypoints) {
            out.element('mxPoint', [
              ['x', drawioNumber(x)],
              ['y', drawioNumber(y)],
            ])
          }
        })
    : undefined
  out.element('mxCell', cell, () => out.element('mxGeometry', geometry, points))
}
