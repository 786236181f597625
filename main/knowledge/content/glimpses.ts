// The first rows of a table, the first lines of a document, the bars of a chart: what small pictures of widgets show.
import { formatDateCell } from '../../../shared/cells/cellDates.ts'
import { numberInWords } from '../../../shared/cells/cellText.ts'
import { readableCellValue } from '../../../shared/cellValues.ts'
import { computeChartData, seriesKey } from '../../../shared/charts/chartData.ts'
import { groupLabeller } from '../../../shared/charts/groupLabels.ts'
import { docBodyToText, tabsOf } from '../../../shared/contentText/documentText.ts'
import { tiptapToText } from '../../../shared/contentText/plainText.ts'
import type { WidgetSource } from '../../../shared/contentText/resolvers.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { Glimpse, GlimpseBox, GlimpseQuestion } from '../../../shared/records/glimpse.ts'
import { CHART_TYPES, type ChartConfig, type ChartSeries } from '../../../shared/records/table.ts'
import { regionOf } from '../../../shared/sheets/region.ts'
import { selectEntries } from '../../db/fileEntries.ts'
import { getNode } from '../../db/nodes.ts'
import { listNamedRows, withNames } from '../../db/references.ts'
import { getTable, listRows } from '../../db/tables.ts'
import { listWidgetsByTask } from '../../db/widgets.ts'
import { mainWidgetResolvers } from './resolvers.ts'
import { shortDocument } from './shortDocument.ts'

const MOST_ROWS = 14
const MOST_COLUMNS = 7
const MOST_LINES = 18
const LONGEST_LINE = 160
const MOST_BARS = 12
const MOST_BOXES = 60
/** A chart over more rows than this is drawn from its first ones: a picture as large as a thumb shows no difference. */
const MOST_CHARTED_ROWS = 2000

type Fields = Record<string, unknown>
const objects = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isObject) : [])
const cut = (text: string) => text.replace(/\s+/g, ' ').trim().slice(0, LONGEST_LINE)
const shown = (value: unknown): string => {
  const parts = [value]
    .flat()
    .map((part) => (typeof part === 'string' || typeof part === 'number' ? String(part) : part === true ? '✓' : ''))
  return cut(parts.filter((part) => part).join(', '))
}
const listOf = (items: Extract<Glimpse, { form: 'list' }>['items']): Glimpse | null =>
  items.length ? { form: 'list', items: items.slice(0, MOST_LINES).map((item) => ({ ...item, text: cut(item.text) })) } : null
const textOf = (lines: { text: string; isHead?: boolean }[]): Glimpse | null => {
  const said = lines.map((line) => ({ ...line, text: cut(line.text) })).filter(({ text }) => text)
  return said.length ? { form: 'text', lines: said.slice(0, MOST_LINES) } : null
}

function tableGlimpse(tableId: string): Glimpse | null {
  const table = getTable(tableId)
  if (!table) return null
  const columns = table.schema.columns.slice(0, MOST_COLUMNS)
  const written = (column: (typeof columns)[number], value: unknown) => {
    if (column.type === 'date') return formatDateCell(column, value)
    const text = shown(readableCellValue(column, value))
    return text && column.type === 'number' ? numberInWords(value, column.config, regionOf()) : text
  }
  const named = withNames(columns)
  const rows = listRows(tableId, MOST_ROWS)
    .map(({ cells }) => named(cells))
    .map((cells) => columns.map((column) => written(column, cells[column.id])))
  const figures = columns.flatMap(({ type }, at) => (type === 'number' ? [at] : []))
  return { form: 'grid', head: columns.map(({ label }) => cut(label)), rows, figures }
}

function chartGlimpse(content: string): Glimpse | null {
  const stored = parseJson(content)
  if (!isObject(stored) || typeof stored.tableId !== 'string') return null
  const table = getTable(stored.tableId)
  const type = CHART_TYPES.find((one) => one === stored.type) ?? 'bar'
  if (!table) return null
  const config: ChartConfig = {
    tableId: table.id,
    type,
    xColumnId: typeof stored.xColumnId === 'string' ? stored.xColumnId : null,
    series: objects(stored.series) as unknown as ChartSeries[],
  }
  const { columns } = table.schema
  const { data, kpi } = computeChartData(config, listNamedRows(table.id, MOST_CHARTED_ROWS), columns, groupLabeller(columns))
  const [first] = config.series
  if (type === 'kpi') return typeof kpi === 'number' ? { form: 'chart', type, values: [kpi], labels: [] } : null
  if (!first) return null
  const points = data.slice(0, MOST_BARS)
  const key = seriesKey(first, 0)
  const values = points.map((point) => Number(point[key]) || 0)
  return values.length ? { form: 'chart', type, values, labels: points.map(({ x }) => cut(x)) } : null
}

function writtenGlimpse(body: Fields): Glimpse | null {
  const tree = isObject(body.doc) ? body.doc : body
  const lines = objects(tree.content)
    .slice(0, MOST_LINES)
    .flatMap((block) => {
      const isHead = block.type === 'heading'
      return tiptapToText(block)
        .split('\n')
        .map((text) => ({ text, isHead }))
    })
  return textOf(lines)
}

