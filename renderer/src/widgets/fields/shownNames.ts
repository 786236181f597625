// What the chips of a cell say, for whoever takes the cell along as a text.
import { recordText } from '../../../../shared/cells/recordText.ts'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { useFileRecords } from './fileRecords.ts'

export function shownName({ type, config }: TableColumn, id: string): string | undefined {
  if (type === 'doc-ref') return useDocumentsStore.getState().list.find((one) => one.id === id)?.title
  if (type === 'attachment') return useFileRecords.getState().files[id]?.originalName
  const { tables, rows } = useTableStore.getState()
  const table = config.tableId ? tables[config.tableId] : undefined
  const row = table && rows[table.id]?.find((one) => one.id === id)
  return row && recordText(table, row, config.displayColumnId)
}
