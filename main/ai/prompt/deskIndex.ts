// A desk as the model reads it: its fields, a line for each widget, and what is wired to what.
import type { AiPurpose } from '../../../shared/ai/features.ts'
import { readableCellValue } from '../../../shared/cellValues.ts'
import { widgetToText } from '../../../shared/contentText/widgetText.ts'
import { cutText } from '../../../shared/cutText.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { fromWidgetFileRef } from '../../../shared/widgetFiles.ts'
import { getNode } from '../../db/nodeRecords.ts'
import { sql } from '../../db/statements.ts'
import { getTable } from '../../db/tables.ts'
import { listLinksByTask } from '../../db/widgetLinks.ts'
import { listWidgetsByTask } from '../../db/widgets.ts'
import { mainWidgetResolvers } from '../../knowledge/content/index.ts'
import type { CutCount } from './cuts.ts'
import { deskTasks } from './deskTasks.ts'
import { localPromptWindowFor } from './localWindow.ts'
import { asMaterial, asOneLine } from './material.ts'
import { promptSize } from './promptSize.ts'

export const DESK_INDEX_WIDGET_CAP = 40
export const DESK_INDEX_CONTENT_CAP = 600
export const DESK_INDEX_LIST_CAP = 1800
export interface DeskIndexCaps {
  content: number
  list: number
  widgets: number
}
export const DESK_INDEX_DEFAULT_CAPS: DeskIndexCaps = {
  content: DESK_INDEX_CONTENT_CAP,
  list: DESK_INDEX_LIST_CAP,
  widgets: DESK_INDEX_WIDGET_CAP,
}
export interface DeskIndex extends CutCount {
  text: string
}

export const LIST_SHAPED_KINDS: ReadonlySet<string> = new Set(['inbox', 'contacts', 'attention', 'table', 'drive', 'gallery'])
const CONTENT_LADDER = [400, 300, 200, 120, 60, 0]
const MAX_LINKS = 20
/** Of each table, with their ids. */
export const SHOWN_ROWS = 8
const ROW_LABEL = 24

const widgetWord = (count: number) => (count === 1 ? 'work widget' : 'work widgets')

// ── reading, once a call ─────────────────────────────────────────────────────

interface ReadWidget {
  id: string
  head: string
  text: string
  isList: boolean
  /** Lines that are never cut. */
  details: string[]
}

function tableDetails(tableId: string): string[] {
  const table = tableId ? getTable(tableId) : null
  if (!table) return []
  const { columns } = table.schema
  const [first] = columns
  const rows = sql<[string, number], { id: string; cells: string }>(
    'SELECT id, cells_json AS cells FROM zv_rows WHERE table_id = ? AND trashed_at IS NULL ORDER BY sort_order, created_at, rowid LIMIT ?',
  ).all(table.id, SHOWN_ROWS)
  const shown = rows.map(({ id, cells }) => {
    const values = parseJson(cells)
    const value = first && isObject(values) ? readableCellValue(first, values[first.id]) : ''
    return `${id}="${cutText(asOneLine(value == null ? '' : String(value)), ROW_LABEL)}"`
  })
  return [
    `    tableId=${table.id} columns=[${columns.map(({ id, label, type }) => `${id}:${asOneLine(label)}(${type})`).join(', ')}]`,
    ...(shown.length ? [`    rowIds: ${shown.join(', ')}`] : []),
  ]
}
function fieldDetails(content: string): string[] {
  const stored = parseJson(content)
  const definition = isObject(stored) ? stored.def : null
  if (!isObject(definition)) return []
  const type = typeof definition.type === 'string' && definition.type ? definition.type : '?'
  return [`    field type=${type} label="${typeof definition.label === 'string' ? asOneLine(definition.label) : ''}"`]
}

/** What such a widget holds is only an id. */
function placeDetails(id: string): string[] {
  const place = id ? getNode(id) : null
  return place ? [`    leads to "${asOneLine(place.title) || 'Untitled'}"`] : []
}
function detailsOf({ kind, content }: Widget): string[] {
  if (kind === 'table') return tableDetails(content)
  if (kind === 'field') return fieldDetails(content)
  if (kind === 'task-link') return placeDetails(content.trim())
  const stored = kind === 'portal' ? parseJson(content) : null
  return isObject(stored) && typeof stored.targetTaskId === 'string' ? placeDetails(stored.targetTaskId) : []
}

