import { afterAll, beforeAll, expect, test } from 'vitest'
import { onNotice } from '../../../../main/db/notices.ts'
import * as db from '../../../../main/db/tables.ts'
import { openTestDatabase, type TestDatabase } from '../../../../main/db/testing.ts'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { answerCalls, type FakeCore } from '../api/fakeApi.ts'
import { asOneStep, useUndoStore } from '../undo/undo.ts'
import { useTableStore } from './tables.ts'

let workspace: TestDatabase
let core: FakeCore
beforeAll(() => {
  workspace = openTestDatabase()
  core = answerCalls({
    tables: {
      get: db.getTable,
      create: db.createTable,
      update: db.updateTable,
      delete: db.deleteTable,
      listRows: db.listRows,
      change: db.changeTable,
      rowsSince: db.rowsSince,
    },
  })
  onNotice('tableRowsChanged', (id) => core.tell('tables:rowsChanged', id))
  onNotice('tableChanged', (id) => core.tell('tables:changed', id))
})
afterAll(() => workspace.end())

const store = () => useTableStore.getState()
const settle = () => new Promise((done) => setTimeout(done, 20))
const column = (id: string, type: TableColumn['type'] = 'text-short'): TableColumn => ({ id, type, label: id, config: {} })
const cellsShown = (id: string) => store().rows[id]?.map((row) => row.cells)
const cellsStored = (id: string) => db.listRows(id).map((row) => row.cells)

async function tableOf(...names: string[]) {
  const { id } = await store().createTable({ schema: { columns: [column('a'), column('b')] } })
  await store().change(id, { create: names.map((a) => ({ a })) })
  return id
}

test('one gesture is one write and one step, whatever it changes', async () => {
  const id = await tableOf('1', '2', '3')
  const [first, second, third] = store().rows[id] ?? []
  const before = cellsStored(id)
  const calls = core.argsOf('tables:change').length
  const schema = { columns: [column('a', 'number')] }
  const edit = {
    schema,
    cells: [{ id: first?.id ?? '', cells: { a: 1, b: 'new' } }],
    create: [{ a: 4 }],
    createBefore: third?.id,
    remove: [second?.id ?? ''],
  }
  await store().change(id, edit, 'Everything')
  const after = [{ a: 1, b: 'new' }, { a: 4 }, { a: '3' }]
  expect(core.argsOf('tables:change')).toHaveLength(calls + 1)
  expect([cellsShown(id), cellsStored(id), db.getTable(id)?.schema]).toEqual([after, after, schema])

  const { undo, redo } = useUndoStore.getState()
  for (const round of [1, 2]) {
    await undo()
    await settle()
    expect([round, cellsShown(id)]).toEqual([round, [{ a: '1', b: null }, ...before.slice(1)]])
    expect([cellsStored(id), db.getTable(id)?.schema.columns]).toEqual([cellsShown(id), [column('a'), column('b')]])
    await redo()
    await settle()
    expect([round, cellsShown(id), cellsStored(id)]).toEqual([round, after, after])
  }
})

test('a deleted row comes back to its place, also when a row was put in between since', async () => {
  const id = await tableOf('1', '2', '3')
  const before = cellsStored(id)
  const [, second, third] = store().rows[id] ?? []
  await store().change(id, { remove: [second?.id ?? ''] }, 'Delete row')
  await store().change(id, { create: [{ a: 'new' }], createBefore: third?.id ?? '' }, 'Add row')
  const { undo } = useUndoStore.getState()
  await undo()
  await undo()
  expect([cellsShown(id), cellsStored(id)]).toEqual([before, before])
})

test('columns are as they were, also when their table had gone with its widget and come back', async () => {
  const id = await tableOf('1')
  await store().change(id, { schema: { columns: [column('a', 'number')] } }, 'Change type')
  const { undo, redo } = useUndoStore.getState()
  await undo()
  db.deleteTable(id)
  await settle()
  db.restoreTable(id)
  await redo()
  await undo()
  expect(db.getTable(id)?.schema.columns).toEqual([column('a'), column('b')])
})

