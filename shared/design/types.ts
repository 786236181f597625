// A design as it is stored: pages of one size with elements on them, and what they share. Lengths are pixels, 96 to the inch.
import type { Fill, Sides, SlideElement, TextElement } from '../slides/types.ts'
import type { DesignText } from './text.ts'

/** One laid-out line of a story, in lengths of its frame. */
export interface FlowLine {
  x: number
  y: number
  w: number
  /** Height of the line. */
  lh: number
  size: number
  family?: string
  bold?: boolean
  italic?: boolean
  color?: string
  letterSpacing?: number
  align: 'left' | 'center' | 'right' | 'justify'
  lastOfPara?: boolean
  text: string
  /** Which paragraph of the story it shows, and what of its text. Notes have no paragraph: -1. */
  para: number
  start: number
  end: number
  /** `width` is a share of the line's. */
  rule?: { width: number; thickness: number; color: string }
  bullet?: string
  dropCap?: { text: string; size: number; width: number }
  footnote?: boolean
}

interface OnPage {
  /** Without one it lies on the base layer. */
  layerId?: string
  locked?: boolean
  /** Stories flow around its box, that far away. */
  wrap?: { mode: 'none' | 'square'; offset?: number }
}
/** A frame of a story holds no words of its own, but the lines that were laid into it. */
export interface StoryFrame {
  storyId?: string
  /** Frames of one story are read in this order. */
  storyOrder?: number
  flowLines?: FlowLine[]
  /** The story did not fit. */
  overset?: boolean
}
export type DesignElement = (Exclude<SlideElement, { type: 'text' }> & OnPage) | (TextElement & OnPage & StoryFrame)

export interface DesignPage {
  id: string
  background: Fill
  elements: DesignElement[]
  /** Null: none. Absent: the first master. */
  masterId?: string | null
}
export interface DesignMaster {
  id: string
  name: string
  background?: Fill
  /** Their words may hold "{#}" and "{pages}". */
  elements: DesignElement[]
  side?: 'left' | 'right'
}
export interface DesignLayer {
  id: string
  name: string
  visible: boolean
  locked: boolean
}
export interface DesignSwatch {
  id: string
  name: string
  color: string
  spot?: { inkName: string }
  locked?: boolean
}
export type { Sides }
/** Styles are records with an id; what else they hold belongs to whoever lays text out. */
export type StyleRecord = { id: string } & Record<string, unknown>
export interface StyleSheet {
  paragraph: StyleRecord[]
  character?: StyleRecord[]
  blockMap?: Record<string, unknown>
}

export interface DesignBody {
  schemaVersion: 1
  width: number
  height: number
  /** Both are those of the active page: the same list, never a copy. */
  background: Fill
  elements: DesignElement[]
  pages: DesignPage[]
  activePage: number
  category: string
  brandApplied: boolean
  bleed?: number
  masters?: DesignMaster[]
  guides?: { v: number[]; h: number[] }
  margins?: Sides
  columns?: { count: number; gutter: number }
  layers?: DesignLayer[]
  facing?: true
  stories?: Record<string, DesignText>
  pageNumberStart?: number
  layoutStyleId?: string
  swatches?: DesignSwatch[]
  paragraphStyles?: StyleSheet
  baselineGrid?: { spacing: number; offset?: number }
  sourceContent?: DesignText
  /** Only while a master is edited; stored bodies have none. */
  editingMasterId: string | null
}
