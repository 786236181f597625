// A widget that lives in Files and is shown on any number of desks; stored as a document of type `widget`.
import type { DocComment } from './document.ts'
import type { TableColumn } from './table.ts'

export const TITLE_SOURCES = ['placeholder', 'derived', 'model', 'user'] as const
export type TitleSource = (typeof TITLE_SOURCES)[number]

export interface WidgetFile {
  id: string
  kind: string
  title: string
  titleSource: TitleSource
  content: string
  color: string | null
  createdAt: number
  updatedAt: number
  orgId: string | null
  trashed: boolean
  /** How this window shows it where it stands alone, such as the filter of a table. On desks each copy has its own. */
  layout?: string | null
}

export interface WidgetFileBody {
  v: 1
  kind: string
  content: string
  color: string | null
  titleSource: TitleSource
}

export interface WidgetFileDraft {
  kind: string
  title?: string
  content?: string
  color?: string | null
  parentId?: string | null
}

export interface WidgetFilePlacement {
  deskId: string
  deskTitle: string
}

export interface ExportedTable {
  title: string
  columns: TableColumn[]
  rows: Record<string, unknown>[]
  /** By which other tables name them. */
  rowIds?: string[]
}
export interface NamedTable extends ExportedTable {
  id: string
  /** Records of others lead to it; nothing shows it itself. */
  isLinked?: true
}
export interface ExportedFile {
  id: string
  name: string
  mimeType: string
  /** Base64. */
  data: string
}
/** The file form `.ombrix-<kind>` of a widget. */
export interface WidgetFileExport {
  type: string
  version: 1
  title: string
  kind: string
  content: string
  color: string | null
  table?: ExportedTable
  /** Those that the content measures or leads to. Files of older versions have neither these nor `files`. */
  tables?: NamedTable[]
  files?: ExportedFile[]
  exportedAt: string
}
/** The file form `.ombrix-<doc type>` of an office document. */
export interface DocumentFileExport {
  type: string
  version: 1
  title: string
  body: unknown
  /** What stands at the edge of a text, threads before their answers. */
  comments?: Omit<DocComment, 'docId'>[]
  /** Those that its shapes show. */
  tables?: NamedTable[]
  files?: ExportedFile[]
  exportedAt: string
}