test('undone before the core has answered, it is this step that goes, and a step that failed is none', async () => {
  const id = await tableOf('1', '2')
  const rowId = store().rows[id]?.[0]?.id ?? ''
  const edit = (a: string) => store().change(id, { cells: [{ id: rowId, cells: { a } }] }, `Write ${a}`)
  await edit('first')
  const writing = edit('second')
  await Promise.resolve()
  await Promise.resolve()
  await Promise.all([writing, useUndoStore.getState().undo()])
  await settle()
  expect([cellsShown(id)?.[0]?.a, cellsStored(id)[0]?.a]).toEqual(['first', 'first'])
  core.answer({
    tables: {
      change: () => {
        throw new Error('The disk is full.')
      },
    },
  })
  await expect(edit('third')).rejects.toThrow('disk')
  await expect(store().addRow(id, { a: 'new' })).rejects.toThrow('disk')
  expect(store().rows[id]).toHaveLength(2)
  expect(useUndoStore.getState().past.at(-1)?.label).toBe('Write first')
  core.answer({ tables: { change: db.changeTable } })
  await edit('fourth')
  expect(cellsStored(id)[0]?.a).toBe('fourth')
})

test('words that could not be stored stay through news of others, and are stored with the next change that is', async () => {
  const id = await tableOf('1', '2', '3')
  const [first, second, third] = store().rows[id]?.map((row) => row.id) ?? []
  const edit = (rowId = '', a = '') => store().change(id, { cells: [{ id: rowId, cells: { a } }] })
  core.answer({
    tables: {
      change: () => {
        core.tell('tables:rowsChanged', id)
        throw new Error('The disk is full.')
      },
    },
  })
  await expect(edit(first, 'tent')).rejects.toThrow('disk')
  await expect(edit(second, 'chairs')).rejects.toThrow('disk')
  db.updateRow(first ?? '', { cells: { b: 'theirs' } })
  await settle()
  expect(cellsShown(id)).toEqual([{ a: 'tent', b: 'theirs' }, { a: 'chairs' }, { a: '3' }])
  core.answer({ tables: { change: db.changeTable } })
  await edit(second, 'tables')
  await edit(third, 'tape')
  await settle()
  expect(cellsStored(id)).toEqual([{ a: 'tent', b: 'theirs' }, { a: 'tables' }, { a: 'tape' }])
  expect(cellsShown(id)).toEqual(cellsStored(id))
})

test('words that are stored late leave what others have written since, and Undo takes them back', async () => {
  const id = await tableOf('1', 'list')
  const [first, second] = store().rows[id]?.map((row) => row.id) ?? []
  const edit = (rowId = '', a = '', label?: string) => store().change(id, { cells: [{ id: rowId, cells: { a } }] }, label)
  const full = () => {
    throw new Error('The disk is full.')
  }
  core.answer({ tables: { change: full } })
  await expect(edit(second, 'list of tents')).rejects.toThrow('disk')
  await expect(edit(first, 'one')).rejects.toThrow('disk')
  core.answer({ tables: { change: db.changeTable } })
  db.updateRow(second ?? '', { cells: { a: 'long list' } })
  await settle()
  await edit(first, 'one two', 'Edit cell')
  await settle()
  expect(cellsStored(id)).toEqual([{ a: 'one two' }, { a: 'long list of tents' }])
  expect(cellsShown(id)).toEqual(cellsStored(id))
  await useUndoStore.getState().undo()
  await settle()
  expect(cellsStored(id)).toEqual([{ a: '1' }, { a: 'long list of tents' }])
  expect(cellsShown(id)).toEqual(cellsStored(id))
})

