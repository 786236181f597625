// Tables for the tools of outside agents. Their store tells the windows of every change.
import type { Table } from '../../../shared/records/table.ts'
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
import { isOwn } from './own.ts'

export { createRow, createRows, createTable, getRow, listRows, listTables, updateRow, updateTable }

export const getTable = (id: string): Table | null => (isOwn('zv_tables', id) ? findTable(id) : null)
