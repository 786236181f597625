// The answers, as rows: the newest below, where the list opens.
import { useEffect, useRef, useState } from 'react'
import { readableCellValue } from '../../../../shared/cellValues.ts'
import type { TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { formatFullDay, formatFullMoment } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Table } from '../../lib/kit/Table.tsx'
import { openTable } from '../lib/openMade.ts'
import styles from './Form.module.css'

const ROWS_AT_ONCE = 500

function textOf(column: TableColumn, value: unknown): string {
  if (value === null || value === undefined || value === '') return ''
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  if (column.type === 'date' && typeof value === 'number') return column.config.withTime ? formatFullMoment(value) : formatFullDay(value)
  const readable = readableCellValue(column, value)
  return Array.isArray(readable) ? readable.join(', ') : String(readable ?? '')
}

interface ResponsesProps {
  tableId: string
  columns: readonly TableColumn[]
  rows: readonly TableRow[]
}

export function Responses({ tableId, columns, rows }: ResponsesProps) {
  const [most, setMost] = useState(ROWS_AT_ONCE)
  const list = useRef<HTMLElement>(null)
  const newest = rows.at(-1)?.id
  useEffect(() => {
    if (newest) list.current?.scrollTo({ top: list.current.scrollHeight })
  }, [newest])
  if (!rows.length) return <p className={styles.nothing}>No responses yet. They appear here, and as rows in this form's table.</p>
  const shown = rows.slice(-most)
  return (
    <>
      <p className={styles.over}>
        <span>{shown.length < rows.length && `The last ${shown.length} of ${rows.length} responses.`}</span>
        {shown.length < rows.length && (
          <Button small tone="plain" onClick={() => setMost(most + ROWS_AT_ONCE)}>
            Show older
          </Button>
        )}
        <Button small icon="table_chart" onClick={() => void openTable(tableId)}>
          Open as a table
        </Button>
      </p>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a list that scrolls is reached by keys */}
      <section ref={list} className={styles.responses} aria-label="Responses" tabIndex={0}>
        <Table>
          <thead>
            <tr>
              {columns.map(({ id, label }) => (
                <th key={id}>{label}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {shown.map(({ id, cells }) => (
              <tr key={id}>
                {columns.map((column) => (
                  <td key={column.id}>{textOf(column, cells[column.id])}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </Table>
      </section>
    </>
  )
}