test('what others write appears, and takes back nothing that is being typed', async () => {
  const id = await tableOf('1', '2')
  await settle()
  const [first, second] = store().rows[id] ?? []
  const reads = core.argsOf('tables:listRows').length
  const writing = store().change(id, { cells: [{ id: first?.id ?? '', cells: { a: 'mine' } }] })
  db.updateRow(first?.id ?? '', { cells: { a: 'old', b: 'theirs' } })
  db.createRow({ tableId: id, cells: { a: '3' } })
  expect(cellsShown(id)?.[0]).toEqual({ a: 'mine' })
  await writing
  await settle()
  expect(cellsShown(id)).toEqual(cellsStored(id))
  expect(store().rows[id]?.[1]).toBe(second)
  db.deleteRow(second?.id ?? '')
  await settle()
  expect(cellsShown(id)).toEqual(cellsStored(id))
  expect(core.argsOf('tables:listRows')).toHaveLength(reads)
  // Another device's rows may carry older times than ours.
  workspace.db.prepare('UPDATE zv_rows SET cells_json = \'{"a":"late"}\', updated_at = 5 WHERE id = ?').run(first?.id)
  core.tell('tables:rowsChanged', id)
  await settle()
  expect(cellsShown(id)?.[0]).toEqual({ a: 'late' })
})

test('what somebody else wrote in the same cell stays when all of one’s own words are taken back', async () => {
  const id = await tableOf('')
  const rowId = store().rows[id]?.[0]?.id ?? ''
  const write = async (...texts: string[]) => {
    const step = Symbol('typing')
    for (const a of texts) await asOneStep(step, () => store().change(id, { cells: [{ id: rowId, cells: { a } }] }, 'Write'))
    await settle()
  }
  const undo = async () => {
    await useUndoStore.getState().undo()
    await settle()
  }
  await settle()
  db.updateRow(rowId, { cells: { a: 'Milk' } })
  await write('Tea')
  expect(cellsShown(id)).toEqual([{ a: 'Milk Tea' }])
  await write('Milk Tea h', 'Milk Tea hot', 'Milk Tea hot, please')
  await undo()
  expect(cellsShown(id)).toEqual([{ a: 'Milk Tea' }])
  await undo()
  expect(String(cellsShown(id)?.[0]?.a).trim()).toBe('Milk')
  expect(cellsStored(id)).toEqual(cellsShown(id))
  for (const whole of ['Milk Tea', 'Milk Tea hot, please']) {
    await useUndoStore.getState().redo()
    await settle()
    expect(cellsShown(id)).toEqual([{ a: whole }])
  }
})

test('a column, a choice and a figure that somebody else has set since stay when one’s own are taken back', async () => {
  const id = await tableOf('1')
  const rowId = store().rows[id]?.[0]?.id ?? ''
  const numbers = { columns: [column('a'), column('b', 'number'), column('c', 'attachment')] }
  await store().change(id, { schema: numbers, cells: [{ id: rowId, cells: { b: 3, c: ['old'] } }] })
  const cells = [{ id: rowId, cells: { b: 5, c: ['old', 'mine'] } }]
  await store().change(id, { schema: { columns: [...numbers.columns, column('mine')] }, cells }, 'Add')
  await settle()
  db.updateTable(id, { schema: { columns: [...numbers.columns, column('mine'), column('theirs')] } })
  db.updateRow(rowId, { cells: { a: '1', b: 7, c: ['old', 'mine', 'theirs'], theirs: 'Roses' } })
  await settle()
  const names = () => db.getTable(id)?.schema.columns.map((one) => one.id)
  await useUndoStore.getState().undo()
  await settle()
  const left = { a: '1', b: 7, theirs: 'Roses' }
  expect([names(), cellsStored(id)]).toEqual([['a', 'b', 'c', 'theirs'], [{ ...left, c: ['old', 'theirs'] }]])
  await useUndoStore.getState().redo()
  await settle()
  const [row] = cellsShown(id) ?? []
  expect([names()?.sort(), row]).toMatchObject([['a', 'b', 'c', 'mine', 'theirs'], left])
  expect((row?.c as string[] | undefined)?.toSorted()).toEqual(['mine', 'old', 'theirs'])

  // A date or figure that is stored several times while it is typed is one's own to its first value.
  const typing = Symbol('typing')
  for (const b of [1, 12, 120, 1200]) await asOneStep(typing, () => store().change(id, { cells: [{ id: rowId, cells: { b } }] }, 'Write'))
  await settle()
  for (const [step, b] of [
    ['undo', 7],
    ['redo', 1200],
    ['undo', 7],
  ] as const) {
    await useUndoStore.getState()[step]()
    await settle()
    expect(cellsShown(id)?.[0]?.b).toBe(b)
  }
  await useUndoStore.getState().redo()
  await settle()
  db.updateRow(rowId, { cells: { ...store().rows[id]?.[0]?.cells, b: 8 } })
  await settle()
  for (const step of ['undo', 'redo'] as const) {
    await useUndoStore.getState()[step]()
    await settle()
    expect(cellsShown(id)?.[0]?.b).toBe(8)
  }
})

