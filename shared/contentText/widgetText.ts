// Every kind of widget as plain text, for prompts, indexes and titles. One entry a kind.
import { readableCellValue } from '../cellValues.ts'
import { figuresOf, type ShownFigure } from '../charts/shownFigures.ts'
import { type InboxRules, readInboxRules } from '../mailFilter.ts'
import { isObject, parseJson } from '../records/common.ts'
import type { ChartConfig, TableColumn } from '../records/table.ts'
import { readInboundHook } from '../widgetContent/inboundHook.ts'
import { fileIdFromContent } from '../widgetContent/names.ts'
import { ownTaskItems } from '../widgetContent/taskList.ts'
import { parseDueValue } from '../workItems/due.ts'
import { capped, chartDataSummary, columnsOf, mindmapOutline, tableToMarkdownText, taskChecklist } from './lists.ts'
import { contentToPlainText, dayOf, plural, squash } from './plainText.ts'
import type { TextContact, TextMail, WidgetSource, WidgetTextResolvers } from './resolvers.ts'

export interface WidgetText {
  kind: string
  title: string
  text: string
  /** The address of a web page or video. */
  source?: string
}
type Fields = Record<string, unknown>
type Read = (widget: WidgetSource, json: Fields | null, resolvers: WidgetTextResolvers) => string

const MAX_MAIL_ITEMS = 40
const MAX_CONTACTS = 60
const MAX_WORK_ITEMS = 40
const MAX_FILE_REFS = 40
const WIDGET_FILE_MOST = 48_000

const objects = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isObject) : [])
const texts = (value: unknown): string[] => (Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [])
const textIn = (value: unknown): string => (typeof value === 'string' ? value : '')
const shown = (value: unknown): string => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')
const lines = (...parts: (string | false | null | undefined)[]): string => parts.filter((part) => part).join('\n')
const named = (title: string) => (title ? ` "${title}"` : '')
const trimmed = (value: unknown): string => textIn(value).trim()

// ── widgets that hold their own words ────────────────────────────────────────

const ownWords: Read = ({ content }) => squash(content)
const richWords: Read = ({ content }) => contentToPlainText(content)
const imageGen: Read = (_, json) => {
  const prompt = trimmed(json?.prompt)
  return prompt ? squash(`Generated image: ${prompt}`) : json?.fileId ? 'Generated image' : 'Image generator (empty)'
}
const card: Read = ({ content }, json) => squash(json ? lines(textIn(json.title), textIn(json.body)) : content)
const custom: Read = (_, json) => {
  const spec = trimmed(json?.spec)
  if (!spec) return 'Custom work widget (not built yet)'
  const state = Object.entries(isObject(json?.state) ? json.state : {})
  const told = state.filter(([, value]) => ['string', 'number', 'boolean'].includes(typeof value))
  return squash(lines(`Custom work widget: ${spec}`, ...told.map(([key, value]) => `${key}: ${value}`)))
}
const customBlock: Read = ({ content }, json) => {
  if (!json) return contentToPlainText(content)
  const fields = objects(json.fields).filter(({ type }) => type !== 'heading' && type !== 'divider')
  return squash(lines(textIn(json.title), ...fields.map(({ label, value }) => `${textIn(label)}: ${shown(value).trim()}`)))
}
const field: Read = ({ content }, json, resolvers) => {
  if (!json) return squash(content)
  const def = isObject(json.def) ? json.def : {}
  const column = { ...def, id: 'value', config: isObject(def.config) ? def.config : {} } as unknown as TableColumn
  const value = [readableCellValue(def, resolvers.named?.(column, json.value) ?? json.value)].flat()
  const told = value.map((part) => (typeof part === 'string' ? part : part == null ? '' : JSON.stringify(part)))
  return `${textIn(def.label) || 'Field'}: ${told.join(', ')}`
}
const agent: Read = (_, json) =>
  squash(
    lines(
      trimmed(json?.instruction) && `Agent instruction: ${textIn(json?.instruction)}`,
      trimmed(json?.lastOutput) && `Latest output: ${textIn(json?.lastOutput)}`,
    ),
  )
