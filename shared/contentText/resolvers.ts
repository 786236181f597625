// What a widget shows but does not hold itself. Whoever asks for its text says how much of that it may see.
import type { TableColumn } from '../records/table.ts'
import type { TextTable, TextTask } from './lists.ts'

export interface WidgetSource {
  id: string
  taskId: string
  kind: string
  title: string
  content: string
}
export interface TextMail {
  uid: number
  fromName: string
  fromAddress: string
  subject: string
  date: number | null
  seen: boolean
  flagged: boolean
  hasAttachments: boolean
}
export interface TextContact {
  name: string
  email?: string | null
  phone?: string | null
  role?: string | null
  company?: string | null
  tags?: readonly string[]
}
/** Without an answer, a widget's short form is given. */
export interface WidgetTextResolvers {
  table?(tableId: string): TextTable | null
  docText?(documentId: string): string | null
  liveText?(widgetId: string): string | null
  /** null: not loaded. */
  mailItems?(widget: WidgetSource): TextMail[] | null
  contacts?(widget: WidgetSource): TextContact[] | null
  workItems?(widget: WidgetSource): { title: string; state: string | null; dueAt: string | null }[] | null
  tasks?(widget: WidgetSource): TextTask[] | null
  /** The value of a cell or field with the names of what it refers to. */
  named?(column: TableColumn, value: unknown): unknown
  /** The stored files that the widget shows. */
  fileRefs?(widget: WidgetSource): { name: string; mimeType: string | null }[] | null
}
