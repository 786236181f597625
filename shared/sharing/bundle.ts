// A desk as one document that another workspace can take in: its rows, and as many bytes of its files as a link can carry.
import type { SitePicture } from '../webAddress/presentation.ts'
import { LINK_SHARE_LIMIT_WORDS } from './linkSize.ts'

export { DOCUMENT_KINDS, FILE_KINDS, fileIdFromContent } from '../widgetContent/names.ts'

export const DESK_BUNDLE_FORMAT = 'ombrix.desk'
export const DESK_BUNDLE_VERSION = 1

export const BUNDLE_TABLES = ['nodes', 'widgets', 'widget_links', 'zv_tables', 'zv_rows', 'desk_layouts', 'documents', 'zv_files'] as const
export type BundleTable = (typeof BUNDLE_TABLES)[number]
/** A stored row, every column under its name in the database. */
export type BundleRow = Record<string, unknown>
export type BundleTables = Record<BundleTable, BundleRow[]>

export interface CarriedFile {
  id: string
  /** With its dot. */
  ext: string
  mimeType: string
  sizeBytes: number
  /** Base64. */
  data: string
}

export const OMITTED_FOR_SIZE = `a link can carry at most ${LINK_SHARE_LIMIT_WORDS}`
export const OMITTED_AT_LIMIT = 'the bundle is already at its size limit'
export const OMITTED_NOT_HERE = 'the bytes are not on this device'
export interface OmittedFile {
  id: string
  name: string
  sizeBytes: number
  why: string
}

export interface BundledPicture extends SitePicture {
  ext: '.jpg'
  mimeType: 'image/jpeg'
  sizeBytes: number
  data: string
}
export type SiteCard = { url: string; show: 'link' | 'embed' | 'live' } | { url: string; show: 'picture'; picture: BundledPicture }
export interface BundlePresentation {
  view?: 'canvas' | 'workcentre' | 'columns'
  lockView?: true
  columns?: Record<string, unknown>
  layoutUserId?: string
  sites?: Record<string, SiteCard>
}

export interface DeskBundle {
  format: typeof DESK_BUNDLE_FORMAT
  formatVersion: typeof DESK_BUNDLE_VERSION
  exportedAt: string
  desk: { id: string; title: string }
  counts: Record<BundleTable | 'fileBytes', number>
  tables: BundleTables
  files: CarriedFile[]
  filesOmitted: OmittedFile[]
  presentation?: BundlePresentation
}
