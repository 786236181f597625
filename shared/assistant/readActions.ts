// One reader for each kind of action: what a model wrote, as the checked fields of a proposal, or null when it cannot work.
import { cutText } from '../cutText.ts'
import { isFieldType } from '../fieldTypes.ts'
import { isObject } from '../records/common.ts'
import { normalizeIntentClass } from '../workItems/intents.ts'
import {
  type ChatActionKind,
  CREATE_DOCUMENT_TYPES,
  GENERATE_DOCUMENT_TYPES,
  MAIL_ACTION_OPS,
  NAVIGATE_TARGETS,
  type ProposalFields,
  type ProposedColumn,
  WIDGET_FILE_AUTHORABLE_KINDS,
} from './proposals.ts'
import { readText } from './readText.ts'
import { sectionsToTiptap } from './richText.ts'
import { parseWidgetFileFields } from './widgetFileFields.ts'

type Action = Readonly<Record<string, unknown>>
type Readers = { [Kind in ChatActionKind]: (action: Action) => ProposalFields[Kind] | null }

const LONGEST_TASK = 500
const SHORTEST_EVENT_MINUTES = 5

const isText = (value: unknown): value is string => typeof value === 'string'
/** Trimmed; empty for anything but text. */
const trimmed = (value: unknown): string => (isText(value) ? value.trim() : '')
const oneOf = <const T extends string>(value: unknown, choices: readonly T[]): T | undefined => choices.find((choice) => choice === value)
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
const filledTexts = (value: unknown): string[] =>
  listOf(value)
    .map(readText)
    .filter((text) => text.trim())
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

/** The named fields as far as they pass the test; the others are absent. */
function pick<Key extends string, T>(action: Action, keys: readonly Key[], test: (value: unknown) => value is T): { [K in Key]?: T } {
  const found: { [K in Key]?: T } = {}
  for (const key of keys) {
    const value = action[key]
    if (test(value)) found[key] = value
  }
  return found
}
/** `{ [key]: value }`, or nothing to spread when it is missing or empty. */
const filled = <Key extends string, T>(key: Key, value: T | undefined | '' | null): { [K in Key]?: T } =>
  (value === undefined || value === '' || value === null ? {} : { [key]: value }) as { [K in Key]?: T }

export const deskIdOf = (action: Action): string | undefined => trimmed(action.deskId) || undefined

function readColumns(value: unknown): ProposedColumn[] {
  return listOf(value).flatMap((column) => {
    const label = readText(column).trim()
    if (!label) return []
    const { type, options } = isObject(column) ? column : {}
    const choices = filledTexts(options)
    return [{ label, type: isFieldType(type) ? type : 'text-short', ...(choices.length && { options: choices }) }]
  })
}
const widgetAndLabel = (action: Action) => {
  const widgetId = readText(action.widgetId)
  const label = readText(action.label)
  return widgetId && label ? { widgetId, label } : null
}
const shownWidget = (action: Action) => {
  const widgetId = trimmed(action.widgetId)
  return widgetId ? { widgetId, label: trimmed(action.label) ? String(action.label) : 'this work widget' } : null
}
const isTextOrNull = (value: unknown): value is string | null => value === null || isText(value)
const isNumberOrNull = (value: unknown): value is number | null => value === null || isNumber(value)

