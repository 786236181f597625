// Tables for the tools of outside agents. Their store tells the windows of every change.
import type { Table } from '../../../shared/records/table.ts'
import { fileOfTable } from '../../db/tableFiles.ts'
import {
  createRow,
  createRows,
  createTable,
  getTable as findTable,
  getRow,
  listRows,
  listTables,
  updateRow,
  updateTable,
} from '../../db/tables.ts'
import { tellWritten } from './notices.ts'
import { isOwn } from './own.ts'

export { createRow, createRows, createTable, getRow, listRows, listTables, updateRow, updateTable }

/** For a table on no desk: from Files people open it and put it on one. */
export function fileTable(id: string): void {
  fileOfTable(id)
  tellWritten('documents')
}

export const getTable = (id: string): Table | null => (isOwn('zv_tables', id) ? findTable(id) : null)
