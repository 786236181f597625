// What a shape shows of the table row it is bound to.
import { formatDateCell } from '../../../../shared/cells/cellDates.ts'
import { DEFAULT_NODE_COLOR, type MapBinding, type MapBindingRule, type MapNode } from '../../../../shared/diagrams/types.ts'
import type { Table, TableColumn, TableRow } from '../../../../shared/records/table.ts'

type Column = Pick<TableColumn, 'type' | 'config'>

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [value])

/** The words of rich text, which is stored as markup. */
function plainWords(text: string): string {
  if (!/[<&]/.test(text)) return text
  const { body } = new DOMParser().parseFromString(text.replace(/<\/(p|div|li|h\d)>|<br\s*\/?>/gi, '\n'), 'text/html')
  return (body.textContent ?? '').trim()
}

const asText = (value: unknown): string => {
  if (Array.isArray(value)) return value.map(String).join(', ')
  return typeof value === 'object' ? '' : String(value)
}

export function formatTableCell(value: unknown, column?: Column): string {
  if (value === undefined || value === null || value === '') return ''
  if (!column) return typeof value === 'object' ? '' : String(value)
  const { type, config } = column
  switch (type) {
    case 'single-select':
    case 'multi-select':
      return listOf(value)
        .map((one) => config.options?.find(({ id }) => id === one)?.label ?? String(one))
        .join(', ')
    case 'checkbox':
      return value ? 'Yes' : 'No'
    case 'date':
      return typeof value === 'number' ? formatDateCell({ config }, value) : String(value)
    case 'number':
      return typeof value === 'number' ? `${config.prefix ?? ''}${value}${config.suffix ?? ''}` : String(value)
    case 'relation':
    case 'attachment':
    case 'doc-ref':
      return Array.isArray(value) ? `${value.length} linked` : ''
    case 'text-rich':
      return plainWords(asText(value))
    default:
      return asText(value)
  }
}

/** The column that names the rows. */
export const primaryColumn = ({ schema }: Pick<Table, 'schema'>): TableColumn | undefined => schema.columns[0]

const numberOf = (value: unknown, text: string) => (typeof value === 'number' ? value : Number(text))

export function bindingRuleMatches(rule: MapBindingRule, table: Pick<Table, 'schema'>, row: Pick<TableRow, 'cells'>): boolean {
  const column = table.schema.columns.find(({ id }) => id === rule.columnId)
  if (!column) return false
  const cell = row.cells[column.id]
  const text = formatTableCell(cell, column)
  const wanted = rule.value ?? ''
  const [own, other] = [text.toLowerCase(), wanted.toLowerCase()]
  const [a, b] = [numberOf(cell, text), Number(wanted)]
  const compares = Number.isFinite(a) && Number.isFinite(b)
  switch (rule.op) {
    case 'empty':
      return text === ''
    case 'notEmpty':
      return text !== ''
    case 'eq':
      return own === other
    case 'neq':
      return own !== other
    case 'contains':
      return own.includes(other)
    case 'gt':
      return compares && a > b
    case 'lt':
      return compares && a < b
    case 'gte':
      return compares && a >= b
    case 'lte':
      return compares && a <= b
    default:
      return false
  }
}

export interface TableBindingView {
  label: string
  fields: { name: string; value: string }[]
  missing?: 'table' | 'row'
  rule?: MapBindingRule
}

/** `table` is null when it does not exist; undefined while nobody knows yet. */
export function resolveTableBinding(
  binding: MapBinding,
  table: Table | null | undefined,
  rows: readonly TableRow[] | undefined,
  fallback: string,
): TableBindingView {
  const { source } = binding
  const plain: TableBindingView = { label: fallback, fields: [] }
  if (source.kind !== 'table' || table === undefined) return plain
  if (table === null) return { ...plain, missing: 'table' }
  const row = rows?.find(({ id }) => id === source.rowId)
  if (!row) return rows && source.rowId !== undefined ? { ...plain, missing: 'row' } : plain
  const { columns } = table.schema
  const shown = (column: TableColumn) => formatTableCell(row.cells[column.id], column)
  const named = (name: string) => columns.find(({ label }) => label.trim().toLowerCase() === name.trim().toLowerCase())
  // Without a template the row's name; with one what it gives, even when that is nothing.
  const filled = (binding.labelTemplate || undefined)?.replace(/\{([^{}]*)\}/g, (whole, name: string) => {
    const column = named(name)
    return column ? shown(column) : whole
  })
  const primary = primaryColumn(table)
  const rule = binding.rules?.find((one) => bindingRuleMatches(one, table, row))
  return {
    label: filled ?? (primary ? shown(primary) : fallback),
    fields: (binding.fields ?? []).flatMap((id) => {
      const column = columns.find((one) => one.id === id)
      return column ? [{ name: column.label, value: shown(column) }] : []
    }),
    ...(rule && { rule }),
  }
}

/** All words in one text, for pictures that leave the application. */
export const wholeLabel = ({ label, shownFields = [] }: MapNode): string =>
  [label, ...shownFields.map(({ name, value }) => `${name}: ${value}`)].join('\n')

/** The shape as it is drawn: the row's words, and the colours of the rule that matched. */
export function boundLook(node: MapNode, { label, fields, rule }: TableBindingView): MapNode {
  const own = label === node.label && !fields.length ? node : { ...node, label, ...(fields.length && { shownFields: fields }) }
  if (!rule) return own
  const { fill, stroke, textColor, icon } = rule
  const strong = fill ? { fill, fillOpacity: Math.max(node.style?.fillOpacity ?? 0, 0.85) } : {}
  const style = { ...node.style, ...strong, ...(stroke && { stroke }), ...(textColor && { textColor }) }
  return { ...own, style, ...(icon && { icon }), color: node.color || DEFAULT_NODE_COLOR }
}
