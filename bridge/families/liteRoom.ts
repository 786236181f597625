// Rooms that the lite application sends: a folder with its files and pages, as they lay there.
import type { Node } from '../../shared/records/node.ts'
import type { Widget } from '../../shared/records/widget.ts'
import { any, call, event, optional, type Page, string } from '../family.ts'

export interface LiteRoomPending {
  id: string
  at: number
}
export interface LeftOut {
  name: string
  why: string
}
export interface LiteCell {
  x: number
  y: number
  w: number
  h: number
  fixW?: true
  fixH?: true
}
export interface LiteRoomImported {
  ok: true
  title: string
  node: Node
  widgets: Widget[]
  workcentre: { cols: number; items: Record<string, LiteCell> } | null
  view: 'canvas' | 'workcentre' | 'list'
  files: number
  pages: number
  leftOut: LeftOut[]
  /** How many came in as work widgets or documents. */
  live: number
  summary: string
}
export type LiteRoomResult = LiteRoomImported | { ok: false; stop: string; message: string }

export const liteRoom = {
  pending: call<() => LiteRoomPending | null>(null),
  clear: call<(id?: string) => true>([optional(any)]),
  begin: call<(id: string) => LiteRoomResult>([string]),
  onIncoming: event<[pending: LiteRoomPending]>('liteRoom:incoming'),
}

declare module '../api.ts' {
  interface Api {
    readonly liteRoom: Page<typeof liteRoom>
  }
}
