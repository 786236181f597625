// What a custom widget may read: the widgets wired into it and the things its description mentions.
import { readableCellValue } from '../../../shared/cellValues.ts'
import { contentToPlainText, isPlaceholderText } from '../../../shared/contentText/plainText.ts'
import { widgetToText } from '../../../shared/contentText/widgetText.ts'
import { extractMentions } from '../../../shared/mentions/extractMentions.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { WidgetActionScope, WidgetInput } from '../../../shared/records/customWidget.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { withNames } from '../../db/references.ts'
import { sql } from '../../db/statements.ts'
import { getTable, listRows } from '../../db/tables.ts'
import { widgetTrashTime } from '../../db/widgetRecords.ts'
import { getWidget } from '../../db/widgets.ts'
import { isMentionForAll, isReadForAll, namesForAllIn, readFor } from './forAll.ts'
import { resolveMentions } from './mentions.ts'
import { mainWidgetResolvers } from './resolvers.ts'

const MAX_INPUTS = 12
const MAX_ROWS = 500
const MAX_TEXT = 20_000

export function widgetToInput({ id, kind, title, content }: Widget, via: WidgetInput['via']): WidgetInput {
  const table = kind === 'table' ? getTable(content.trim()) : null
  if (!table) return { id, kind, title, text: contentToPlainText(content).slice(0, MAX_TEXT), via }
  const all = listRows(table.id)
  const rows = all.slice(0, MAX_ROWS).map((row) => ({ id: row.id, cells: row.cells as Record<string, unknown> }))
  const named = withNames(table.schema.columns, namesForAllIn(table.id))
  const line = (row: (typeof rows)[number]) => {
    const cells = named(row.cells)
    return table.schema.columns
      .map((column) => readableCellValue(column, cells[column.id]))
      .map((value) => (typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? '')))
      .filter((text) => text)
      .join(' · ')
  }
  return {
    id,
    kind,
    title: title || table.title || 'Table',
    text: [table.title, ...rows.map(line)].join('\n').slice(0, MAX_TEXT),
    via,
    table: {
      id: table.id,
      columns: table.schema.columns.map((column) => ({ id: column.id, label: column.label || column.id, type: column.type })),
      rows,
      rowCount: all.length,
      truncated: all.length > rows.length,
    },
  }
}

/** Neither archived nor in the trash. */
export function liveWidget(id: string): Widget[] {
  const widget = getWidget(id)
  return widget && !widget.archived && widgetTrashTime(id) === null ? [widget] : []
}

/** What a wire takes along of the widget; nothing when it shows nothing, or what is not for all on its desk. */
export function wiredText(widgetId: string): string {
  const [widget] = liveWidget(widgetId).filter(isReadForAll)
  const text = widget ? widgetToText(widget, mainWidgetResolvers()).text : ''
  return isPlaceholderText(text) ? '' : text
}

export function wiredInputs(widgetId: string): WidgetInput[] {
  return sql<[string], { id: string }>(
    'SELECT source_widget_id AS id FROM widget_links WHERE target_widget_id = ? AND coalesce(enabled, 1) = 1 ORDER BY created_at, rowid',
  )
    .all(widgetId)
    .flatMap(({ id }) => liveWidget(id))
    .filter(isReadForAll)
    .slice(0, MAX_INPUTS)
    .map((widget) => widgetToInput(widget, 'wire'))
}

export async function mentionedInputs(widgetId: string): Promise<WidgetInput[]> {
  const widget = getWidget(widgetId)
  const body = parseJson(widget?.content)
  if (!widget || !isObject(body) || typeof body.spec !== 'string') return []
  const mentions = extractMentions(body.spec)
    .slice(0, MAX_INPUTS)
    .filter((mention) => isMentionForAll(widget.taskId, mention))
  const widgets = mentions.filter(({ kind }) => kind === 'widget').flatMap(({ id }) => liveWidget(id))
  const others = await resolveMentions(
    mentions.filter(({ kind }) => kind !== 'widget'),
    readFor(widget.taskId),
  )
  return [
    ...widgets.map((mentioned) => widgetToInput(mentioned, 'mention')),
    ...others.flatMap(({ ref, kindLabel, text }): WidgetInput[] =>
      text ? [{ id: ref.id, kind: ref.kind, title: ref.title || kindLabel, text: text.slice(0, MAX_TEXT), via: 'mention' }] : [],
    ),
  ]
}

export async function resolveWidgetInputs(widgetId: string): Promise<WidgetInput[]> {
  const inputs = new Map<string, WidgetInput>()
  for (const input of [...wiredInputs(widgetId), ...(await mentionedInputs(widgetId))])
    if (!inputs.has(input.id)) inputs.set(input.id, input)
  return [...inputs.values()].slice(0, MAX_INPUTS)
}

/** All that the widget's own AI may change. Ids that a model names count for nothing. */
export async function widgetActionScope(widgetId: string): Promise<WidgetActionScope> {
  const inputs = await resolveWidgetInputs(widgetId)
  return {
    tableIds: inputs.flatMap(({ table }) => (table ? [table.id] : [])),
    taskIds: inputs.filter(({ kind }) => kind === 'desk' || kind === 'task').map(({ id }) => id),
    deskId: getWidget(widgetId)?.taskId ?? null,
  }
}