function sheetGlimpse(body: Fields): Glimpse | null {
  const [tab] = tabsOf(body)
  const rows = Array.isArray(tab?.rows) ? tab.rows.slice(0, MOST_ROWS) : []
  // A formula's result is known to the open sheet alone.
  const cell = (value: unknown) => (typeof value === 'string' && value.startsWith('=') ? '' : shown(value))
  const read = rows.map((row: unknown) => (Array.isArray(row) ? row.slice(0, MOST_COLUMNS).map(cell) : []))
  return read.some((row) => row.some((text) => text)) ? { form: 'grid', head: [], rows: read, figures: [] } : null
}

function slidesGlimpse(body: Fields): Glimpse | null {
  const [first] = objects(body.slides)
  const texts = objects(first?.elements).filter(({ type }) => type === 'text')
  const wordsOf = ({ paragraphs }: Fields) =>
    objects(paragraphs).map(({ runs }) =>
      objects(runs)
        .map(({ text }) => (typeof text === 'string' ? text : ''))
        .join(''),
    )
  return textOf(texts.flatMap((element, at) => wordsOf(element).map((text) => ({ text, isHead: at === 0 }))))
}

const NODE = { width: 160, height: 64 }
function mapGlimpse(body: Fields): Glimpse | null {
  const nodes = objects(body.nodes).slice(0, MOST_BOXES)
  const boxes = new Map<unknown, GlimpseBox>()
  for (const { id, x, y, width, height, label, color } of nodes) {
    if (typeof x !== 'number' || typeof y !== 'number') continue
    boxes.set(id, {
      x,
      y,
      width: typeof width === 'number' ? width : NODE.width,
      height: typeof height === 'number' ? height : NODE.height,
      label: shown(label),
      ...(typeof color === 'string' && { color }),
    })
  }
  const lines = objects(body.edges).flatMap(({ source, target }): [number, number, number, number][] => {
    const from = boxes.get(source)
    const to = boxes.get(target)
    return from && to ? [[from.x + from.width / 2, from.y + from.height / 2, to.x + to.width / 2, to.y + to.height / 2]] : []
  })
  return boxes.size ? { form: 'boxes', boxes: [...boxes.values()], lines } : null
}

function documentGlimpse(documentId: string): Glimpse | null {
  const document = shortDocument(documentId)
  if (!document || !isObject(document.body)) return null
  const { docType, body } = document
  if (docType === 'doc') return writtenGlimpse(body)
  if (docType === 'sheet') return sheetGlimpse(body)
  if (docType === 'slides') return slidesGlimpse(body)
  if (docType === 'map') return mapGlimpse(body)
  return textOf(
    docBodyToText(docType, body)
      .split('\n')
      .map((text) => ({ text })),
  )
}

const asSource = (question: GlimpseQuestion): WidgetSource => ({ ...question, title: '' })
const desk = (id: string) => {
  const node = id ? getNode(id) : null
  return node && !node.trashedAt ? node : null
}

const READERS: Readonly<Record<string, (question: GlimpseQuestion) => Glimpse | null>> = {
  table: ({ content }) => tableGlimpse(content.trim()),
  chart: ({ content }) => chartGlimpse(content),
  'task-list': (question) =>
    listOf((mainWidgetResolvers().tasks?.(asSource(question)) ?? []).map(({ title, done }) => ({ text: title, done }))),
  attention: (question) =>
    listOf((mainWidgetResolvers().workItems?.(asSource(question)) ?? []).map(({ title }) => ({ text: title, done: false }))),
  inbox: (question) =>
    listOf(
      (mainWidgetResolvers().mailItems?.(asSource(question)) ?? []).map(({ fromName, fromAddress, subject }) => ({
        text: fromName || fromAddress,
        side: cut(subject),
      })),
    ),
  contacts: (question) =>
    listOf(
      (mainWidgetResolvers().contacts?.(asSource(question)) ?? []).map(({ name, role, company }) => ({
        text: name,
        side: role || company || '',
      })),
    ),
  drive({ content }) {
    const folder = content.trim()
    if (!folder) return null
    const place = folder === '/' ? 'e.parent_id IS NULL' : 'e.parent_id = ?'
    const entries = selectEntries(`${place} LIMIT ${MOST_LINES}`, ...(folder === '/' ? [] : [folder]))
    return listOf(entries.map(({ name }) => ({ text: name })))
  },
  portal({ content }) {
    const stored = parseJson(content)
    const target = desk(isObject(stored) && typeof stored.targetTaskId === 'string' ? stored.targetTaskId : '')
    if (!target) return null
    const names = listWidgetsByTask(target.id).flatMap(({ title, archived }) => (archived || !title.trim() ? [] : [{ text: title }]))
    return textOf([{ text: target.title || 'Untitled desk', isHead: true }, ...names])
  },
  'task-link'({ content }) {
    const target = desk(content.trim())
    return target && textOf([{ text: target.title || 'Untitled desk', isHead: true }])
  },
}

const DOCUMENTS: ReadonlySet<string> = new Set(['doc', 'sheet', 'slides', 'map', 'design', 'draw'])

/** Null when there is nothing to be seen, or when what the widget names is gone. */
export function readGlimpse(question: GlimpseQuestion): Glimpse | null {
  if (DOCUMENTS.has(question.kind)) return documentGlimpse(question.content.trim())
  return READERS[question.kind]?.(question) ?? null
}