function readWidget(widget: Widget, resolvers: ReturnType<typeof mainWidgetResolvers>): ReadWidget {
  const { id, kind, title, syncGroupId } = widget
  const isList = LIST_SHAPED_KINDS.has(kind)
  const file = fromWidgetFileRef(syncGroupId)
  const name = title ? ` "${asOneLine(title)}"` : ' '
  const head = `- id=${id} kind=${kind}${file ? ` file=${file}` : ''}${name}`
  try {
    const { text } = widgetToText(widget, resolvers)
    const details = detailsOf(widget)
    return { id, head, text: isList ? asMaterial(text.replace(/[ \t]+/g, ' ').trim()) : asOneLine(text), isList, details }
  } catch (error) {
    // One unreadable widget must not hide the desk.
    console.error(`[desk-index] a ${kind} could not be read:`, error)
    return { id, head, text: '', isList, details: [] }
  }
}
const readWidgets = (widgets: readonly Widget[]): ReadWidget[] => {
  const resolvers = mainWidgetResolvers()
  return widgets.slice(0, DESK_INDEX_WIDGET_CAP).map((widget) => readWidget(widget, resolvers))
}

// ── writing ──────────────────────────────────────────────────────────────────

const NONE: ReadonlySet<string> = new Set()
/** `elsewhere`: widgets whose text stands in another part of the prompt. */
function renderWidgets(read: readonly ReadWidget[], total: number, caps: DeskIndexCaps, elsewhere = NONE): DeskIndex {
  if (!total) return { text: '(no work widgets on the canvas yet)', total: 0, shortened: 0, omitted: 0 }
  const listed = read.slice(0, caps.widgets)
  let shortened = 0
  const lines = listed.flatMap(({ id, head, text, isList, details }) => {
    if (elsewhere.has(id) && text) return [`${head}: (its text stands below)`, ...details]
    const full = isList ? DESK_INDEX_LIST_CAP : DESK_INDEX_CONTENT_CAP
    const cap = Math.min(full, isList ? caps.list : caps.content)
    if (cap < full && text.length > cap) shortened++
    const shown = cutText(text, cap)
    return [`${head}${shown ? `: ${isList ? shown.replaceAll('\n', '\n      ') : shown}` : ''}`, ...details]
  })
  const omitted = read.length - listed.length
  const beyond = total - DESK_INDEX_WIDGET_CAP
  if (omitted)
    lines.push(`- (+${omitted} more ${widgetWord(omitted)} on this desk not listed — they did not fit in what the model can read at once)`)
  if (beyond > 0) lines.push(`- (+${beyond} more work widgets not listed — the desk index caps at ${DESK_INDEX_WIDGET_CAP})`)
  if (shortened) {
    const how = caps.content ? `about the first ${Math.min(caps.content, DESK_INDEX_CONTENT_CAP)} characters each` : 'titles only'
    lines.unshift(
      `(To fit what the model can read at once, the content of ${shortened} ${widgetWord(shortened)} ${shortened === 1 ? 'is' : 'are'} cut short below (${how}); the rest was not read. Say so when the answer may depend on what was cut.)`,
    )
  }
  return { text: lines.join('\n'), total, shortened, omitted }
}

export const summarizeWidgetsFit = (widgets: readonly Widget[], caps: DeskIndexCaps): DeskIndex =>
  renderWidgets(readWidgets(widgets), widgets.length, caps)
export const summarizeWidgets = (widgets: readonly Widget[]): string => summarizeWidgetsFit(widgets, DESK_INDEX_DEFAULT_CAPS).text

/** Empty when nothing is wired. */
export function summarizeLinks(taskId: string, widgets: readonly Widget[]): string {
  const links = listLinksByTask(taskId)
  if (!links.length) return ''
  const kinds = new Map(widgets.map(({ id, kind }) => [id, kind]))
  const end = (id: string) => `${id}(${kinds.get(id) ?? '?'})`
  const lines = links.slice(0, MAX_LINKS).map(({ sourceWidgetId, targetWidgetId, type, verb }) => {
    const feeds = verb ? `feeds (${asOneLine(verb)}) into` : 'transforms into'
    const relation = type === 'transform' ? feeds : type === 'mirror' ? 'mirrors into' : 'is context for'
    return `  ${end(sourceWidgetId)} ${relation} ${end(targetWidgetId)}`
  })
  if (links.length > MAX_LINKS) lines.push(`  (+${links.length - MAX_LINKS} more links)`)
  return ['Live wires between work widgets (typed relationships):', ...lines].join('\n')
}

