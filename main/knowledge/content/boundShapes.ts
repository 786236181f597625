// Shapes of a diagram that stand for the rows of a table: in the diagram's file they keep the words of the day they were made.
import { valueInWords } from '../../../shared/cells/cellText.ts'
import { isObject } from '../../../shared/records/common.ts'
import type { Table, TableRow } from '../../../shared/records/table.ts'
import { getRow, getTable } from '../../db/tables.ts'

type Fields = Record<string, unknown>

function rowOf(source: unknown): { table: Table; row: TableRow } | null {
  if (!isObject(source) || source.kind !== 'table' || typeof source.tableId !== 'string' || typeof source.rowId !== 'string') return null
  const [table, row] = [getTable(source.tableId), getRow(source.tableId, source.rowId)]
  return table && row && { table, row }
}

function labelOf({ labelTemplate, fields }: Fields, { table, row }: { table: Table; row: TableRow }): string {
  const { columns } = table.schema
  const said = (column: (typeof columns)[number]) => valueInWords(column, row.cells[column.id])
  const named = (name: string) => columns.find(({ label }) => label.trim().toLowerCase() === name.trim().toLowerCase())
  const filled =
    typeof labelTemplate === 'string' &&
    labelTemplate.replace(/\{([^{}]*)\}/g, (whole, name: string) => {
      const column = named(name)
      return column ? said(column) : whole
    })
  const own = filled || (columns[0] ? said(columns[0]) : '')
  const shown = Array.isArray(fields) ? columns.filter(({ id }) => fields.includes(id)) : []
  return [own, ...shown.map((column) => `${column.label}: ${said(column)}`)].join(' ')
}

const nodesToday = (nodes: unknown): unknown =>
  Array.isArray(nodes)
    ? nodes.map((node: unknown) => {
        const binding = isObject(node) && isObject(node.binding) ? node.binding : null
        const found = binding && rowOf(binding.source)
        return found && isObject(node) ? { ...node, label: labelOf(binding, found) } : node
      })
    : nodes

/** The body of a diagram with the words that its tables have now. */
export function diagramToday(body: unknown): unknown {
  if (!isObject(body)) return body
  const pages = Array.isArray(body.pages)
    ? body.pages.map((page: unknown) => (isObject(page) ? { ...page, nodes: nodesToday(page.nodes) } : page))
    : body.pages
  return { ...body, nodes: nodesToday(body.nodes), pages }
}
