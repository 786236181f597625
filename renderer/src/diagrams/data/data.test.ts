import { expect, test } from 'vitest'
import type { MapBinding, MapBindingRule } from '../../../../shared/diagrams/types.ts'
import type { Table, TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { diagramFromTable } from './diagramFromTable.ts'
import { bindingRuleMatches, boundLook, formatTableCell, resolveTableBinding } from './tableText.ts'

const column = (id: string, type: TableColumn['type'] = 'text-short', config = {}): TableColumn => ({ id, type, label: id, config })
const table = (columns: TableColumn[]): Table => ({
  id: 'table-1',
  taskId: null,
  title: 'Team',
  schema: { columns },
  createdAt: 0,
  updatedAt: 0,
})
const rowsOf = (...cells: Record<string, unknown>[]) => cells.map((one, at) => ({ id: `r${at}`, cells: one }) as TableRow)

const status = column('Status', 'single-select', { options: [{ id: 'o1', label: 'Open', color: '#111111' }] })

test.each([
  ['', undefined, ''],
  [{ a: 1 }, undefined, ''],
  [['o1', 'gone'], column('x', 'multi-select', status.config), 'Open, gone'],
  [false, column('x', 'checkbox'), 'No'],
  [12, column('x', 'number', { prefix: '$' }), '$12'],
  [['a', 'b', 'c'], column('x', 'relation'), '3 linked'],
  ['<p>One</p><p>two &amp; three</p>', column('x', 'text-rich'), 'One\ntwo & three'],
])('the cell %j shows %#', (value, of, text) => {
  expect(formatTableCell(value, of)).toBe(text)
})

test('a rule compares what the row shows', () => {
  const columns = [column('Done', 'checkbox'), status, column('Count', 'number')]
  const [row] = rowsOf({ Done: true, Status: 'o1' }) as [TableRow]
  const rule = (columnId: string, op: MapBindingRule['op'], value = ''): MapBindingRule => ({ id: 'r', columnId, op, value })
  const matching = [rule('Done', 'eq', 'yes'), rule('Status', 'eq', 'open'), rule('Count', 'gt', '-1'), rule('Count', 'empty')]
  for (const one of matching) expect(bindingRuleMatches(one, table(columns), row)).toBe(true)
  for (const one of [rule('Status', 'eq', 'o1'), rule('Count', 'gt', '10'), rule('Gone', 'empty')])
    expect(bindingRuleMatches(one, table(columns), row)).toBe(false)
})

test('a bound shape shows its row, and says what is missing only when it is known', () => {
  const team = table([column('Name'), status])
  const rows = rowsOf({ Name: 'Ada', Status: 'o1' })
  const binding: MapBinding = { source: { kind: 'table', tableId: 'table-1', rowId: 'r0' }, fields: ['Status', 'gone'] }
  expect(resolveTableBinding(binding, undefined, undefined, 'own')).toEqual({ label: 'own', fields: [] })
  expect(resolveTableBinding(binding, null, undefined, 'own')).toMatchObject({ label: 'own', missing: 'table' })
  expect(resolveTableBinding(binding, team, [], 'own')).toMatchObject({ label: 'own', missing: 'row' })
  expect(resolveTableBinding(binding, team, rows, 'own')).toEqual({ label: 'Ada', fields: [{ name: 'Status', value: 'Open' }] })
  const rule: MapBindingRule = { id: 'r', columnId: 'Status', op: 'notEmpty', fill: '#dc2626' }
  const view = resolveTableBinding({ ...binding, labelTemplate: '{name} · {Nobody}', rules: [rule] }, team, rows, 'own')
  expect(resolveTableBinding({ ...binding, labelTemplate: '{Status}' }, team, rowsOf({ Name: 'Ada' }), 'own').label).toBe('')
  const node = { id: 'n', x: 0, y: 0, label: 'own', shape: 'process', color: '#2563eb' }
  expect(boundLook(node, view)).toMatchObject({
    label: 'Ada · {Nobody}',
    shownFields: [{ name: 'Status', value: 'Open' }],
    style: { fill: '#dc2626', fillOpacity: 0.85 },
  })
})

test('rows become charts of people, flows and mind maps', () => {
  const team = table([column('Name'), column('Boss'), status])
  const rows = rowsOf({ Name: 'Ada', Status: 'o1' }, { Name: 'Bob', Boss: ' ada , Nobody' }, { Name: 'Cy', Boss: 'Cy' })
  const lines = (kind: 'orgchart' | 'flow' | 'mindmap', linkColumnId?: string) => {
    const made = diagramFromTable(team, rows, { kind, idPrefix: '', ...(linkColumnId && { linkColumnId }) })
    return { lines: made.edges.map(({ source, target }) => `${source}>${target}`), warnings: made.warnings, count: made.nodes.length }
  }
  expect(lines('orgchart', 'Boss')).toEqual({
    lines: ['r0>r1'],
    warnings: ['"Nobody" (in Boss) does not match any row’s Name.'],
    count: 3,
  })
  expect(lines('orgchart').warnings).toHaveLength(1)
  expect(lines('flow').lines).toEqual(['r0>r1', 'r1>r2'])
  expect(lines('mindmap', 'Status')).toMatchObject({ lines: ['root>g-0', 'g-0>r0', 'root>g-1', 'g-1>r1', 'g-1>r2'], count: 6 })
  expect(diagramFromTable(team, rows, { kind: 'cards', colorColumnId: 'Status' }).nodes[0]?.color).toBe('#111111')
  expect(diagramFromTable(table([]), rows, { kind: 'cards' }).warnings).toEqual(['This table has no columns.'])
})
