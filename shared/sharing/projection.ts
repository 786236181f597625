// A desk as its public page shows it.
import type { ShownFigure } from '../charts/shownFigures.ts'

export const PROJECTION_SCHEMA = 'ombrix.live-desk'
export const PROJECTION_VERSION = 1

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}
export interface ProjectedTable {
  columns: { id: string; name: string; kind: string }[]
  rows: { id: string; cells: (string | number | boolean | null)[] }[]
  truncated: boolean
}
export interface ProjectedDiagram {
  nodes: { id: string; label: string; x: number; y: number }[]
  edges: { id: string; from: string; to: string; label: string | null }[]
}
export interface ProjectedArt {
  docType: 'design' | 'draw'
  body: unknown
}
export type WidgetRender =
  | { type: 'text'; body: string; format: 'plain' | 'markdown' }
  | { type: 'doc'; html: string; pageCount: number }
  | ({ type: 'table' } & ProjectedTable)
  | { type: 'slides'; slides: { id: string; html: string }[] }
  | { type: 'image'; assetId: string | null; alt: string }
  | { type: 'media'; assetId: string | null; media: 'audio' | 'video'; duration: null }
  | { type: 'pdf'; assetId: string | null; pageCount: null }
  | { type: 'link'; url: string; displayUrl: string; previewAssetId: null; framable: false }
  | { type: 'section'; layout: string | null }
  | { type: 'timer'; valueMs: number; running: boolean; mode: 'stopwatch' | 'countdown' }
  | { type: 'chart'; chart: string; series: { name: string; values: number[] }[]; categories: string[] }
  | { type: 'figures'; figures: ShownFigure[] }
  /** A design or a drawing, drawn by the page. */
  | ({ type: 'art' } & ProjectedArt)
  | ({ type: 'diagram' } & ProjectedDiagram)
  | { type: 'color'; value: string }
  | { type: 'field'; label: string; value: string; field: string }
  | { type: 'task-link'; title: string; status: string | null; publicToken: null }
  | { type: 'file'; name: string; mime: string | null; assetId: string | null }
  | { type: 'capture'; assetId: string; kind: string }
  | { type: 'placeholder'; reason: string }

export interface ProjectedWidget {
  id: string
  kind: string
  title: string
  rect: Rect
  zIndex: number
  color: string | null
  parentSectionId: string | null
  captureAssetId?: string
  render: WidgetRender
}
export interface LiveDeskProjection {
  schema: typeof PROJECTION_SCHEMA
  version: typeof PROJECTION_VERSION
  deskId: string
  title: string
  publishedAt: number
  revision: number
  bounds: Rect
  widgets: ProjectedWidget[]
  links: { id: string; fromWidgetId: string; toWidgetId: string; label: string | null }[]
  assets: []
}