const voice: Read = (_, json) => {
  const body = trimmed(json?.processedText) || trimmed(json?.transcript)
  if (!body) return '(voice recording, not transcribed yet)'
  const seconds = typeof json?.durationSec === 'number' ? `${Math.round(json.durationSec)}s` : ''
  const meta = [seconds, textIn(json?.language)].filter((part) => part).join(', ')
  return squash(`Voice note${meta && ` (${meta})`}:\n${body}`)
}
/** What the widget works out of its tables, in the order in which it shows it. */
function measured({ kind, content }: WidgetSource, resolvers: WidgetTextResolvers): readonly ShownFigure[] {
  const shown = figuresOf(kind, content, (id) => {
    const found = resolvers.table?.(id)
    return found ? { columns: columnsOf(found), rows: found.rows.map((cells, at) => ({ id: String(at), cells })) } : null
  })
  return shown && 'figures' in shown ? shown.figures : []
}
const statCard: Read = (widget, json, resolvers) => {
  const { title } = widget
  const [figure] = json?.binding ? measured(widget, resolvers) : []
  if (figure) return squash(`Stat card${named(title)} (measured from a table): ${figure.text}`)
  const series = objects(json?.series)
  if (!series.length) return title ? `Stat card: ${title}` : '(empty stat card)'
  const line = ({ label, display, value, unit, caption }: Fields) =>
    `${textIn(label) || 'Value'}: ${textIn(display) || shown(value)}${unit ? ` ${shown(unit)}` : ''}${caption ? ` — ${shown(caption)}` : ''}`
  const origin = json?.binding ? 'measured from a table' : 'entered by hand'
  return squash(lines(`Stat card${named(title)} (${origin}):`, ...series.map(line)))
}
const metrics: Read = (widget, json, resolvers) => {
  const { title } = widget
  const cells = objects(json?.cells)
  if (!cells.length) return title ? `Metrics: ${title}` : '(empty metrics)'
  const figures = cells.some(({ binding }) => binding) ? measured(widget, resolvers) : []
  const line = ({ label, display, value, binding }: Fields, at: number) => {
    const figure =
      (isObject(binding) && isObject(binding.source) && resolvers.table?.(textIn(binding.source.tableId)) && figures[at]?.text) || ''
    return `${textIn(label) || 'Metric'}: ${figure || textIn(display) || shown(value)}${binding ? ' (measured)' : ''}`
  }
  const bars = textIn(json?.barsLabel)
  const source = textIn(json?.source)
  return squash(lines(`Metrics${named(title)}:`, ...cells.map(line), bars && `Bars: ${bars}`, source && `Source: ${source}`))
}
const place: Read = (_, json) => {
  const asked = trimmed(json?.query)
  const found = trimmed(json?.label)
  if (!asked && !found) return '(map, no place set)'
  const at = typeof json?.lat === 'number' && typeof json.lon === 'number' ? ` [${json.lat}, ${json.lon}]` : ''
  return squash(`Location: ${found || asked}${at}${found && asked && found !== asked ? ` (searched for "${asked}")` : ''}`)
}
const diagram: Read = (_, json) => {
  if (!json) return '(empty diagram)'
  const labels = objects(json.nodes).flatMap(({ data }) => (isObject(data) && trimmed(data.label) ? [trimmed(data.label)] : []))
  const edges = Array.isArray(json.edges) ? json.edges.length : 0
  return squash(`Diagram: ${labels.length} shapes, ${edges} connections\n${labels.join(', ')}`)
}
const mindmap: Read = (_, json) => {
  const outline = mindmapOutline(json?.root)
  return outline ? `Mind map:\n${outline}` : '(empty mind map)'
}
/** Whoever has the whole address may write into the desk: what reads the desk gets what came, and never the way in. */
const inboundHook: Read = ({ content }) => {
  const { url, lastPayload } = readInboundHook(content)
  if (lastPayload.trim()) return lastPayload
  return url ? `Inbound hook receiving at ${url.replace(/(\/hook\/)[^/?#]+/, '$1…')}` : '(inbound hook, not registered)'
}
const streamDeck: Read = (_, json) => {
  const pages = isObject(json?.taskDeck) && isObject(json.taskDeck.pages) ? Object.values(json.taskDeck.pages) : []
  const buttons = pages.flatMap((page) => (isObject(page) ? Object.values(isObject(page.buttons) ? page.buttons : {}) : []))
  const labels = buttons.flatMap((button) => (isObject(button) && trimmed(button.label) ? [trimmed(button.label)] : []))
  return labels.length ? `Stream Deck: ${labels.join(', ')}` : '(stream deck)'
}

