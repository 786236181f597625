// What a custom widget may ask its desk to do, and within which bounds.
import { cutText } from '../cutText.ts'
import { isObject } from '../records/common.ts'
import type { WidgetActionScope } from '../records/customWidget.ts'

export type ActionCells = Record<string, string | number | boolean | null>
export type CustomWidgetAction =
  | { kind: 'add-table-row'; tableId: string; cells: ActionCells }
  | { kind: 'set-cell'; tableId: string; rowId: string; cells: ActionCells }
  | { kind: 'create-knowledge-entry'; title: string; body: string; tags?: string[] }
  | { kind: 'add-subtask'; title: string; notes?: string; dueDate: number | null }
  | { kind: 'update-task'; taskId: string; label: string; status?: string; dueDate?: number }
  | { kind: 'schedule-event'; title: string; startMs: number; durationMinutes: number }
  | { kind: 'compose-mail'; to?: string[]; subject: string; body: string }
  | { kind: 'open-url'; url: string }

export type CheckedAction = { ok: true; action: CustomWidgetAction; needsApproval: boolean } | { ok: false; reason: string }

const KINDS = [
  'add-table-row',
  'set-cell',
  'create-knowledge-entry',
  'add-subtask',
  'update-task',
  'schedule-event',
  'compose-mail',
  'open-url',
] as const
const MOST_TITLE = 200
const MOST_TEXT = 20_000
const MOST_TAGS = 12
const MOST_TAG = 60
const MOST_CELLS = 100
const MOST_KEY = 200
const MOST_RECIPIENTS = 20
const MOST_ADDRESS = 2000
const MINUTES_A_DAY = 1440

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
const titleOf = (value: unknown): string => cutText(textOf(value).trim(), MOST_TITLE)
const isTime = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)
const textsOf = (value: readonly unknown[]): string[] => value.filter((one) => typeof one === 'string')

/** Only texts, figures, yes or no, and nothing. */
export function sanitiseActionCells(raw: unknown): ActionCells | null {
  if (!isObject(raw)) return null
  const kept: [string, ActionCells[string]][] = []
  for (const [key, value] of Object.entries(raw)) {
    if (kept.length === MOST_CELLS) break
    if (!key || key.length > MOST_KEY) continue
    if (typeof value === 'string') kept.push([key, cutText(value, MOST_TEXT)])
    else if (value === null || typeof value === 'boolean' || isTime(value)) kept.push([key, value])
  }
  return Object.fromEntries(kept)
}

type Fields = Record<string, unknown>
const FOREIGN_TABLE =
  'This work widget can only change a table that is wired into it. Draw a wire from that table to this work widget first.'

