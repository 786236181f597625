// Office documents and widget files, their versions and comments, and the brand kit.

export const DOC_TYPES = ['doc', 'sheet', 'slides', 'map', 'design', 'draw', 'widget'] as const
export type DocType = (typeof DOC_TYPES)[number]

export interface Document<Body = unknown> {
  id: string
  docType: DocType
  title: string
  /** In the document type's own form, already read through its normaliser. */
  body: Body
  archived: boolean
  createdAt: number
  updatedAt: number
  orgId: string | null
  /** Rises with every written body; a save names the revision it started from. */
  bodyRev: number
}

export interface DocumentMeta {
  id: string
  docType: DocType
  title: string
  archived: boolean
  createdAt: number
  updatedAt: number
  /** Only for documents of type `widget`. */
  widgetKind?: string
}

export interface DocumentDraft {
  id?: string
  docType: DocType
  title?: string
  body?: unknown
}

export interface DocumentPatch {
  title?: string
  body?: unknown
  archived?: boolean
  expectedBodyRev?: number
}

export type DocumentSave =
  { ok: true; doc: Document } | { ok: false; reason: 'missing' } | { ok: false; reason: 'stale'; current: Document }

export interface DocSnapshot {
  id: string
  docId: string
  at: number
  label: string
  title: string
}

export interface DocComment {
  id: string
  docId: string
  /** Null for the first comment of a thread. */
  parentId: string | null
  anchorId: string | null
  /** JSON text. */
  anchor: string | null
  author: string
  body: string
  resolved: boolean
  createdAt: number
}
export interface DocCommentDraft {
  /** Of one that comes back. */
  id?: string
  docId: string
  parentId?: string | null
  anchorId?: string | null
  anchor?: string | null
  author: string
  body: string
  /** Of one that comes from a file. */
  createdAt?: number
  resolved?: boolean
}

export interface BrandHeadingStyle {
  fontSize: number
  bold: boolean
  color: string
}
export interface BrandKit {
  colorPrimary: string
  colorSecondary?: string
  colorNeutral?: string
  /** CSS font lists. */
  fontHeading: string
  fontBody: string
  headingStyles?: Partial<Record<1 | 2 | 3, BrandHeadingStyle>>
  logoUrl?: string
  sheetHeaderBg?: string
  sheetHeaderColor?: string
  slideBackground?: string
  slideTextColor?: string
}
export const DEFAULT_BRAND_KIT: BrandKit = {
  colorPrimary: '#2563eb',
  fontHeading: 'Inter, system-ui, sans-serif',
  fontBody: 'Inter, system-ui, sans-serif',
}