// ── widgets that show something kept elsewhere ───────────────────────────────

const table: Read = ({ content }, _, resolvers) => {
  const id = content.trim()
  const found = id && resolvers.table?.(id)
  return found ? tableToMarkdownText(found) : id ? '(table)' : '(empty table)'
}
const webPage: Read = ({ id, title, content }, _, resolvers) => {
  const live = resolvers.liveText?.(id) ?? ''
  const address = content || '(no URL)'
  return live.trim() ? live : title ? `${title} (${address})` : address
}
const officeDocument: Read = ({ content }, _, resolvers) => {
  const text = (content && resolvers.docText?.(content)) || ''
  return text.trim() ? text : '(empty document)'
}
const chart: Read = (_, json, resolvers) => {
  if (!json) return '(empty chart)'
  const series = objects(json.series)
  const source = (trimmed(json.tableId) && resolvers.table?.(trimmed(json.tableId))) || null
  const columnName = (id: unknown) => source?.columns.find((column) => column.id === id)?.label || '?'
  const parts = series.map(({ label, columnId, agg }) => `${textIn(label) || columnName(columnId)} (${textIn(agg) || 'sum'})`)
  const over = source ? ` over ${source.rows.length} rows of ${source.title || 'a table'}` : ''
  const head = squash(`${textIn(json.type) || 'chart'} chart${named(textIn(json.title))}: ${parts.join(', ')}${over}`)
  return lines(head, source && chartDataSummary({ ...json, series } as unknown as ChartConfig, source))
}
const gallery: Read = (widget, json, resolvers) => {
  const list = parseJson(widget.content)
  const ids = texts(Array.isArray(list) ? list : json?.fileIds)
  if (!ids.length) return '(empty gallery)'
  const files = resolvers.fileRefs?.(widget) ?? []
  const names = capped(
    files,
    MAX_FILE_REFS,
    ({ name }) => name,
    (left) => `+${left} more`,
  )
  return `Image gallery: ${plural(ids.length, 'image')}${names.length ? `: ${names.join(', ')}` : ''}`
}
const drive: Read = (widget, _, resolvers) => {
  if (!widget.content.trim()) return '(drive, no folder bound)'
  const head = `Files folder bound to this desk${widget.title && `: ${widget.title}`}`
  const files = resolvers.fileRefs?.(widget) ?? null
  if (!files) return head
  if (!files.length) return `${head} — empty.`
  const line = ({ name, mimeType }: (typeof files)[number]) => `- ${name}${mimeType ? ` (${mimeType})` : ''}`
  return lines(`${head}:`, ...capped(files, MAX_FILE_REFS, line, (left) => `(+${left} more files)`))
}
const taskList: Read = (widget, json, resolvers) => {
  const own = ownTaskItems(widget.content)
  if (own) return own.length ? `Task list:\n${taskChecklist(own)}` : 'Task list: no tasks yet.'
  const bits = [
    json?.scope && `scope ${json.scope}`,
    json?.filter && `filter ${json.filter}`,
    json?.group && json.group !== 'none' && `grouped by ${json.group}`,
    json?.ranked && 'most pressing first',
  ].filter((bit) => bit)
  const where = json?.scope === 'all' ? 'the whole workspace' : "this desk's"
  const head = `Task list of ${where} tasks${bits.length ? ` (${bits.join(', ')})` : ''}`
  const tasks = resolvers.tasks?.(widget) ?? null
  if (!tasks) return head
  return tasks.length ? `${head}:\n${taskChecklist(tasks)}` : `${head}: nothing outstanding.`
}

