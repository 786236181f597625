// The records of a diagram document as both processes know them. A body is
// never changed in place: whoever edits it makes new records and keeps the
// identity of those that stay the same.

export const ROUTINGS = ['orthogonal', 'curved', 'straight'] as const
export type Routing = (typeof ROUTINGS)[number]

export const DASHES = ['solid', 'dashed', 'dotted', 'dashdot', 'none'] as const
export type Dash = (typeof DASHES)[number]

export const ARROWS = [
  'none',
  'arrow',
  'open',
  'triangle',
  'diamond',
  'diamondOpen',
  'circle',
  'circleOpen',
  'bar',
  'crowOne',
  'crowMany',
  'crowOneOrMany',
  'crowZeroOrOne',
  'crowZeroOrMany',
] as const
export type ArrowKind = (typeof ARROWS)[number]

export const RULE_OPS = ['eq', 'neq', 'contains', 'gt', 'lt', 'gte', 'lte', 'empty', 'notEmpty'] as const
export type RuleOp = (typeof RULE_OPS)[number]

export type TextAlign = 'left' | 'center' | 'right'
export type VerticalAlign = 'top' | 'middle' | 'bottom'

/** Layer of every node and line that names none. */
export const BASE_LAYER_ID = 'layer-base'

/** Shape of a node whose own shape is unknown. */
export const DEFAULT_SHAPE = 'process'
export const DEFAULT_NODE_COLOR = '#2563eb'

/** How much of each list the reader keeps: editors stop here with a sentence, importers cut and warn. */
export const DIAGRAM_LIMITS = {
  pages: 100,
  layers: 50,
  dataFields: 100,
  rules: 50,
  shownFields: 20,
  rows: 100,
  columns: 50,
  waypoints: 200,
  cellText: 2_000,
  dataKey: 120,
  name: 120,
  id: 200,
  text: 20_000,
  link: 4_000,
  image: 3_000_000,
} as const

export interface MapPoint {
  x: number
  y: number
}

export interface MapRect extends MapPoint {
  width: number
  height: number
}

export interface MapViewport extends MapPoint {
  zoom: number
}

export interface MapLayer {
  id: string
  name: string
  visible: boolean
  locked: boolean
}

export interface MapNodeStyle {
  fill?: string
  fillOpacity?: number
  stroke?: string
  strokeWidth?: number
  strokeDash?: Dash
  radius?: number
  opacity?: number
  shadow?: boolean
  fontFamily?: string
  fontSize?: number
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strike?: boolean
  textColor?: string
  textAlign?: TextAlign
  vAlign?: VerticalAlign
}

export type MapNodeData = Record<string, string>

/** Rows of cell texts of a table shape. */
export type MapCells = string[][]

export type MapBindingSource =
  | { kind: 'table'; tableId: string; rowId?: string }
  | { kind: 'widget'; widgetId: string }
  | { kind: 'app'; appId: string }
  | { kind: 'tool'; toolId: string }

export interface MapBindingRule {
  id: string
  columnId: string
  op: RuleOp
  value?: string
  fill?: string
  stroke?: string
  textColor?: string
  icon?: string
}

export interface MapBinding {
  source: MapBindingSource
  labelTemplate?: string
  rules?: MapBindingRule[]
  fields?: string[]
}

export interface MapNode {
  id: string
  /** Top left corner of the box. */
  x: number
  y: number
  label: string
  /** A shape id; `getShape` of `registry.ts` knows them all. */
  shape: string
  color: string
  /** Absent: the shape's own size. `nodeSize` of `boxes.ts` resolves both. */
  width?: number
  height?: number
  widgetId?: string
  embedDisplay?: 'object'
  /** Degrees clockwise, above 0 and below 360. */
  rotation?: number
  flipX?: true
  flipY?: true
  /** The containing node. Chains may run in circles. */
  parentId?: string
  groupId?: string
  locked?: true
  hidden?: true
  layerId?: string
  /** What the shape shows of its row below its text; looked up each time, never stored. */
  shownFields?: readonly { name: string; value: string }[]
  style?: MapNodeStyle
  /** A glyph name of the icon font. */
  icon?: string
  /** A picture as a data URL. */
  image?: string
  link?: string
  description?: string
  data?: MapNodeData
  binding?: MapBinding
  cells?: MapCells
}

export interface MapEdge {
  id: string
  source: string
  target: string
  label?: string
  /** `top`, `right`, `bottom`, `left` or `p:<fx>:<fy>`. */
  sourceHandle?: string
  targetHandle?: string
  style: 'solid' | 'dashed'
  animated?: true
  /** Absent: the diagram's `defaultRouting`. */
  routing?: Routing
  waypoints?: MapPoint[]
  startArrow?: ArrowKind
  endArrow?: ArrowKind
  cornerRadius?: number
  stroke?: string
  strokeWidth?: number
  dash?: Dash
  /** Where along the route the label sits, 0 to 1. */
  labelPos?: number
  fontSize?: number
  textColor?: string
  locked?: true
  layerId?: string
  description?: string
}

/** Shapes and lines of one page. */
export interface MapGraph {
  nodes: MapNode[]
  edges: MapEdge[]
}

/** The second and every later page; the first one lies in the body itself. */
export interface MapPage extends MapGraph {
  id: string
  name: string
  layers?: MapLayer[]
  viewport?: MapViewport
}

export interface MapSettings {
  grid?: boolean
  gridSize?: number
  snap?: boolean
  guides?: boolean
  lineJumps?: boolean
  background?: string
  /** A theme id of `themes.ts`. */
  theme?: string
  defaultRouting?: Routing
  defaultEndArrow?: ArrowKind
  minimap?: boolean
}

export interface MapBody extends MapGraph {
  version: 1
  viewport: MapViewport
  layers?: MapLayer[]
  pageName?: string
  pages?: MapPage[]
  settings?: MapSettings
}
