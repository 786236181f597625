import { expect, test } from 'vitest'
import type { TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { hasTimes, newColumn, retypeColumn, setColumnConfig } from './columnEdits.ts'

const column = (id: string, type: TableColumn['type']): TableColumn => ({ id, type, label: id, config: {} })
const table = { schema: { columns: [column('t', 'text-short'), column('d', 'date')] } }
const row = (id: string, cells: TableRow['cells']): TableRow => ({ id, tableId: 'x', cells, sortOrder: 0, createdAt: 0, updatedAt: 0 })
const day = Date.UTC(2026, 2, 1)
const rows = [row('r1', { t: '12', d: day }), row('r2', { t: 'kg' }), row('r3', {})]

test('a new type takes the cells along in the same change', () => {
  const { edit, unread } = retypeColumn(table, rows, 't', 'number') ?? {}
  expect(unread).toEqual(['kg'])
  expect(edit?.schema?.columns[0]).toEqual(column('t', 'number'))
  expect(edit?.cells).toEqual([
    { id: 'r1', cells: { t: 12 } },
    { id: 'r2', cells: { t: null } },
  ])
  expect(retypeColumn(table, rows, 't', 'text-short')).toBeNull()
})

test.each<[TableColumn['type'], string[], TableColumn['config'], unknown[], string[]]>([
  ['number', ['12.5 kg', '1,240 kg', ''], { suffix: 'kg' }, [12.5, 1240, null], []],
  ['number', ['€980', 'about €50', '3 pieces'], {}, [980, null, 3], ['about €50', '3 pieces']],
  ['number', ['0007', '4111111111111111234', '08:30'], {}, [7, null, 8.5], ['0007', '4111111111111111234']],
  [
    'date',
    ['13/2/2026', '1/3/2026 10:30', 'soon'],
    { withTime: true },
    [new Date(2026, 1, 13), new Date(2026, 2, 1, 10, 30), null],
    ['soon'],
  ],
  ['checkbox', ['yes', 'no'], {}, [true, false], []],
  ['checkbox', ['x', 'no', ''], {}, [true, false, false], []],
  ['checkbox', ['paid', 'open', 'paid'], {}, [true, true, true], ['paid', 'open', 'paid']],
])('texts become %s: %j', (type, texts, config, values, unread) => {
  const written = texts.map((t, at) => row(`r${at}`, { t }))
  const changed = retypeColumn(table, written, 't', type)
  expect(changed?.edit.schema?.columns[0]?.config).toEqual(config)
  expect(changed?.edit.cells?.map(({ cells }) => cells.t)).toEqual(values.map((value) => (value instanceof Date ? value.getTime() : value)))
  expect(changed?.unread).toEqual(unread)
})

test('a column of texts that becomes one of choices keeps them as its options, and gives them back', () => {
  const written = ['Family', 'Youth', 'Family', ''].map((t, at) => row(`r${at}`, { t }))
  const { edit } = retypeColumn(table, written, 't', 'single-select') ?? {}
  const chosen = edit?.schema?.columns[0] as TableColumn
  const [family, youth] = chosen.config.options ?? []
  expect([family?.label, youth?.label, chosen.config.options?.length]).toEqual(['Family', 'Youth', 2])
  expect(edit?.cells?.map(({ cells }) => cells.t)).toEqual([family?.id, youth?.id, family?.id, null])

  const back = retypeColumn({ schema: { columns: [chosen] } }, [row('r1', { t: youth?.id })], 't', 'text-short')
  expect(back?.edit.cells).toEqual([{ id: 'r1', cells: { t: 'Youth' } }])
  const several = retypeColumn(table, [row('r1', { t: 'Bar, Fuel' })], 't', 'multi-select')
  expect(several?.edit.schema?.columns[0]?.config.options?.map(({ label }) => label)).toEqual(['Bar', 'Fuel'])
})

test('linked records that become texts are called by their names', () => {
  const linked = { schema: { columns: [column('who', 'relation')] } }
  const written = [row('r1', { who: ['p1', 'p2'] }), row('r2', { who: ['gone'] })]
  const names: Record<string, string> = { p1: 'Ada Berg', p2: 'Ben Ito' }
  const named = (cells: TableRow['cells']) => ({ who: (cells.who as string[]).flatMap((id) => names[id] ?? []) })
  const { edit, unread } = retypeColumn(linked, written, 'who', 'text-short', named) ?? {}
  expect(edit?.cells?.map(({ cells }) => cells.who)).toEqual(['Ada Berg, Ben Ito', ''])
  expect(unread).toEqual(['1 record'])
})

test('with a time or without, a date stays on its day', () => {
  const edit = setColumnConfig(table, rows, 'd', { withTime: true })
  const local = new Date(2026, 2, 1).getTime()
  expect(edit.cells).toEqual(local === day ? [] : [{ id: 'r1', cells: { d: local } }])
  const due = { ...column('d', 'date'), config: { withTime: true } }
  const timed = { schema: { columns: [due] } }
  const late = [row('r1', { d: new Date(2026, 2, 1, 23, 30).getTime() })]
  expect([hasTimes(due, late), hasTimes(due, [row('r1', { d: local })])]).toEqual([true, false])
  expect(retypeColumn(timed, late, 'd', 'text-short')?.edit.cells).toEqual([{ id: 'r1', cells: { d: '2026-03-01T23:30' } }])
})

test('new columns of one type have names of their own', () => {
  const first = newColumn(table, 'number')
  expect(newColumn({ schema: { columns: [first] } }, 'number').label).toBe('Number 2')
})
