// A deck as it is stored: slides in order, each with the elements that stand on it. Lengths are those of a slide 1280 wide.
import type { SeriesChartType, SeriesData } from '../charts/series.ts'

export const SLIDE_W = 1280
export const SLIDE_H = 720

export type Fill =
  | { type: 'none' }
  /** In a design it may follow a swatch, at that many percent of its strength; `color` is the outcome. */
  | { type: 'solid'; color?: string; swatchId?: string; tint?: number }
  | { type: 'gradient'; color?: string; color2?: string; angle?: number }
export interface Border {
  color: string
  width: number
  style?: string
}
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

export interface TextRun {
  text: string
  bold?: boolean
  italic?: boolean
  underline?: boolean
  /** The theme's own without one. */
  color?: string
  fontSize?: number
}
export type TextAlign = 'left' | 'center' | 'right' | 'justify'
export type ListStyle = 'bullet' | 'number' | 'none'
export interface Paragraph {
  runs: TextRun[]
  align?: TextAlign
  bulletLevel?: number
  listStyle?: ListStyle
}

/** Words, and the look that they share. */
export interface Words {
  paragraphs: Paragraph[]
  fontFamily?: string
  /** Times the font size; 1.35 without it. Large words stand closer. */
  lineHeight?: number
  vAlign?: 'top' | 'middle' | 'bottom'
}

export interface Sides {
  top: number
  right: number
  bottom: number
  left: number
}

export const SHADOWS = {
  sm: '0 1px 3px rgba(0,0,0,0.18)',
  md: '0 6px 16px rgba(0,0,0,0.22)',
  lg: '0 14px 38px rgba(0,0,0,0.28)',
} as const
export type Shadow = keyof typeof SHADOWS

interface ElementBase extends Box {
  id: string
  /** Higher is in front; equal ones are drawn in the order of the list. */
  z: number
  /** Degrees clockwise. */
  rotation?: number
  opacity?: number
  cornerRadius?: number
  shadow?: Shadow
  groupId?: string
  /** How it comes in while presenting. */
  anim?: { type: string; order?: number }
}

export interface TextElement extends ElementBase, Words {
  type: 'text'
  /** What a theme restyles. */
  styleRole?: 'title' | 'body'
  fill?: Fill
  border?: Border
}
export interface Crop {
  l: number
  t: number
  r: number
  b: number
}
export interface ImageElement extends ElementBase {
  type: 'image'
  src: string
  alt?: string
  fit?: 'contain' | 'cover' | 'fill'
  lockAspect?: boolean
  naturalW?: number
  naturalH?: number
  crop?: Crop
  border?: Border
  /** Which logo of the brand kit it shows, as a hash of its address: a later one takes its place. */
  logo?: number
}
export const SHAPES = ['rect', 'roundRect', 'ellipse', 'triangle'] as const
export type ShapeName = (typeof SHAPES)[number]
/** A path in a box of that size; the shape stretches it to its own. */
export interface Outline {
  path: string
  w: number
  h: number
}
/** It may hold words, in its middle unless they say otherwise. */
export interface ShapeElement extends ElementBase, Partial<Words> {
  type: 'shape'
  shape: ShapeName
  /** A form of its own, such as an arrow, in place of that of its name. */
  outline?: Outline
  fill?: Fill
  border?: Border
  /** What its words keep clear of its outline. */
  insets?: Sides
}
export interface LineElement extends ElementBase {
  type: 'line'
  stroke?: string
  strokeWidth?: number
  arrowEnd?: boolean
  /** Where it ends; without them at the lower right corner of its box. */
  x2?: number
  y2?: number
}
export interface WidgetElement extends ElementBase {
  type: 'widget'
  widgetId: string
  embedDisplay?: 'data' | 'object'
}
/** How the words of a cell look, where it is another way than those of its table. */
export interface CellLook {
  bold?: boolean
  italic?: boolean
  underline?: boolean
  color?: string
  align?: TextAlign
}
export interface TableElement extends ElementBase {
  type: 'table'
  cells: string[][]
  headerRow?: boolean
  fontSize?: number
  accent?: string
  /** Cells shown as one, with the text of their first. */
  merges?: { r: number; c: number; rows: number; cols: number }[]
  /** Colours behind cells, under "row,column". */
  fills?: Record<string, string>
  /** Of single cells, under "row,column". */
  looks?: Record<string, CellLook>
  /** To each other; without them all columns are as wide. */
  columnWidths?: number[]
}
export interface ChartSheetLink {
  sheetDocId: string
  range: string
  headerRow: boolean
  headerCol: boolean
}
export interface SlideChart {
  type: SeriesChartType
  title?: string
  data: SeriesData
  stacked?: boolean
  /** Lines go from point to point, not in a curve: as the file had it that it came from. */
  straight?: boolean
}
export interface ChartElement extends ElementBase {
  type: 'chart'
  chart: SlideChart
  source?: ChartSheetLink
}
export type SlideElement = TextElement | ImageElement | ShapeElement | LineElement | WidgetElement | TableElement | ChartElement
export type ElementType = SlideElement['type']
export const ELEMENT_TYPES: readonly ElementType[] = ['text', 'image', 'shape', 'line', 'widget', 'table', 'chart']

export interface Slide {
  id: string
  layout?: string
  elements: SlideElement[]
  background?: Fill
  transition?: string
  notes?: string
  schemaVersion: 2
  /** Of the first format; shown only while the slide has no elements. */
  title?: string
  bullets?: string[]
}

export interface SlideTheme {
  id: string
  name: string
  background: string
  fontHeading: string
  fontBody: string
  accent: string
  textColor: string
  titleStyle: { fontSize: number; bold: boolean; color: string }
  bodyStyle: { fontSize: number; color: string }
}

export interface SlideDeck {
  slides: Slide[]
  theme: string | SlideTheme
  size?: { w: number; h: number }
  schemaVersion: 2
}
