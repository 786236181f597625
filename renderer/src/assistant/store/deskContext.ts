// The widgets of the open desk as text, for the model to read with the user's question.

import type { ChatAttachment } from '../../../../shared/assistant/types.ts'
import { docBodyToText } from '../../../../shared/contentText/documentText.ts'
import type { TextTable } from '../../../../shared/contentText/lists.ts'
import { DOC_WIDGET_KINDS, WEB_WIDGET_KINDS, widgetToText } from '../../../../shared/contentText/widgetText.ts'
import { counted } from '../../../../shared/counted.ts'
import { cutText } from '../../../../shared/cutText.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { Widget, WidgetLink } from '../../../../shared/records/widget.ts'
import { parseMailThreadContent, splitQuotedHistory } from '../../../../shared/widgetContent/mailThread.ts'
import { ownTaskItems } from '../../../../shared/widgetContent/taskList.ts'
import { localText } from '../../../../shared/workItems/localTime.ts'
import { api } from '../../lib/api/index.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { readWebviewText } from '../../lib/guests/deskWebviews.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'

const MOST_WIDGETS = 6
const MOST_TEXT = 4000
/** What stands first on a page is often its menu. */
const MOST_PAGE_TEXT = 8000
const PAGE_WAIT_MS = 2000

const LABELS: Readonly<Record<string, string>> = {
  webview: 'browser page',
  pdf: 'PDF',
  gdoc: 'Google Doc',
  gsheet: 'Google Sheet',
  gslide: 'Google Slides',
  email: 'email',
  page: 'document',
  'living-doc': 'document',
  doc: 'document',
  sheet: 'spreadsheet',
  slides: 'slides',
  map: 'diagram',
  diagram: 'diagram',
  table: 'table',
  chart: 'chart',
  mindmap: 'mind map',
  agent: 'desk agent',
  field: 'field',
  design: 'design',
  draw: 'drawing',
  'voice-recorder': 'voice note',
  'stat-card': 'stat card',
  metrics: 'metrics',
  'location-map': 'location map',
  gallery: 'image gallery',
  'image-gen': 'generated image',
  'task-list': 'task list',
  calendar: 'calendar',
  inbox: 'inbox',
  contacts: 'contacts',
  attention: 'focus view',
  'meeting-record': 'meeting record',
  'mail-thread': 'email',
}
export const widgetKindLabel = (kind: string): string => (Object.hasOwn(LABELS, kind) && LABELS[kind]) || 'note'

const PACKED: ReadonlySet<string> = new Set([...Object.keys(LABELS), 'sticky', 'note', 'markdown', 'card', 'custom', 'custom-block'])

/** The core alone knows the people, letters, files and tasks of these, and tells them with the desk. */
const READ_BY_CORE: ReadonlySet<string> = new Set(['contacts', 'inbox', 'attention', 'gallery'])
const isPacked = ({ kind, content }: Widget): boolean =>
  PACKED.has(kind) && !READ_BY_CORE.has(kind) && (kind !== 'task-list' || ownTaskItems(content) !== null)

/** How each widget is wired to the one that the user works on, seen from that one. */
function relationsTo(focusedId: string | null, links: readonly WidgetLink[]): ReadonlyMap<string, string> {
  const relations = new Map<string, string>()
  for (const { sourceWidgetId, targetWidgetId, enabled, type } of links) {
    if (!enabled || !focusedId) continue
    if (targetWidgetId === focusedId) relations.set(sourceWidgetId, type === 'context' ? 'is background for' : 'feeds')
    else if (sourceWidgetId === focusedId) relations.set(targetWidgetId, type === 'context' ? 'reads' : 'is filled from')
  }
  return relations
}

/** A page that hangs must not hold up the question. */
const inTime = (reading: Promise<string | null>): Promise<string | null> =>
  Promise.race([reading, new Promise<null>((done) => setTimeout(done, PAGE_WAIT_MS, null))])
const quietly = <T>(work: Promise<T>): Promise<T | null> => work.catch(() => null)

async function readTable(id: string): Promise<TextTable | null> {
  const { ensureTableLoaded, ensureRowsLoaded } = useTableStore.getState()
  const [table, rows] = await Promise.all([ensureTableLoaded(id), ensureRowsLoaded(id)])
  if (!table) return null
  const columns = table.schema.columns.map(({ id: columnId, label, type, config }) => ({ id: columnId, label, type, config }))
  return { title: table.title, columns, rows: rows.map(({ cells }) => cells) }
}
const tableIdOf = ({ kind, content }: Widget): string | null => {
  if (kind === 'table') return content || null
  const chart = kind === 'chart' ? parseJson(content) : null
  return isObject(chart) && typeof chart.tableId === 'string' ? chart.tableId : null
}

