import { afterAll, beforeAll, expect, test } from 'vitest'
import * as db from '../../../../main/db/tables.ts'
import { openTestDatabase, type TestDatabase } from '../../../../main/db/testing.ts'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { changeFields, removeField } from './formsStore.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
  answerCalls({ tables: { get: db.getTable, update: db.updateTable } })
})
afterAll(() => workspace.end())

test('a field comes back in its place, with its answers, and beside what was added since', async () => {
  const field = (id: string): TableColumn => ({ id, type: 'text-short', label: id, config: {} })
  const { id } = db.createTable({ schema: { columns: [field('name'), field('remarks'), field('fee')] } })
  db.createRow({ tableId: id, cells: { name: 'Nora', remarks: 'Stroke side' } })
  const fields = () =>
    db
      .getTable(id)
      ?.schema.columns.map((column) => column.id)
      .join()

  await removeField(id, field('remarks'))
  expect(fields()).toBe('name,fee')
  await changeFields(id, (columns) => [...columns, field('boat')])
  await useUndoStore.getState().undo()
  expect([fields(), db.listRows(id)[0]?.cells.remarks]).toEqual(['name,remarks,fee,boat', 'Stroke side'])
  await useUndoStore.getState().redo()
  expect(fields()).toBe('name,fee,boat')
})