test('a new row in which somebody else has written stays when it is taken back, and one’s own goes', async () => {
  const id = await tableOf('1')
  const [own] = await store().change(id, { create: [{}] }, 'Insert row')
  const [shared] = await store().change(id, { create: [{ a: '2' }] }, 'Insert row')
  await store().change(id, { cells: [{ id: own?.id ?? '', cells: { a: 'mine' } }] }, 'Write')
  await settle()
  db.updateRow(shared?.id ?? '', { cells: { a: '2', b: 'theirs' } })
  await settle()
  for (const left of [
    [{ a: '1' }, { a: null }, { a: '2', b: 'theirs' }],
    [{ a: '1' }, { a: null }, { a: '2', b: 'theirs' }],
    [{ a: '1' }, { a: '2', b: 'theirs' }],
  ]) {
    await useUndoStore.getState().undo()
    await settle()
    expect([cellsShown(id), cellsStored(id)]).toEqual([left, left])
  }
})

test('a new column in which somebody else has written stays when it is taken back, and one’s own goes', async () => {
  const id = await tableOf('1')
  const rowId = store().rows[id]?.[0]?.id ?? ''
  const names = () => db.getTable(id)?.schema.columns.map((one) => one.id)
  const add = (...ids: string[]) => store().change(id, { schema: { columns: ids.map((one) => column(one)) } }, 'Add column')
  await add('a', 'shared', 'b')
  await add('a', 'shared', 'own', 'b')
  await store().change(id, { cells: [{ id: rowId, cells: { own: 'mine' } }] }, 'Write')
  await settle()
  db.updateRow(rowId, { cells: { a: '1', own: 'mine', shared: 'theirs' } })
  await settle()
  for (const round of [1, 2]) {
    for (const left of [['a', 'shared', 'own', 'b'], ...Array(2).fill(['a', 'shared', 'b'])]) {
      await useUndoStore.getState().undo()
      await settle()
      expect([round, names()]).toEqual([round, left])
    }
    for (const _ of [1, 2, 3]) await useUndoStore.getState().redo()
    await settle()
    expect([names(), cellsStored(id)]).toEqual([['a', 'shared', 'own', 'b'], [{ a: '1', own: 'mine', shared: 'theirs' }]])
  }
})

test('a row added to a list that was not loaded joins the others; an order drops nobody', async () => {
  const { id } = db.createTable({})
  const [one, two, three] = db.createRows(id, [{ cells: { n: 1 } }, { cells: { n: 2 } }, { cells: { n: 3 } }])
  await store().addRow(id, { n: 4 })
  expect(cellsShown(id)).toEqual([{ n: 1 }, { n: 2 }, { n: 3 }, { n: 4 }])
  await store().change(id, { order: [three?.id ?? '', one?.id ?? ''] })
  await settle()
  expect([cellsShown(id), cellsStored(id)]).toEqual(Array(2).fill([{ n: 3 }, { n: 1 }, { n: 2 }, { n: 4 }]))
  await store().deleteRow(two?.id ?? '')
  await useUndoStore.getState().undo()
  await settle()
  expect([cellsShown(id), cellsStored(id)]).toEqual(Array(2).fill([{ n: 3 }, { n: 1 }, { n: 2 }, { n: 4 }]))
})

test('a table that went to the trash is no longer known', async () => {
  const id = await tableOf('1')
  db.deleteTable(id)
  await settle()
  expect([store().tables[id], await store().ensureTableLoaded(id)]).toEqual([undefined, null])
  await expect(store().addRow(id)).rejects.toThrow('in the trash')
})