function mailLine({ uid, fromName, fromAddress, subject, date, ...marks }: TextMail, withMarks: boolean): string {
  const bits = [!marks.seen && 'UNREAD', marks.flagged && 'flagged', marks.hasAttachments && 'attachment'].filter((bit) => bit)
  const day = date ? ` — ${dayOf(date)}` : ''
  const told = withMarks && bits.length ? ` (${bits.join(', ')})` : ''
  return `- [uid ${uid}] ${fromName || fromAddress || 'unknown sender'}: ${subject || '(no subject)'}${day}${told}`
}
const inbox: Read = (widget, json, resolvers) => {
  const rules: InboxRules | null = readInboxRules(json?.rules)
  const head = rules ? 'Inbox filtered to this desk by a saved rule' : 'Inbox (no rule set)'
  const items = resolvers.mailItems?.(widget) ?? null
  if (!items) return `${head}. (Messages not loaded, so their contents are unknown.)`
  if (!items.length) return `${head}. No messages.`
  const unread = items.filter(({ seen }) => !seen).length
  return lines(
    `${head}. ${plural(items.length, 'message')}, ${unread} unread. Subjects and senders only — bodies are not read.`,
    ...capped(
      items,
      MAX_MAIL_ITEMS,
      (item) => mailLine(item, true),
      (left) => `(+${left} more messages)`,
    ),
  )
}
const mailThread: Read = (widget, json, resolvers) => {
  const from = textIn(json?.fromName)
  const whole = json?.mode === 'thread' ? ' (the whole thread)' : ''
  const head = `Email: ${textIn(json?.subject) || 'A pinned email'}${from && ` from ${from}`}${whole}`
  const uids = Array.isArray(json?.uids) ? json.uids : []
  const items = uids.length ? (resolvers.mailItems?.(widget) ?? null) : null
  if (!items) return head
  const own = items.filter(({ uid }) => uids.includes(uid))
  if (!own.length) return `${head} — not in the local mail copy.`
  return lines(
    `${head}. Pinned to this desk. Subjects and senders only here — the full text is read when a question needs it.`,
    ...own.map((item) => mailLine(item, false)),
  )
}
const contacts: Read = (widget, json, resolvers) => {
  const group = textIn(json?.activeGroup)
  const head = `People on this desk${group && ` (group: ${group})`}`
  const people = resolvers.contacts?.(widget) ?? null
  if (!people) return head
  if (!people.length) return `${head}: none yet.`
  const line = ({ name, role, company, email, phone, tags = [] }: TextContact) => {
    const about = [role, company, email, phone].filter((part) => part).join(', ')
    return `- ${name}${about && ` — ${about}`}${tags.length ? ` [${tags.join(', ')}]` : ''}`
  }
  return lines(`${head}:`, ...capped(people, MAX_CONTACTS, line, (left) => `(+${left} more people)`))
}
/** A moment is told as the day it falls on here. */
const dueDay = (due: string) => dayOf(parseDueValue(due)?.ms ?? Number.NaN) || due.slice(0, 10)
const attention: Read = (widget, _, resolvers) => {
  const head = "This desk's attention view: what is overdue, due and waiting"
  const items = resolvers.workItems?.(widget) ?? null
  if (!items) return head
  if (!items.length) return `${head}. Nothing outstanding.`
  const line = ({ title, state, dueAt }: (typeof items)[number]) =>
    `- ${title}${state ? ` (${state})` : ''}${dueAt ? ` — due ${dueDay(dueAt)}` : ''}`
  return lines(`${head}:`, ...capped(items, MAX_WORK_ITEMS, line, (left) => `(+${left} more)`))
}
const meetingRecord: Read = ({ title, content }) =>
  content.trim() ? `Meeting record${title && `: ${title}`} (transcript stored separately)` : '(meeting record, no meeting)'

/** A stored file is known by its name; its id says nothing. */
const fileOr =
  (head: string): Read =>
  (widget, _, resolvers) => {
    const { content, title } = widget
    if (!content.trim()) return '(empty file)'
    if (!fileIdFromContent(content)) return `${head}: ${content.startsWith('data:') ? title || 'picture' : content}`
    const name = resolvers.fileRefs?.(widget)?.[0]?.name || title
    return name ? `File: ${name}` : '(file)'
  }
