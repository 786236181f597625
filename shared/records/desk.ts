// What stands around a desk: templates, its own history, its layout per device, and what was shared.
import type { CopiedWire, Widget } from './widget.ts'
import type { WidgetFile } from './widgetFile.ts'

export interface TemplateWidget
  extends Pick<Widget, 'kind' | 'title' | 'content' | 'x' | 'y' | 'width' | 'height' | 'color'>,
    Partial<Pick<Widget, 'id' | 'parentSectionId' | 'layout' | 'livingQuery' | 'livingPaused'>> {
  wires?: readonly CopiedWire[]
}
export interface Template {
  id: string
  name: string
  description: string
  sourceTaskId: string | null
  widgets: TemplateWidget[]
  createdAt: number
}

export interface SnapshotMeta {
  id: string
  taskId: string
  at: number
  label: string
  widgetCount: number
}
export interface Snapshot {
  meta: SnapshotMeta
  widgets: Widget[]
}

/** Widgets and files that did not stand on a desk, as they were before an earlier state of it was brought back with them. */
export interface BroughtBack {
  widgets: Widget[]
  /** Each with the widgets that were in the Trash because of it. */
  files: (WidgetFile & { goneWith: string[] })[]
  /** Office documents that the widgets show. */
  documents: string[]
}
export interface RestoredDesk {
  taskId: string
  widgets: Widget[]
  broughtBack: BroughtBack
}

export interface BranchedDesk {
  taskId: string
  /** The names of widgets that came empty, since the table or document that they showed is gone. */
  missing: string[]
}

export interface DeskLayoutObject {
  objectId: string
  x: number
  y: number
  width: number
  height: number
  zIndex: number
}
export interface DeskLayout {
  userId: string
  deskId: string
  deviceClass: string
  /** The free positions below override the widgets' own. */
  customLayout?: boolean
  objects: DeskLayoutObject[]
  scroll: { x: number; y: number }
  selectedObjectIds: string[]
  zoom: number
  /** The tiled layout of the same desk, in the desk's own form. */
  workcentre?: unknown
}

export type ShareScope = 'view' | 'copy'
export interface ShareLink {
  id: string
  token: string
  kind: string
  entityId: string
  label: string
  scope: ShareScope
  createdAt: number
  expiresAt: number | null
  viewCount: number
  revoked: boolean
  createdBy: string | null
}
export type ShareLinkDraft = Pick<ShareLink, 'token' | 'kind' | 'entityId' | 'label' | 'scope' | 'expiresAt' | 'createdBy'>
export interface SharedItem {
  id: string
  token: string
  kind: string
  snapshot: unknown
  fromHandle: string | null
  acceptedAt: number
  scope: ShareScope
}
export type SharedItemDraft = Omit<SharedItem, 'id' | 'acceptedAt'>
