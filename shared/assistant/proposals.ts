// The actions that the assistant proposes. Every field has been checked by the reply reader: texts are texts.
import type { FieldType } from '../records/table.ts'
import type { WidgetFileFields } from './widgetFileFields.ts'

export const NAVIGATE_TARGETS = [
  'home',
  'rooms',
  'desks',
  'shared',
  'documents',
  'files',
  'mail',
  'messages',
  'inbox',
  'calendar',
  'meetings',
  'forms',
  'vault',
  'search',
  'reports',
  'insights',
  'org',
  'peoplemap',
  'knowledge',
  'apps',
  'sign',
  'projects',
  'flows',
  'marketplace',
  'design',
  'task',
  'document',
  'product',
] as const
export type NavigateTarget = (typeof NAVIGATE_TARGETS)[number]

export const CREATE_DOCUMENT_TYPES = ['doc', 'sheet', 'slides', 'map', 'design', 'draw'] as const
export type CreateDocumentType = (typeof CREATE_DOCUMENT_TYPES)[number]
export const GENERATE_DOCUMENT_TYPES = ['sheet', 'slides', 'map', 'doc'] as const
export type GenerateDocumentType = (typeof GENERATE_DOCUMENT_TYPES)[number]

export const MAIL_ACTION_OPS = ['mark-read', 'archive', 'move', 'trash', 'spam'] as const
export type MailActionOp = (typeof MAIL_ACTION_OPS)[number]

export const WIDGET_FILE_AUTHORABLE_KINDS = ['sticky', 'note', 'markdown', 'card', 'task-list', 'table', 'mindmap'] as const
export type AuthorableKind = (typeof WIDGET_FILE_AUTHORABLE_KINDS)[number]

/** The largest UTF-8 size of a custom widget's generated code. */
export const CUSTOM_WIDGET_MAX_CODE_BYTES = 800_000

/** A column as a model describes it: without an id, its options by name. */
export interface ProposedColumn {
  label: string
  type: FieldType
  options?: string[]
}

/**
 * Fields by kind of action. A field that names an object (`tableId`, `fileId`, `documentId`, `taskId`, the two ends of a
 * link) may hold "$" and the id of another proposal of the same reply: the object which that one creates.
 */
export interface ProposalFields {
  'create-widget': { widgetKind: string; title?: string; content?: string; deskId?: string }
  'create-agent': {
    instruction: string
    title?: string
    profileId?: string
    trigger: 'interval' | 'onChange' | 'manual'
    intervalSec?: number
  }
  'link-widgets': {
    sourceWidgetId: string
    targetWidgetId: string
    sourceLabel: string
    targetLabel: string
    wireType?: 'transform' | 'mirror' | 'context'
    verb?: string
  }
  'open-url': { url: string; title?: string }
  /** Without an address it acts on the page that is open. */
  'agent-browse': { task: string; url?: string }
  'create-todo-list': { title: string; items: string[]; deskId?: string }
  /** `content`: the JSON text of a rich-text document. */
  'create-page': { title: string; content: string; deskId?: string }
  'create-work-item': { title: string; notes?: string; intentClass?: string }
  'create-task': { title: string; notes?: string }
  'start-focus-session': { minutes: number }
  'delete-widget': { widgetId: string; label: string; scope: 'desk' | 'everywhere' }
  'update-widget': {
    widgetId: string
    label: string
    title?: string
    content?: string
    operation?: 'replace' | 'append' | 'prepend'
    x?: number
    y?: number
    width?: number
    height?: number
  }
  'ask-widget-ai': { widgetId: string; label: string; intent: string }
  /** Rows by column label. */
  'create-table': { title: string; columns: ProposedColumn[]; rows?: Record<string, unknown>[]; deskId?: string }
  'add-table-row': { tableId: string; cells: Record<string, unknown> }
  'create-field': { label: string; fieldType: FieldType; options?: string[] }
  /** `dueDate` null clears the date; absent leaves it. */
  'update-task': { taskId: string; label: string; title?: string; status?: string; notes?: string; dueDate?: number | null }
  'create-knowledge-entry': { title: string; body: string; tags?: string[] }
  'edit-document': { documentId: string; label: string; title?: string; body?: string; operation?: 'replace' | 'prepend' | 'append' }
  'generate-document': { docType: GenerateDocumentType; title: string; prompt: string; widgetId?: string }
  'set-cell': { tableId: string; rowId: string; cells: Record<string, string> }
  'schedule-event': {
    title: string
    startMs: number
    durationMinutes: number
    taskId?: string
    recurrence: 'daily' | 'weekly' | 'monthly' | null
  }
  'compose-mail': { subject: string; body: string; to?: string[] }
  'post-chat': { conversationId: string; body: string; conversationLabel?: string }
  'mail-action': { op: MailActionOp; uid: number; subject: string; mailbox?: string }
  'navigate-to': { target: NavigateTarget; targetId?: string; label: string }
  'drill-in-widget': { widgetId: string; label: string }
  'focus-widget': { widgetId: string; label: string }
  'create-widget-file': { widgetKind: AuthorableKind; title: string; deskId?: string } & WidgetFileFields
  'update-widget-file': { fileId: string; label: string; title?: string; operation?: 'replace' | 'append' } & Pick<
    WidgetFileFields,
    'text' | 'items' | 'rows'
  >
  'create-document': { docType: CreateDocumentType; title: string }
  'toggle-todo-item': { widgetId: string; itemMatch: string; widgetLabel: string; checked: boolean }
  /** null: the current desk, no date, nobody. Absent: the model said nothing. */
  'add-subtask': { title: string; notes?: string; parentId?: string | null; dueDate?: number | null; assignee?: string | null }
  /** null: every unpinned widget of the desk. */
  'arrange-widgets': { widgetIds: string[] | null; label: string }
  'create-section': { name: string; widgetIds: string[] }
}
export type ChatActionKind = keyof ProposalFields

export type ProposalOf<Kind extends ChatActionKind> = { id: string; kind: Kind; reason?: string } & ProposalFields[Kind]
export type ChatProposal = { [Kind in ChatActionKind]: ProposalOf<Kind> }[ChatActionKind]

/** What an applied proposal made or changed. */
export interface ProposalTarget {
  kind: 'task' | 'document' | 'widget'
  id: string
  label: string
}
export interface AppliedProposal {
  /** The line that the user read. */
  message: string
  target: ProposalTarget | null
  /** Milliseconds since the epoch. */
  appliedAt: number
  /** What "$" and this proposal's id stand for later; absent when nothing was made. */
  createdId?: string
}