/** One line of its content, or a placeholder. */
const simply =
  (head: string, empty: string): Read =>
  ({ content }) =>
    content.trim() ? `${head}${content}` : empty
const fromJson =
  (key: string, head: string, empty: string, end = ''): Read =>
  (_, json) =>
    trimmed(json?.[key]) ? `${head}${trimmed(json?.[key])}${end}` : empty

const READERS: Readonly<Record<string, Read>> = {
  sticky: ownWords,
  note: ownWords,
  markdown: ownWords,
  page: richWords,
  'living-doc': richWords,
  'image-gen': imageGen,
  card,
  custom,
  'custom-block': customBlock,
  table,
  field,
  agent,
  webview: webPage,
  pdf: webPage,
  gdoc: webPage,
  gsheet: webPage,
  gslide: webPage,
  email: webPage,
  doc: officeDocument,
  sheet: officeDocument,
  slides: officeDocument,
  map: officeDocument,
  design: officeDocument,
  draw: officeDocument,
  chart,
  diagram,
  shape: ({ title }, json) => trimmed(json?.label) || (title ? `(shape: ${title})` : '(shape)'),
  mindmap,
  scratchpad: (_, json) => `(freehand drawing, ${Array.isArray(json?.strokes) ? json.strokes.length : 0} strokes)`,
  portal: fromJson('targetTaskId', '(portal to desk ', '(portal, no target)', ')'),
  'task-link': ({ content }) => (content.trim() ? `(link to task ${content.trim()})` : '(task link, no target)'),
  file: fileOr('File/link'),
  image: fileOr('File/link'),
  calculator: simply('Calculator: ', '(calculator)'),
  color: simply('Colour ', '(colour swatch)'),
  timer: (_, json) => (json ? `Timer ${shown(json.targetSec) || 0}s (${textIn(json.state) || 'idle'})` : '(timer)'),
  'voice-recorder': voice,
  'stat-card': statCard,
  metrics,
  'location-map': place,
  gallery,
  'meeting-record': meetingRecord,
  drive,
  video: fileOr('Video'),
  webhook: fromJson('url', 'Outgoing webhook to ', '(webhook, no URL set)'),
  'inbound-hook': inboundHook,
  'task-list': taskList,
  calendar(_, json) {
    const scope = trimmed(isObject(json?.filter) ? json.filter.scope : json?.scope)
    return `Calendar of what is due${scope && ` (${scope})`}`
  },
  inbox,
  contacts,
  attention,
  'mail-thread': mailThread,
  'chat-thread': fromJson('channelName', 'Chat thread: ', '(chat thread)'),
  streamdeck: streamDeck,
}

export const WEB_WIDGET_KINDS: ReadonlySet<string> = new Set(['webview', 'pdf', 'gdoc', 'gsheet', 'gslide', 'email'])
export const DOC_WIDGET_KINDS: ReadonlySet<string> = new Set(['doc', 'sheet', 'slides', 'map', 'design', 'draw'])

export function widgetToText(widget: WidgetSource, resolvers: WidgetTextResolvers = {}): WidgetText {
  const { kind, content } = widget
  const title = widget.title ?? ''
  const json = parseJson(content)
  const read = Object.hasOwn(READERS, kind) ? READERS[kind] : undefined
  const text = read ? read({ ...widget, title }, isObject(json) ? json : null, resolvers) : title ? `(${kind}: ${title})` : `(${kind})`
  const hasSource = content && (WEB_WIDGET_KINDS.has(kind) || kind === 'video')
  return hasSource ? { kind, title, text, source: content } : { kind, title, text }
}

/** The text of a widget that lives in Files. */
export function widgetFileBodyToText(stored: unknown, title = '', resolvers: WidgetTextResolvers = {}): string {
  const body = typeof stored === 'string' ? parseJson(stored) : stored
  if (!isObject(body) || typeof body.kind !== 'string') return ''
  const widget = { id: '', taskId: '', kind: body.kind, title, content: textIn(body.content) }
  return widgetToText(widget, resolvers).text.trim().slice(0, WIDGET_FILE_MOST)
}
