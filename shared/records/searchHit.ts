/** One result of the search over everything. */
export interface SearchHit {
  type: 'folder' | 'task' | 'widget' | 'document' | 'table-row' | 'file' | 'knowledge' | 'event' | 'meeting' | 'sign' | 'mail' | 'work-item'
  /** Of a row, that of its table; of a message, its number in the mailbox. */
  id: string
  title: string
  snippet: string
  score: number
  /** The desk that a widget or table stands on. */
  taskId?: string | null
  widgetKind?: string | null
  docType?: string | null
  /** Of Files. */
  isFolder?: boolean
  startMs?: number | null
}
