// The names of a chart's groups.

import { cellDay, formatDateCell } from '../cells/cellDates.ts'
import { cellDisplayText, valueInWords } from '../cells/cellText.ts'
import type { TableColumn } from '../records/table.ts'
import { cellToLabel, NO_VALUE } from './chartData.ts'

/** What a group of rows is called: as the cell reads. */
export function groupLabeller(columns: readonly TableColumn[]) {
  const byId = new Map(columns.map((column) => [column.id, column]))
  // Writing a date takes longer than finding it again.
  const days = new Map<unknown, string>()
  return (columnId: string, value: unknown): string => {
    const column = byId.get(columnId)
    if (column?.type === 'date') {
      const label = days.get(value) ?? (formatDateCell({ config: {} }, cellDay(column, value)) || NO_VALUE)
      days.set(value, label)
      return label
    }
    // A box that nobody has touched is not ticked either.
    if (column?.type === 'checkbox') return valueInWords(column, value)
    const isSelect = column?.type === 'single-select' || column?.type === 'multi-select'
    return column && isSelect ? cellDisplayText(column, value) || NO_VALUE : cellToLabel(value)
  }
}