export const ACTION_READERS: Readers = {
  'create-widget'(action) {
    const widgetKind = readText(action.widgetKind)
    return widgetKind ? { widgetKind, ...pick(action, ['title', 'content'], isText), ...filled('deskId', deskIdOf(action)) } : null
  },
  'create-agent'(action) {
    if (!trimmed(action.instruction)) return null
    return {
      instruction: String(action.instruction),
      ...pick(action, ['title', 'profileId'], isText),
      trigger: oneOf(action.trigger, ['interval', 'onChange', 'manual']) ?? 'manual',
      ...pick(action, ['intervalSec'], isNumber),
    }
  },
  'link-widgets'(action) {
    const sourceWidgetId = readText(action.sourceWidgetId)
    const targetWidgetId = readText(action.targetWidgetId)
    if (!sourceWidgetId || !targetWidgetId) return null
    return {
      sourceWidgetId,
      targetWidgetId,
      sourceLabel: isText(action.sourceLabel) ? action.sourceLabel : 'source',
      targetLabel: isText(action.targetLabel) ? action.targetLabel : 'target',
      ...filled('wireType', oneOf(action.wireType, ['transform', 'mirror', 'context'])),
      ...pick(action, ['verb'], isText),
    }
  },
  'open-url'(action) {
    const url = readText(action.url)
    return url ? { url, ...pick(action, ['title'], isText) } : null
  },
  'agent-browse'(action) {
    const task = cutText(trimmed(action.task), LONGEST_TASK)
    const url = trimmed(action.url)
    return task ? { task, ...(/^https?:\/\//i.test(url) && { url }) } : null
  },
  'create-todo-list'(action) {
    const title = readText(action.title)
    const items = filledTexts(action.items)
    return title && items.length ? { title, items, ...filled('deskId', deskIdOf(action)) } : null
  },
  'create-page'(action) {
    const title = readText(action.title)
    const sections = listOf(action.sections)
    if (!title || !sections.length) return null
    return { title, content: JSON.stringify(sectionsToTiptap(sections)), ...filled('deskId', deskIdOf(action)) }
  },
  'create-work-item'(action) {
    const title = readText(action.title)
    const intentClass = normalizeIntentClass(action.intentClass)
    return title ? { title, ...pick(action, ['notes'], isText), ...filled('intentClass', intentClass) } : null
  },
  'create-task'(action) {
    const title = readText(action.title)
    return title ? { title, ...pick(action, ['notes'], isText) } : null
  },
  'start-focus-session'(action) {
    const minutes = Number(readText(action.minutes))
    return minutes > 0 && Number.isFinite(minutes) ? { minutes } : null
  },
  'delete-widget'(action) {
    const named = widgetAndLabel(action)
    return named && { ...named, scope: action.scope === 'everywhere' ? 'everywhere' : 'desk' }
  },
  'update-widget'(action) {
    const named = widgetAndLabel(action)
    return (
      named && {
        ...named,
        ...pick(action, ['title', 'content'], isText),
        ...filled('operation', oneOf(action.operation, ['replace', 'append', 'prepend'])),
        ...pick(action, ['x', 'y', 'width', 'height'], isNumber),
      }
    )
  },
  'ask-widget-ai'(action) {
    const named = widgetAndLabel(action)
    const intent = trimmed(action.intent)
    return named && intent ? { ...named, intent } : null
  },
  'create-table'(action) {
    const title = readText(action.title)
    const columns = readColumns(action.columns)
    const rows = listOf(action.rows).filter(isObject)
    return title && columns.length ? { title, columns, ...(rows.length && { rows }), ...filled('deskId', deskIdOf(action)) } : null
  },
  'add-table-row'(action) {
    const tableId = readText(action.tableId)
    return tableId && isObject(action.cells) ? { tableId, cells: action.cells } : null
  },
  'create-field'(action) {
    const label = readText(action.label)
    if (!label || !action.fieldType) return null
    const options = Array.isArray(action.options) && { options: filledTexts(action.options) }
    return { label, fieldType: isFieldType(action.fieldType) ? action.fieldType : 'text-short', ...options }
  },
  'update-task'(action) {
    const taskId = trimmed(action.taskId)
    const changes = { ...pick(action, ['title', 'status', 'notes'], isText), ...pick(action, ['dueDate'], isNumberOrNull) }
    if (!taskId || !Object.keys(changes).length) return null
    return { taskId, label: isText(action.label) && action.label ? action.label : 'this task', ...changes }
  },
  'create-knowledge-entry'(action) {
    const title = trimmed(action.title)
    const body = trimmed(action.body)
    return title && body ? { title, body, ...(Array.isArray(action.tags) && { tags: action.tags.filter(isText) }) } : null
  },
  'edit-document'(action) {
    const documentId = trimmed(action.documentId)
    const body = isText(action.body) ? action.body : ''
    if (!documentId || (!body && !trimmed(action.title))) return null
    return {
      documentId,
      label: isText(action.label) && action.label ? action.label : 'the document',
      ...(isText(action.title) && { title: action.title.trim() }),
      ...filled('body', body),
      ...filled('operation', oneOf(action.operation, ['replace', 'prepend', 'append'])),
    }
  },
  'generate-document'(action) {
    const docType = oneOf(action.docType, GENERATE_DOCUMENT_TYPES)
    const title = trimmed(action.title)
    const prompt = trimmed(action.prompt)
    return docType && title && prompt ? { docType, title, prompt, ...filled('widgetId', trimmed(action.widgetId)) } : null
  },
  'set-cell'(action) {
    const tableId = trimmed(action.tableId)
    const rowId = trimmed(action.rowId)
    if (!tableId || !rowId || !isObject(action.cells)) return null
    const cells = Object.entries(action.cells).flatMap(([key, value]) =>
      isText(value) || typeof value === 'number' || typeof value === 'boolean' ? [[key, String(value)]] : [],
    )
    return cells.length ? { tableId, rowId, cells: Object.fromEntries(cells) as Record<string, string> } : null
  },
  'schedule-event'(action) {
    const title = trimmed(action.title)
    const { startMs, durationMinutes } = action
    if (!title || !isNumber(startMs) || !isNumber(durationMinutes)) return null
    return {
      title,
      startMs,
      durationMinutes: Math.max(SHORTEST_EVENT_MINUTES, Math.round(durationMinutes)),
      ...pick(action, ['taskId'], isText),
      recurrence: oneOf(action.recurrence, ['daily', 'weekly', 'monthly']) ?? null,
    }
  },
  'compose-mail'(action) {
    const subject = trimmed(action.subject)
    const body = isText(action.body) ? action.body : ''
    if (!subject && !body) return null
    const to = Array.isArray(action.to) && { to: action.to.filter(isText).filter((address) => address.includes('@')) }
    return { subject, body, ...to }
  },
  'post-chat'(action) {
    const conversationId = trimmed(action.conversationId)
    const body = trimmed(action.body)
    return conversationId && body ? { conversationId, body, ...pick(action, ['conversationLabel'], isText) } : null
  },
  'mail-action'(action) {
    const op = oneOf(action.op, MAIL_ACTION_OPS)
    const { uid } = action
    const mailbox = trimmed(action.mailbox)
    if (!op || !isNumber(uid) || !Number.isInteger(uid) || uid < 0 || (op === 'move' && !mailbox)) return null
    return { op, uid, subject: trimmed(action.subject) ? String(action.subject) : '(no subject)', ...(op === 'move' && { mailbox }) }
  },
  'navigate-to'(action) {
    const target = oneOf(action.target, NAVIGATE_TARGETS)
    if (!target) return null
    return {
      target,
      ...(trimmed(action.targetId) && { targetId: String(action.targetId) }),
      label: trimmed(action.label) ? String(action.label) : target,
    }
  },
  'drill-in-widget': shownWidget,
  'focus-widget': shownWidget,
  'create-widget-file'(action) {
    const widgetKind = oneOf(action.widgetKind, WIDGET_FILE_AUTHORABLE_KINDS)
    const title = trimmed(action.title)
    return widgetKind && title ? { widgetKind, title, ...parseWidgetFileFields(action), ...filled('deskId', deskIdOf(action)) } : null
  },
  'update-widget-file'(action) {
    const fileId = trimmed(action.fileId)
    const title = trimmed(action.title)
    const { text, items, rows } = parseWidgetFileFields(action)
    if (!fileId || !(title || text || items || rows)) return null
    return {
      fileId,
      label: isText(action.label) && action.label ? action.label : 'the work widget file',
      ...filled('title', title),
      ...filled('text', text),
      ...filled('items', items),
      ...filled('rows', rows),
      ...filled('operation', oneOf(action.operation, ['replace', 'append'])),
    }
  },
  'create-document'(action) {
    const docType = oneOf(action.docType, CREATE_DOCUMENT_TYPES)
    const title = trimmed(action.title)
    return docType && title ? { docType, title } : null
  },
  'toggle-todo-item'(action) {
    const widgetId = trimmed(action.widgetId)
    const itemMatch = trimmed(action.itemMatch)
    const { checked } = action
    if (!widgetId || !itemMatch || typeof checked !== 'boolean') return null
    return { widgetId, itemMatch, widgetLabel: trimmed(action.widgetLabel) ? String(action.widgetLabel) : 'this list', checked }
  },
  'add-subtask'(action) {
    const title = trimmed(action.title)
    if (!title) return null
    return {
      title,
      ...pick(action, ['notes'], isText),
      ...pick(action, ['parentId', 'assignee'], isTextOrNull),
      ...pick(action, ['dueDate'], isNumberOrNull),
    }
  },
  'arrange-widgets'(action) {
    const widgetIds = listOf(action.widgetIds).filter((id): id is string => trimmed(id) !== '')
    return { widgetIds: widgetIds.length ? widgetIds : null, label: trimmed(action.label) ? String(action.label) : 'Tidy up' }
  },
  'create-section'(action) {
    const name = trimmed(action.name)
    const widgetIds = listOf(action.widgetIds).filter((id): id is string => trimmed(id) !== '')
    return name && widgetIds.length ? { name, widgetIds } : null
  },
}
