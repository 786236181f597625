// The style texts of a draw.io file: how draw.io shows our shapes and lines, and
// the private keys by which our own import knows them again.
import { parsePort } from '../boxes.ts'
import { isContainer } from '../layers.ts'
import { getShape } from '../registry.ts'
import { type ArrowKind, DEFAULT_NODE_COLOR, type MapEdge, type MapNode } from '../types.ts'

/** What would end a value or a key inside a style text. */
export const cleanStyleValue = (text: string): string => text.replace(/[;=]/g, '')

/** The shapes that the rules by name below would miss. */
export const DRAWIO_SHAPE_STYLES: ReadonlyMap<string, string> = new Map([
  ['terminator', 'rounded=1;arcSize=50;'],
  ['data', 'shape=parallelogram;perimeter=parallelogramPerimeter;fixedSize=1;'],
  ['basic-parallelogram', 'shape=parallelogram;perimeter=parallelogramPerimeter;fixedSize=1;'],
  ['trapezoid', 'shape=trapezoid;perimeter=trapezoidPerimeter;fixedSize=1;'],
  ['fc-predefined-process', 'shape=process;'],
  ['fc-manual-input', 'shape=manualInput;'],
  ['fc-internal-storage', 'shape=internalStorage;'],
  ['fc-delay', 'shape=delay;'],
  ['fc-display', 'shape=display;'],
  ['fc-card', 'shape=card;'],
  ['fc-paper-tape', 'shape=tape;'],
  ['fc-stored-data', 'shape=dataStorage;'],
  ['fc-loop-limit', 'shape=loopLimit;'],
  ['fc-off-page-connector', 'shape=offPageConnector;'],
  ['fc-or', 'shape=orEllipse;'],
  ['fc-summing-junction', 'shape=sumEllipse;'],
  ['chevron', 'shape=step;perimeter=stepPerimeter;fixedSize=1;'],
  ['arrow', 'shape=singleArrow;'],
  ['arrow-left-right', 'shape=doubleArrow;'],
  ['callout', 'shape=callout;'],
  ['cross', 'shape=cross;'],
  ['basic-cube', 'shape=cube;'],
  ['basic-line-h', 'line;'],
  ['uml-component', 'shape=component;'],
])

const BY_NAME: readonly (readonly [names: readonly string[], style: string])[] = [
  [['gateway', 'decision', 'diamond'], 'rhombus;'],
  [['-event', 'circle', 'ellipse', 'oval'], 'ellipse;'],
  [['task', 'rounded', 'capsule', 'mind-'], 'rounded=1;'],
  [['document'], 'shape=document;boundedLbl=1;'],
  [['actor', 'person', 'user'], 'shape=umlActor;verticalLabelPosition=bottom;verticalAlign=top;'],
  [['cloud'], 'ellipse;shape=cloud;'],
  [['database', 'cylinder', 'storage'], 'shape=cylinder3;boundedLbl=1;backgroundOutline=1;size=12;'],
  [['note', 'sticky'], 'shape=note;size=14;'],
  [['hexagon'], 'shape=hexagon;perimeter=hexagonPerimeter2;fixedSize=1;'],
  [['triangle'], 'triangle;direction=north;'],
]

export function drawioShapeStyle(node: Pick<MapNode, 'shape' | 'style'>): string {
  const { shape } = node
  if (shape === 'process') {
    const radius = node.style?.radius ?? 0
    return radius > 0 ? `rounded=1;absoluteArcSize=1;arcSize=${Math.round(radius * 2)};` : 'rounded=0;'
  }
  const own = DRAWIO_SHAPE_STYLES.get(shape)
  if (own) return own
  if (isContainer(node)) return 'swimlane;startSize=28;'
  const named = BY_NAME.find(([names]) => names.some((name) => shape.includes(name)))
  if (named) return named[1]
  const { special } = getShape(shape)
  if (special === 'text') return 'text;strokeColor=none;fillColor=none;'
  return special === 'image' ? 'shape=image;imageAspect=0;' : 'rounded=0;'
}

type Pieces = (readonly [key: string, value: string | number | undefined | false])[]

/** Absent values leave no piece. */
const write = (pieces: Pieces) =>
  pieces.map(([key, value]) => (value === undefined || value === false ? '' : `${key}=${cleanStyleValue(String(value))};`)).join('')

