// One thing of a workspace as a link shows it: complete in itself, without a way back to where it came from.
import type { ShownFigures } from '../charts/shownFigures.ts'
import type { PrivateKeptWidget } from './privateKinds.ts'

export const SNAPSHOT_VERSION = 1

export interface SnapshotColumn {
  id: string
  type: string
  label: string
  options?: { id: string; label: string; color?: string }[]
}
export interface TableSnapshot {
  title: string
  columns: SnapshotColumn[]
  rows: { id: string; cells: Record<string, unknown> }[]
}
export interface SnapshotWidget {
  id: string
  kind: string
  title: string
  content: string
  x: number
  y: number
  width: number
  height: number
  color: string | null
  parentSectionId: string | null
  layout: string | null
  tableSnapshot?: TableSnapshot
  /** What the content names, where that is a document. */
  documentSnapshot?: { docType: string; title: string; body: unknown }
  /** What the content names, where that is a picture: a data address. */
  picture?: string
  /** What a chart or a figure shows of its table, which stays at home. */
  figures?: ShownFigures
}
export interface SnapshotDesk {
  kind: 'task'
  title: string
  description: string
  dueDate: number | null
  estimateMinutes: number | null
  widgets: SnapshotWidget[]
}
interface Captured {
  _version: typeof SNAPSHOT_VERSION
  fromHandle: string
  capturedAt: number
}
export type ShareSnapshot = Captured &
  (
    | { kind: 'task'; task: SnapshotDesk }
    | { kind: 'folder'; folder: { title: string; description: string }; tasks: SnapshotDesk[] }
    | { kind: 'widget'; widget: SnapshotWidget }
    | { kind: 'document'; document: { title: string; docType: string; html: string; body: unknown } }
    | { kind: 'docfolder'; folder: { name: string }; items: DocFolderItem[] }
    | { kind: 'file'; file: { name: string; mimeType: string | null; ext: string; sizeBytes: number } }
  )
export type DocFolderItem =
  | { type: 'folder'; name: string; items: DocFolderItem[] }
  | { type: 'document'; name: string; docType: string; html: string; body: unknown }

/** What a link leaves out, gathered while it is made. */
export type KeptBack = PrivateKeptWidget[]
