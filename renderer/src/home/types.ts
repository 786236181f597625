// What the parts of a home dashboard agree on: its sizes, its slots, and what a card is given.
import type { Tone } from '../lib/kit/tones.ts'
import type { ViewKind } from '../lib/view/views.ts'

/** Cells of the grid, width by height. */
export const HOME_SIZES = {
  icon: { w: 1, h: 1, label: 'Icon' },
  sm: { w: 2, h: 2, label: 'Small' },
  md: { w: 4, h: 2, label: 'Wide' },
  lg: { w: 4, h: 4, label: 'Large' },
  stack: { w: 2, h: 4, label: 'Tall' },
} as const
export type HomeSize = keyof typeof HOME_SIZES

export type SlotConfig = Readonly<Record<string, unknown>>

/** One placed card. Its place follows from its position in the list. */
export interface HomeWidgetSlot {
  key: string
  widget: string
  size: HomeSize
  config?: SlotConfig
}

export type HomeCategory = 'Navigation' | 'Live' | 'Smart' | 'Actions' | 'Communication'
export type SetUpTarget = 'desk' | 'room' | 'conversation' | 'object' | 'document' | 'file' | 'page'
export type HomeSurface = 'people' | 'brain'

export interface HomeWidgetDef {
  id: string
  name: string
  blurb: string
  icon: string
  tint: Tone
  category: HomeCategory
  /** In the order in which the size controls step through them. */
  sizes: readonly [HomeSize, ...HomeSize[]]
  defaultSize: HomeSize
  /** May stand on one dashboard more than once. */
  multi?: true
  /** What the card must be pointed at before it is of use. */
  config?: SetUpTarget
  /** Only these dashboards offer it. */
  surfaces?: readonly HomeSurface[]
  /** Stays where it stands and is offered no more. */
  retired?: true
  defaultCol: 'main' | 'rail'
  /** The screen it leads to: while there is none, nobody is offered the card. */
  screen?: ViewKind
}

/** What every card is given. */
export interface TileProps {
  size: HomeSize
  config: SlotConfig
  /** Replaces the config, as long as the card still stands on the dashboard. */
  setConfig: (config: SlotConfig) => void
  /** Puts one more card of a kind on the dashboard. */
  addCard: (widget: string) => void
}

/** In pixels of the window. */
export interface HomeGridGeometry {
  originX: number
  originY: number
  cellW: number
  cellH: number
  gap: number
  cols: number
}
