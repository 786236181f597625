// Tables, task lists, charts and mind maps as a few lines of text.
import { filledRows } from '../cells/filledRows.ts'
import { readableCellValue } from '../cellValues.ts'
import { computeChartData, seriesKey, seriesLabel } from '../charts/chartData.ts'
import { groupLabeller } from '../charts/groupLabels.ts'
import { isObject } from '../records/common.ts'
import type { ChartConfig, ColumnConfig, FieldType, TableColumn } from '../records/table.ts'
import { dayOf, plural } from './plainText.ts'

export const MAX_TABLE_ROWS = 40
const MAX_TASKS = 80
const MAX_MINDMAP_NODES = 200

export interface TextTable {
  title: string
  columns: readonly { id: string; label: string; type?: string; config?: ColumnConfig }[]
  rows: readonly Record<string, unknown>[]
}
export interface TextTask {
  title: string
  done: boolean
  dueAt: number | null
  status: string | null
}

/** The lines up to `most`, then how many are missing. */
export function capped<T>(items: readonly T[], most: number, line: (item: T) => string, rest: (left: number) => string): string[] {
  const lines = items.slice(0, most).map(line)
  return items.length > most ? [...lines, rest(items.length - most)] : lines
}

const written = (value: unknown): string => (typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? ''))
export const mdCell = (value: unknown): string =>
  (Array.isArray(value) ? value.map(written).join(', ') : written(value))
    .replace(/\r\n|\r|\n/g, ' ')
    .replaceAll('|', '\\|')
    .trim()

export function tableToMarkdownText({ title, columns, rows: all }: TextTable): string {
  const head = title ? `Table "${title}"` : 'Table'
  if (!columns.length) return `${head} (no columns yet)`
  const line = (cells: string[]) => `| ${cells.join(' | ')} |`
  const rows = filledRows(
    all.map((cells) => ({ cells })),
    columns,
  )
  return [
    `${head}, ${plural(rows.length, 'row')}:`,
    line(columns.map(({ label }) => mdCell(label))),
    line(columns.map(() => '---')),
    ...capped(
      rows,
      MAX_TABLE_ROWS,
      ({ cells }) => line(columns.map((column) => mdCell(readableCellValue(column, cells[column.id])))),
      (left) => `(+${left} more rows)`,
    ),
  ].join('\n')
}

export function taskChecklist(items: readonly TextTask[]): string {
  const open = items.filter(({ done }) => !done)
  const done = items.filter((item) => item.done)
  const line = ({ title, done, dueAt, status }: TextTask) => {
    const bits = [dueAt === null ? '' : `due ${dayOf(dueAt)}`, status && status !== 'open' && status !== 'done' ? status : ''].filter(
      (bit) => bit,
    )
    return `- [${done ? 'x' : ' '}] ${title.trim()}${bits.length ? ` (${bits.join(', ')})` : ''}`
  }
  return [`${open.length} open, ${done.length} done`, ...capped([...open, ...done], MAX_TASKS, line, (left) => `(+${left} more)`)].join(
    '\n',
  )
}

export const columnsOf = ({ columns }: Pick<TextTable, 'columns'>): TableColumn[] =>
  columns.map(({ id, label, type = 'text-short', config = {} }) => ({ id, label, type: type as FieldType, config }))

const rounded = (value: unknown): string =>
  typeof value === 'number' && Number.isFinite(value) ? String(Math.round(value * 100) / 100) : 'n/a'

export function chartDataSummary(config: ChartConfig, table: Omit<TextTable, 'title'>): string {
  try {
    const columns = columnsOf(table)
    const rows = table.rows.map((cells, at) => ({ id: String(at), cells }))
    const { data, kpi, empty } = computeChartData(config, rows, columns, groupLabeller(columns))
    if (empty) return 'No data yet.'
    const [first] = config.series
    if (config.type === 'kpi') return first ? `${seriesLabel(first, columns)}: ${rounded(kpi)}` : ''
    const value = (point: (typeof data)[number]) =>
      config.series.map((series, at) => `${seriesLabel(series, columns)} ${rounded(point[seriesKey(series, at)])}`).join(', ')
    return data
      .slice(0, MAX_TABLE_ROWS)
      .map((point) => `${point.x}: ${value(point)}`)
      .join('\n')
  } catch {
    return ''
  }
}

/** A node without a label adds neither a line nor a level. */
export function mindmapOutline(root: unknown): string {
  const lines: string[] = []
  const walk = (node: unknown, depth: number): void => {
    if (!isObject(node) || lines.length >= MAX_MINDMAP_NODES) return
    const label = typeof node.label === 'string' ? node.label.trim() : ''
    if (label) lines.push(`${'  '.repeat(depth)}- ${label}`)
    if (Array.isArray(node.children)) for (const child of node.children) walk(child, label ? depth + 1 : depth)
  }
  walk(root, 0)
  return lines.join('\n')
}