type Render = (caps: DeskIndexCaps, elsewhere?: ReadonlySet<string>) => DeskIndex
const NO_DESK: DeskIndex = { text: '', total: 0, shortened: 0, omitted: 0 }

/** Reads the desk once; each call only cuts again. */
function readDesk(taskId: string): Render {
  const desk = getNode(taskId)
  if (desk?.kind !== 'task') return () => NO_DESK
  const widgets = listWidgetsByTask(taskId)
  const read = readWidgets(widgets)
  const links = summarizeLinks(taskId, widgets)
  const tasks = deskTasks(taskId)
  const { title, id, description, status, priority, interest, importance, estimateMinutes, extensionsMinutes } = desk
  const head = [
    `Desk: ${asOneLine(title)}`,
    `Desk id: ${id}`,
    ...(description ? [`Notes: ${asMaterial(description)}`] : []),
    `Status: ${status}`,
    `Priority/Interest/Importance: ${priority}/${interest}/${importance} (1-5)`,
    ...(estimateMinutes == null ? [] : [`Estimate: ${estimateMinutes} min (extensions: ${extensionsMinutes} min)`]),
    ...(tasks ? ['', tasks] : []),
    '',
    'Work widgets on the desk:',
  ]
  return (caps, elsewhere) => {
    const index = renderWidgets(read, widgets.length, caps, elsewhere)
    return { ...index, text: [...head, index.text, ...(links ? [links] : [])].join('\n') }
  }
}

export const taskBlockFit = (taskId: string, caps: DeskIndexCaps): DeskIndex => readDesk(taskId)(caps)
export const taskBlock = (taskId: string): string => taskBlockFit(taskId, DESK_INDEX_DEFAULT_CAPS).text

/** The largest index that takes no more room: first with shorter contents, then with titles only, then with fewer widgets. */
function largestIndex(render: Render, budget: number): DeskIndex {
  const fits = ({ text }: DeskIndex) => promptSize(text) <= budget
  for (const content of [null, ...CONTENT_LADDER]) {
    const caps = content === null ? DESK_INDEX_DEFAULT_CAPS : { content, list: 3 * content, widgets: DESK_INDEX_WIDGET_CAP }
    const index = render(caps)
    if (fits(index)) return index
  }
  let best = render({ content: 0, list: 0, widgets: 1 })
  for (let low = 1, high = DESK_INDEX_WIDGET_CAP; low <= high; ) {
    const widgets = Math.floor((low + high) / 2)
    const index = render({ content: 0, list: 0, widgets })
    if (fits(index)) {
      best = index
      low = widgets + 1
    } else high = widgets - 1
  }
  return best
}
export const fitTaskBlock = (taskId: string, budget: number): DeskIndex => largestIndex(readDesk(taskId), budget)

/** For a prompt that tries several sizes. */
export interface OpenDesk {
  whole: DeskIndex
  /** The whole, but for the text of widgets that goes along anyway. */
  without(ids: ReadonlySet<string>): string
  fit(budget: number): DeskIndex
}
export function openDeskIndex(taskId: string | null): OpenDesk {
  const render = taskId ? readDesk(taskId) : () => NO_DESK
  const without = (ids: ReadonlySet<string>) => render(DESK_INDEX_DEFAULT_CAPS, ids).text
  return { whole: render(DESK_INDEX_DEFAULT_CAPS), without, fit: (budget) => largestIndex(render, budget) }
}

/** For a call that sends the whole desk beside `otherChars` of other text. */
export function deskBlockForCall(taskId: string, purpose: AiPurpose, otherChars: number): string {
  const window = localPromptWindowFor(purpose, 1)
  return window ? fitTaskBlock(taskId, Math.max(0, window.chars - otherChars)).text : taskBlock(taskId)
}
