// Records of the workspace as text that a model reads.

import { readableCellValue } from '../../../shared/cellValues.ts'
import { docBodyToText } from '../../../shared/contentText/documentText.ts'
import { isPlaceholderText } from '../../../shared/contentText/plainText.ts'
import type { WidgetTextResolvers } from '../../../shared/contentText/resolvers.ts'
import { widgetFileBodyToText, widgetToText } from '../../../shared/contentText/widgetText.ts'
import type { DocNode } from '../../../shared/interchange/forms.ts'
import { nodesToMarkdown } from '../../../shared/interchange/markdown/write.ts'
import { isObject } from '../../../shared/records/common.ts'
import type { Document } from '../../../shared/records/document.ts'
import type { Table, TableRow } from '../../../shared/records/table.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { dueOnDay, parseDueValue } from '../../../shared/workItems/due.ts'
import type { WorkspaceDeps } from '../deps/index.ts'
import { fieldsOf, listOf, str, textsOf } from './arguments.ts'
import { RESULT_CHAR_CAP } from './results.ts'

const LAST_TIME = 8.64e15
export const iso = (ms: number | null | undefined): string => (ms && Math.abs(ms) <= LAST_TIME ? new Date(ms).toISOString() : '')
export const day = (ms: number | null | undefined): string => iso(ms).slice(0, 10)

/** Fields of one line; those without a value are left out. */
export const fields = (...parts: (string | null | undefined | false)[]): string => parts.filter((part) => part).join(' · ')
const named = (name: string, value: string | null | undefined): string => (value ? `${name}=${value}` : '')

/** The day of a task by the clock here: in UTC its end may be on the next one. */
function dueText({ kind, dueAt }: WorkItem): string | null {
  const due = kind === 'task' ? parseDueValue(dueAt) : null
  return due?.allDay ? dueOnDay(due.ms) : dueAt
}

export function workItemLine(item: WorkItem): string {
  const { id, title, workItemState, intentClass, wiUrgency, tags, wiOrigin } = item
  return fields(
    id,
    `[${workItemState ?? 'open'}] ${title}`,
    named('intent', intentClass),
    named('due', dueText(item)),
    named('urgency', wiUrgency),
    named('tags', tags),
    named('origin', wiOrigin === 'human' ? null : wiOrigin),
  )
}

export function workItemDetail(item: WorkItem): string {
  const line = (name: string, value: string | null | undefined) => (value ? `${name}: ${value}` : '')
  const lines = [
    `# ${item.title}`,
    `id: ${item.id}`,
    `state: ${item.workItemState ?? 'open'}`,
    `intent: ${item.intentClass ?? '(none)'}`,
    line('due', dueText(item)),
    line('urgency', item.wiUrgency),
    line('tags', item.tags),
    line('source', item.sourceUrl),
    line('origin', item.wiOrigin),
    line('desk', item.parentId),
  ].filter((part) => part)
  return lines.join('\n') + (item.description ? `\n\n${item.description}` : '')
}

/** A tab or a new line within a cell would move all that follows it into other columns. */
const oneCell = (text: string): string => text.replace(/[\t\r\n]+/g, ' ')

/** A sheet as it can be written back: a line of tab-separated cells for each row. */
function sheetText(body: unknown): string {
  const line = (cells: unknown) => textsOf(cells).map(oneCell).join('\t').trimEnd()
  return listOf(fieldsOf(body).sheets)
    .map(fieldsOf)
    .map(({ name, columns, rows }) => {
      const lines = [line(columns), ...listOf(rows).map(line)]
      return [`## ${String(name ?? '')}`, ...lines.slice(0, lines.findLastIndex((row) => row) + 1)].join('\n')
    })
    .join('\n\n')
}

const nodesIn = (page: unknown): DocNode[] =>
  listOf(fieldsOf(page).content).filter((node): node is DocNode => isObject(node) && !!node.type)

/** Whoever rewrites a diagram has to name its lines as well. */
function connections(body: unknown): string[] {
  const { nodes, edges } = fieldsOf(body)
  const labels = new Map(
    listOf(nodes)
      .map(fieldsOf)
      .map(({ id, label, data }) => [id, str(fieldsOf(data).label ?? label)]),
  )
  return listOf(edges)
    .map(fieldsOf)
    .flatMap(({ source, target, label, data }) => {
      const [from, to, says] = [labels.get(source), labels.get(target), str(fieldsOf(data).label ?? label)]
      return from && to ? [`${from} → ${to}${says && `: ${says}`}`] : []
    })
}

/** Written documents come as Markdown, which the tools that write read back with its headings and lists. */
export function documentToText({ docType, body }: Document, deps: WorkspaceDeps): string {
  if (docType === 'widget') {
    const kind = isObject(body) && typeof body.kind === 'string' ? body.kind : 'widget'
    return `Work widget file (${kind})\n${widgetFileBodyToText(body, '', deps.widgetResolvers())}`
  }
  if (docType === 'doc') return nodesToMarkdown(nodesIn(fieldsOf(body).doc ?? body))
  if (docType === 'sheet') return sheetText(body)
  const words = docBodyToText(docType, body, {}, RESULT_CHAR_CAP + 1)
  return docType === 'map' ? [words, ...connections(body)].join('\n') : words
}

export interface ShownWidget {
  title: string
  kind: string
  source?: string
  text: string
}
/** Null for what only lays out the desk or holds nothing yet. */
export function readWidget(widget: Widget, resolvers: WidgetTextResolvers): ShownWidget | null {
  const { title, text, source } = widgetToText(widget, resolvers)
  return isPlaceholderText(text) ? null : { title, kind: widget.kind, source, text: text.trim() }
}

function cellText(value: unknown): string {
  if (value === undefined || value === null) return ''
  return oneCell(typeof value === 'object' ? JSON.stringify(value) : String(value))
}

export const tableHead = ({ schema }: Table): string => ['row_id', ...schema.columns.map(({ label }) => oneCell(label))].join('\t')
/** Names of options and days, as the tools that write rows take them. */
export const rowLine =
  ({ schema }: Table) =>
  ({ id, cells }: TableRow): string =>
    [id, ...schema.columns.map((column) => cellText(readableCellValue(column, cells[column.id])))].join('\t')

let pausedAt = 0
const LONGEST_TURN_MS = 20
/** Long readings let others in between. */
export async function giveWay(): Promise<void> {
  if (performance.now() - pausedAt < LONGEST_TURN_MS) return
  await new Promise((next) => setImmediate(next))
  pausedAt = performance.now()
}