const percent = (share: number | undefined) => share !== undefined && share < 1 && Math.round(share * 100)
const dashes = (dash: string | undefined): Pieces => [
  ['dashed', (dash === 'dashed' || dash === 'dashdot' || dash === 'dotted') && 1],
  ['dashPattern', dash === 'dotted' && '1 4'],
]

export function drawioVertexStyle(node: MapNode): string {
  const { style = {} } = node
  const isNote = node.shape === 'note'
  const fontStyle = Number(!!style.bold) + 2 * Number(!!style.italic) + 4 * Number(!!style.underline) + 8 * Number(!!style.strike)
  const colours: Pieces = isNote
    ? [['ombriColor', node.color || undefined]]
    : [
        ['fillColor', style.fill ?? getShape(node.shape).defaultStyle?.fill],
        ['strokeColor', style.strokeDash === 'none' ? 'none' : (style.stroke ?? (node.color || DEFAULT_NODE_COLOR))],
      ]
  const rest: Pieces = [
    ...colours,
    ...dashes(style.strokeDash),
    ['strokeWidth', style.strokeWidth],
    ['fontColor', style.textColor || undefined],
    ['fontSize', style.fontSize || undefined],
    ['fontFamily', style.fontFamily || undefined],
    ['fontStyle', fontStyle || undefined],
    ['opacity', percent(style.opacity)],
    ['fillOpacity', percent(style.fillOpacity)],
    ['shadow', style.shadow && 1],
    ['align', style.textAlign],
    ['verticalAlign', style.vAlign],
    ['rotation', node.rotation || undefined],
    ['flipH', node.flipX && 1],
    ['flipV', node.flipY && 1],
    ['locked', node.locked && 1],
    ['image', node.image && !node.image.startsWith('data:') ? node.image : undefined],
    ['ombriShape', node.shape],
  ]
  return `${drawioShapeStyle(node)}whiteSpace=wrap;html=1;${write(rest)}`
}

const HEADS: Record<ArrowKind, readonly [name: string, fill: 0 | 1]> = {
  none: ['none', 1],
  arrow: ['classic', 1],
  open: ['open', 1],
  triangle: ['block', 0],
  diamond: ['diamond', 1],
  diamondOpen: ['diamond', 0],
  circle: ['oval', 1],
  circleOpen: ['oval', 0],
  bar: ['dash', 1],
  crowOne: ['ERmandOne', 0],
  crowMany: ['ERmany', 0],
  crowOneOrMany: ['ERoneToMany', 0],
  crowZeroOrOne: ['ERzeroToOne', 0],
  crowZeroOrMany: ['ERzeroToMany', 0],
}

const ROUTING_STYLES = {
  orthogonal: 'edgeStyle=orthogonalEdgeStyle;rounded=0;orthogonalLoop=1;jettySize=auto;',
  curved: 'curved=1;',
  straight: '',
}

export function drawioEdgeStyle(edge: MapEdge): string {
  const [endArrow, endFill] = HEADS[edge.endArrow ?? 'arrow']
  const [startArrow, startFill] = HEADS[edge.startArrow ?? 'none']
  const dash = edge.dash ?? (edge.style === 'dashed' ? 'dashed' : 'solid')
  const port = (handle: string | undefined, end: 'exit' | 'entry'): Pieces => {
    const found = parsePort(handle)
    if (!found) return []
    return [
      [`${end}X`, found[0]],
      [`${end}Y`, found[1]],
      [`${end}Dx`, 0],
      [`${end}Dy`, 0],
    ]
  }
  return `${ROUTING_STYLES[edge.routing ?? 'orthogonal']}html=1;${write([
    ['endArrow', endArrow],
    ['endFill', endFill],
    ['startArrow', startArrow],
    ['startFill', startFill],
    ...dashes(dash),
    ['strokeColor', dash === 'none' ? 'none' : edge.stroke || undefined],
    ['strokeWidth', edge.strokeWidth],
    ['fontSize', edge.fontSize || undefined],
    ['fontColor', edge.textColor || undefined],
    ['locked', edge.locked && 1],
    ...port(edge.sourceHandle, 'exit'),
    ...port(edge.targetHandle, 'entry'),
  ])}`
}
