import { expect, test } from 'vitest'
import type { FieldType, TableColumn, TableRow } from '../../../../../shared/records/table.ts'
import { arrangeRows, cellsOfGroup, groupRows, keepPlaces } from './groups.ts'
import { evaluateFilterRule, newRule, withOperator } from './rules.ts'

const options = [
  { id: 'late', label: 'Late', color: '#ef4444' },
  { id: 'early', label: 'Early', color: '#22c55e' },
]
const column = (type: FieldType, config = {}): TableColumn => ({ id: 'c', type, label: type, config: { options, ...config } })
const rowsOf = (...values: unknown[]) => values.map((value, index) => ({ id: `r${index}`, cells: { c: value } })) as unknown as TableRow[]
const noon = Date.UTC(2026, 2, 12, 12)
const midnight = Date.UTC(2026, 2, 12)

test.each([
  ['text-short', 'contains', 'KILN', 'the kiln load', true],
  ['text-short', 'contains', '', 'anything', true],
  ['number', 'gt', 3, null, false],
  ['number', 'gt', 3, '4', true],
  ['number', 'contains', 'kiln', 4, true],
  ['single-select', 'is-any-of', [], 'late', false],
  ['single-select', 'is-not', 'late', 'early', true],
  ['multi-select', 'has-none-of', [], ['late'], true],
  ['multi-select', 'has-all-of', ['late', 'early'], ['late'], false],
  ['date', 'is', midnight, noon, true],
  ['date', 'before', midnight, noon, false],
  ['checkbox', 'is-unchecked', undefined, undefined, true],
  ['button', 'contains', 'x', null, true],
] as const)('a %s that "%s" %j: %j', (type, operator, value, cell, isShown) => {
  expect(evaluateFilterRule({ operator, value }, column(type), cell)).toBe(isShown)
})

test('a row stays in its place while its name is written, with the new words', () => {
  const config = {
    filter: { conjunction: 'and' as const, rules: [{ id: 'f', columnId: 'c', operator: 'contains', value: 'kiln' }] },
    group: { columnId: 'c', collapsed: [], direction: 'asc' as const },
  }
  const now = rowsOf('a clay pot', 'kiln two')
  const { rows, groups } = keepPlaces([column('text-short')], now, config, rowsOf('a kiln', 'kiln two'))
  expect([rows, groups?.map(({ label }) => label)]).toEqual([now, ['a kiln', 'kiln two']])
})

test('a new rule hides nothing, and keeps its value only where it still means something', () => {
  for (const type of ['text-short', 'number', 'single-select', 'multi-select', 'date'] as const) {
    const rule = newRule(column(type))
    expect(arrangeRows([column(type)], rowsOf(null), { filter: { conjunction: 'and', rules: [rule] } }).rows, type).toHaveLength(1)
  }
  const rule = { ...newRule(column('single-select')), operator: 'is', value: 'late' }
  expect([withOperator(rule, 'is-not').value, withOperator(rule, 'is-any-of').value]).toEqual(['late', undefined])
})

test.each([
  ['single-select', 'asc', ['early', 'gone', 'late', null], ['Late', 'Early', 'gone', 'Empty']],
  ['single-select', 'desc', ['early', 'gone', 'late', null], ['gone', 'Early', 'Late', 'Empty']],
  ['number', 'asc', [10, 9, ''], ['9', '10', 'Empty']],
  ['checkbox', 'asc', [false, true, undefined], ['Checked', 'Unchecked']],
  ['attachment', 'asc', [['a', 'b'], ['c'], []], ['1 item', '2 items', 'Empty']],
] as const)('groups of a %s column, %s', (type, direction, values, labels) => {
  expect(groupRows(rowsOf(...values), column(type), direction).map(({ label }) => label)).toEqual(labels)
})

test.each([
  ['text-short', 'Hall', { c: 'Hall' }],
  ['text-short', '', {}],
  ['attachment', ['a'], {}],
] as const)('a row inserted beside another stands in its group: %s %s', (type, value, cells) => {
  const [beside] = rowsOf(value) as [TableRow]
  expect(cellsOfGroup([column(type)], { columnId: 'c', collapsed: [], direction: 'asc' }, beside)).toEqual(cells)
})

test('rules and groups of a column that is gone are left aside', () => {
  const rows = rowsOf('a', 'b')
  const filter = { conjunction: 'and', rules: [{ id: '1', columnId: 'gone', operator: 'is', value: 'x' }] } as const
  const group = { columnId: 'gone', collapsed: [], direction: 'asc' } as const
  expect(
    arrangeRows([column('text-short')], rows, { filter: { ...filter, rules: [...filter.rules] }, group: { ...group, collapsed: [] } }),
  ).toEqual({
    rows,
    groups: null,
  })
})
