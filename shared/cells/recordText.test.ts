import { expect, test } from 'vitest'
import type { TableColumn } from '../records/table.ts'
import { recordText } from './recordText.ts'

test.each([
  ['day', /Mar.*2026$/],
  ['stage', /^Paid$/],
  ['fee', /^40$/],
  ['gone', /^Ada$/],
])('a record called by its %s says what that cell shows', (shownBy, expected) => {
  const columns = [
    { id: 'name', type: 'text-short' },
    { id: 'day', type: 'date' },
    { id: 'stage', type: 'single-select', config: { options: [{ id: 'o1', label: 'Paid' }] } },
    { id: 'fee', type: 'number' },
  ].map((column) => ({ label: column.id, config: {}, ...column }) as TableColumn)
  const row = { id: 'r', cells: { name: 'Ada', day: Date.UTC(2026, 2, 1), stage: 'o1', fee: 40 } }
  expect(recordText({ schema: { columns } }, row, shownBy)).toMatch(expected)
})
