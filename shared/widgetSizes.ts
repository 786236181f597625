// How large a widget of each kind starts, how small it may get, and which part of the view it prefers.
// Core and window place widgets by these tables, so that a widget looks the same whoever made it.

export interface WidgetSize {
  width: number
  height: number
}
export type PlacementZone = 'main' | 'second' | 'right' | 'left' | 'top' | 'corner' | 'around'

type Start = readonly [width: number, height: number, zone: PlacementZone | null]

const STARTS = {
  doc: [960, 660, 'main'],
  sheet: [960, 620, 'main'],
  slides: [960, 620, 'main'],
  draw: [960, 620, 'main'],
  map: [840, 600, 'main'],
  design: [740, 560, 'main'],
  webview: [1060, 600, 'main'],
  inbox: [420, 420, 'right'],
  calendar: [420, 380, 'right'],
  'chat-thread': [300, 620, 'right'],
  drive: [300, 340, 'left'],
  sticky: [200, 200, 'corner'],
  note: [420, 420, 'second'],
  'task-list': [420, 380, 'right'],
  table: [740, 440, 'main'],
  page: [520, 380, 'second'],
  mindmap: [740, 520, 'main'],
  chart: [620, 380, 'second'],
  timer: [200, 300, 'corner'],
  attention: [420, 480, 'right'],
  agent: [300, 480, 'right'],
  contacts: [300, 300, 'left'],
  metrics: [420, 240, 'top'],
  'stat-card': [300, 160, 'top'],
  streamdeck: [740, 260, 'top'],
  markdown: [520, 420, 'second'],
  'living-doc': [520, 420, 'second'],
  custom: [520, 420, 'second'],
  gallery: [520, 340, 'second'],
  scratchpad: [620, 420, 'second'],
  'image-gen': [420, 480, 'second'],
  'location-map': [420, 340, 'second'],
  'custom-block': [420, 340, 'second'],
  portal: [420, 300, 'second'],
  card: [300, 200, 'corner'],
  'voice-recorder': [300, 240, 'corner'],
  file: [300, 240, 'corner'],
  webhook: [300, 200, 'corner'],
  'inbound-hook': [300, 160, 'corner'],
  field: [300, 120, 'corner'],
  'task-link': [300, 120, 'corner'],
  calculator: [200, 300, 'corner'],
  color: [200, 240, 'corner'],
  shape: [200, 160, 'corner'],
  'local-app-launcher': [200, 120, 'corner'],
  section: [740, 340, 'around'],
  'mail-thread': [420, 460, 'right'],
  pdf: [620, 660, 'second'],
  gdoc: [620, 500, 'second'],
  gsheet: [620, 480, 'second'],
  gslide: [620, 420, 'second'],
  email: [620, 500, 'second'],
  image: [420, 300, 'second'],
  video: [520, 300, 'second'],
  diagram: [740, 520, 'main'],
  'meeting-record': [420, 440, null],
  minimap: [220, 160, null],
} as const satisfies Record<string, Start>

export type KnownWidgetKind = keyof typeof STARTS
export const WIDGET_KINDS = Object.keys(STARTS) as readonly KnownWidgetKind[]

export const WIDGET_START_SIZES: ReadonlyMap<string, WidgetSize> = new Map(
  Object.entries(STARTS).map(([kind, [width, height]]) => [kind, { width, height }]),
)
export const WIDGET_START_ZONES: ReadonlyMap<string, PlacementZone> = new Map(
  Object.entries(STARTS).flatMap(([kind, [, , zone]]) => (zone ? [[kind, zone] as const] : [])),
)
/** What a widget gets whose kind has no start size. */
export const FALLBACK_START_SIZE: WidgetSize = { width: 260, height: 200 }

export function startSizeFor(kind: string): WidgetSize | null {
  const size = WIDGET_START_SIZES.get(kind)
  return size ? { ...size } : null
}

export function zoneFor(kind: string): PlacementZone | null {
  return WIDGET_START_ZONES.get(kind) ?? null
}

export const BASE_MIN = { w: 180, h: 120 }
const EDITOR_MIN = { w: 320, h: 240 }
const THREAD_MIN = { w: 260, h: 200 }
export const MIN_BY_KIND: ReadonlyMap<string, { w: number; h: number }> = new Map([
  ...['doc', 'sheet', 'slides', 'map', 'design', 'draw', 'diagram', 'webview', 'gdoc', 'gsheet', 'gslide'].map(
    (kind) => [kind, EDITOR_MIN] as const,
  ),
  ['pdf', { w: 280, h: 240 }],
  ['table', { w: 280, h: 160 }],
  ['chart', { w: 240, h: 160 }],
  ['chat-thread', THREAD_MIN],
  ['mail-thread', THREAD_MIN],
])
export const SELF_SIZED: ReadonlySet<string> = new Set(['section', 'minimap'])
/** The largest size to which a frame's grow steps take a widget. */
export const MAX_WIDGET_SIZE: WidgetSize = { width: 4800, height: 3200 }

export function minSizeFor(kind: string): { w: number; h: number } {
  return { ...(MIN_BY_KIND.get(kind) ?? BASE_MIN) }
}

/** Raises a width or height below the kind's minimum; a side that is missing or no number stays as it is. */
export function clampToKindMin<T extends { width?: unknown; height?: unknown }>(kind: string, size: T): T {
  if (SELF_SIZED.has(kind)) return size
  const least = minSizeFor(kind)
  const clamped = { ...size }
  if (Number.isFinite(size.width) && Number(size.width) < least.w) clamped.width = least.w as T['width']
  if (Number.isFinite(size.height) && Number(size.height) < least.h) clamped.height = least.h as T['height']
  return clamped
}

const COLUMN_WIDTH = 160
const ROW_HEAD = 32 + 64
const BORDER = 4
const WIDEST_TABLE = 1280

/** The width at which a table widget shows all its columns, within limits. */
export function measureTableWidgetWidth(columns: number | readonly { widthHint?: number }[]): number {
  const inner =
    typeof columns === 'number' ? columns * COLUMN_WIDTH : columns.reduce((sum, column) => sum + (column.widthHint ?? COLUMN_WIDTH), 0)
  const rounded = Math.ceil((ROW_HEAD + inner + BORDER) / 20) * 20
  return Math.min(WIDEST_TABLE, Math.max(minSizeFor('table').w, rounded))
}

export function tableWidgetStartWidth(columns: number | readonly { widthHint?: number }[]): number {
  return Math.max(STARTS.table[0], measureTableWidgetWidth(columns))
}