/** The action with nothing in it but what its kind knows, or the sentence that refuses it. */
function readAction(raw: Fields, kind: CustomWidgetAction['kind'], scope: WidgetActionScope): CustomWidgetAction | string {
  switch (kind) {
    case 'add-table-row':
    case 'set-cell': {
      const tableId = textOf(raw.tableId).trim()
      if (!tableId) return 'That action needs a tableId.'
      if (!scope.tableIds.includes(tableId)) return FOREIGN_TABLE
      const cells = sanitiseActionCells(raw.cells)
      if (!cells || !Object.keys(cells).length) return 'That action needs at least one cell to write.'
      if (kind === 'add-table-row') return { kind, tableId, cells }
      const rowId = textOf(raw.rowId).trim()
      return rowId ? { kind, tableId, rowId, cells } : 'Changing a cell needs a rowId.'
    }
    case 'create-knowledge-entry': {
      const title = titleOf(raw.title)
      const body = cutText(textOf(raw.body).trim(), MOST_TEXT)
      if (!title && !body) return 'Saving to OmbrixBrain needs a title or a body.'
      const tags = Array.isArray(raw.tags) ? textsOf(raw.tags).flatMap((tag) => cutText(tag.trim(), MOST_TAG) || []) : null
      return { kind, title: title || 'Untitled', body, ...(tags && { tags: tags.slice(0, MOST_TAGS) }) }
    }
    case 'add-subtask': {
      const title = titleOf(raw.title)
      const notes = cutText(textOf(raw.notes), MOST_TEXT)
      if (!title) return 'A task needs a title.'
      return { kind, title, ...(notes && { notes }), dueDate: isTime(raw.dueDate) ? raw.dueDate : null }
    }
    case 'update-task': {
      const taskId = textOf(raw.taskId).trim()
      if (!taskId) return 'Changing a task needs a taskId.'
      if (!scope.taskIds.includes(taskId)) return 'This work widget can only change a task that is wired into it or @ mentioned in it.'
      const status = textOf(raw.status).trim()
      const { dueDate } = raw
      if (!status && !isTime(dueDate)) return 'That action needs a status or a due date.'
      return { kind, taskId, label: titleOf(raw.label) || 'that task', ...(status && { status }), ...(isTime(dueDate) && { dueDate }) }
    }
    case 'schedule-event': {
      const title = titleOf(raw.title)
      const { startMs, durationMinutes } = raw
      if (!title) return 'An event needs a title.'
      if (!isTime(startMs) || startMs <= 0) return 'An event needs a real start time.'
      if (!isTime(durationMinutes) || durationMinutes <= 0 || durationMinutes > MINUTES_A_DAY)
        return 'An event needs a duration between 1 minute and a day.'
      return { kind, title, startMs, durationMinutes: Math.max(1, Math.round(durationMinutes)) }
    }
    case 'compose-mail': {
      const subject = titleOf(raw.subject)
      const body = cutText(textOf(raw.body), MOST_TEXT)
      if (!subject && !body.trim()) return 'A draft needs a subject or a body.'
      const to = Array.isArray(raw.to) ? textsOf(raw.to).filter((one) => one.includes('@')) : null
      return { kind, ...(to && { to: to.slice(0, MOST_RECIPIENTS) }), subject: subject || '(no subject)', body }
    }
    case 'open-url': {
      const url = textOf(raw.url).trim()
      return /^https?:\/\//i.test(url) ? { kind, url: url.slice(0, MOST_ADDRESS) } : 'Only http and https links can be opened.'
    }
  }
}

export function validateCustomWidgetAction(raw: unknown, { acts, ...scope }: WidgetActionScope & { acts: boolean }): CheckedAction {
  if (!isObject(raw)) return { ok: false, reason: 'An action must be an object.' }
  const kind = KINDS.find((one) => one === raw.kind)
  if (!kind) {
    const named = cutText(textOf(raw.kind), MOST_TITLE) || '(none)'
    return { ok: false, reason: `"${named}" is not something a work widget can do. Allowed: ${KINDS.join(', ')}.` }
  }
  const action = readAction(raw, kind, scope)
  if (typeof action === 'string') return { ok: false, reason: action }
  // Neither changes anything: a draft is sent by the user, and a page is only shown.
  return { ok: true, action, needsApproval: !acts && kind !== 'compose-mail' && kind !== 'open-url' }
}

const SHOWN = 60
export function describeCustomWidgetAction(action: CustomWidgetAction): string {
  switch (action.kind) {
    case 'add-table-row': {
      const text = Object.values(action.cells).find((value) => typeof value === 'string' && value.trim())
      return text ? `Add a row: “${cutText(String(text), SHOWN)}”` : 'Add a row'
    }
    case 'set-cell':
      return `Update ${Object.keys(action.cells).slice(0, 3).join(', ') || 'a cell'}`
    case 'create-knowledge-entry':
      return `Save “${action.title}” to OmbrixBrain`
    case 'open-url':
      return `Open ${cutText(action.url.replace(/^https?:\/\//i, ''), SHOWN)}`
    case 'add-subtask':
      return `Add a task: “${action.title}”`
    case 'update-task':
      return `Update ${action.label}${action.status ? ` to ${action.status}` : ''}`
    case 'schedule-event':
      return `Schedule “${action.title}” for ${new Date(action.startMs).toLocaleString()}`
    case 'compose-mail':
      return `Draft an email: “${action.subject}”`
  }
}
