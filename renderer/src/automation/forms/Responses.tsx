// The answers, as rows.
import { readableCellValue } from '../../../../shared/cellValues.ts'
import type { TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { formatFullDay, formatFullMoment } from '../../lib/dates.ts'
import { Table } from '../../lib/kit/Table.tsx'
import styles from './Form.module.css'

const MOST_ROWS = 500

function textOf(column: TableColumn, value: unknown): string {
  if (value === null || value === undefined || value === '') return ''
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  if (column.type === 'date' && typeof value === 'number') return column.config.withTime ? formatFullMoment(value) : formatFullDay(value)
  const readable = readableCellValue(column, value)
  return Array.isArray(readable) ? readable.join(', ') : String(readable ?? '')
}

export function Responses({ columns, rows }: { columns: readonly TableColumn[]; rows: readonly TableRow[] }) {
  if (!rows.length) return <p className={styles.nothing}>No responses yet. They appear here, and as rows in this form's table.</p>
  return (
    <div className={styles.responses}>
      <Table>
        <thead>
          <tr>
            {columns.map(({ id, label }) => (
              <th key={id}>{label}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.slice(0, MOST_ROWS).map(({ id, cells }) => (
            <tr key={id}>
              {columns.map((column) => (
                <td key={column.id}>{textOf(column, cells[column.id])}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </Table>
      {rows.length > MOST_ROWS && (
        <p>
          The first {MOST_ROWS} of {rows.length} responses. All of them are in this form's table.
        </p>
      )}
    </div>
  )
}