/** The letters that the user sees there. The newest are what a question is about, so the oldest give way. */
async function readLetters(content: string): Promise<string | null> {
  const found = await api.mail.storedThread(parseMailThreadContent(content))
  if (!found.ok) return null
  const letters = found.messages.map(({ fromName, fromAddress, date, bodyText }) => {
    // What an answer quotes stands in the letters before it.
    const words = found.messages.length > 1 ? splitQuotedHistory(bodyText ?? '').main : bodyText?.trim()
    return `${fromName || fromAddress}, ${localText(new Date(date))}:\n${words || '(no text yet)'}`
  })
  let length = 0
  const kept = letters.toReversed().filter((letter, at) => {
    length += letter.length
    return at === 0 || length <= MOST_PAGE_TEXT
  })
  const rest = letters.length - kept.length
  return [...(rest ? [`(${counted(rest, 'earlier letter')} left out)`] : []), ...kept.reverse()].join('\n\n')
}

/** The engine of sheets is loaded only where one stands on the desk. */
async function readDocument(id: string): Promise<{ title: string; text: string } | null> {
  const document = await api.documents.get(id)
  if (!document) return null
  const { docType, title, body } = document
  const read = docType === 'sheet' ? (await import('../../../../shared/sheets/withResults.ts')).sheetWithResults(body) : body
  return { title, text: docBodyToText(docType, read) }
}

async function attach(widget: Widget, relation: string | undefined): Promise<ChatAttachment | null> {
  const { id, kind, title, content } = widget
  const label = widgetKindLabel(kind)
  if (WEB_WIDGET_KINDS.has(kind)) {
    const page = await inTime(readWebviewText(id))
    if (page) return { widgetId: id, kind: label, title, source: content || null, text: cutText(page, MOST_PAGE_TEXT) }
    const at = content ? ` at ${content}` : ''
    const text = `(This ${label} work widget is open on the desk${at}, but its page text could not be read. If asked about its contents, say so rather than guessing.)`
    return { widgetId: id, kind: label, title, source: content || null, text }
  }
  const letters = kind === 'mail-thread' ? await quietly(readLetters(content)) : null
  if (letters) return { widgetId: id, kind: label, title, source: null, text: cutText(letters, MOST_PAGE_TEXT) }
  const tableId = tableIdOf(widget)
  const [table, document] = await Promise.all([
    tableId ? quietly(readTable(tableId)) : null,
    DOC_WIDGET_KINDS.has(kind) && content ? quietly(readDocument(content)) : null,
  ])
  const words = widgetToText(widget, {
    table: () => table,
    docText: () => document?.text ?? null,
  }).text.trim()
  if (!words || /^\([^()]*\)$/.test(words)) return null
  const about = relation ? `[This work widget ${relation} the item you are focused on]\n` : ''
  return { widgetId: id, kind: label, title: title || document?.title || '', source: null, text: cutText(about + words, MOST_TEXT) }
}

/** The one the user named first, then the one they work on, then what is wired to that. */
export async function packDeskContext(deskId: string | null, pinnedWidgetId?: string | null): Promise<ChatAttachment[]> {
  const { widgets, activeWidgetId, focusedWidgetId } = useWidgetStore.getState()
  const focused = focusedWidgetId ?? activeWidgetId
  const links = deskId && focused ? await quietly(api.widgetLinks.listByTask(deskId)) : null
  const relations = relationsTo(focused, links ?? [])
  const rank = ({ id }: Widget) => (id === pinnedWidgetId ? 0 : id === focused ? 1 : relations.has(id) ? 2 : 3)
  const chosen = widgets
    .filter((widget) => !widget.archived && isPacked(widget) && (!deskId || widget.taskId === deskId))
    .sort((a, b) => rank(a) - rank(b))
    .slice(0, MOST_WIDGETS)
  // What is still being typed belongs to the question.
  await Promise.all(chosen.map(({ id }) => flushDrafts(id)))
  const fresh = useWidgetStore.getState().widgets
  const packed = await Promise.all(
    chosen.map((widget) => attach(fresh.find(({ id }) => id === widget.id) ?? widget, relations.get(widget.id))),
  )
  return packed.filter((attachment) => attachment !== null)
}
