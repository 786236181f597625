import { expect, test } from 'vitest'
import type { Table, TableColumn, TableRow } from '../../../shared/records/table.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { withTables } from './withTables.ts'

test('a table in a text goes to paper with the rows that it shows', async () => {
  const columns = [
    { id: 'a', type: 'text-short', label: 'Member', config: {} },
    { id: 'b', type: 'number', label: 'Fee', config: { prefix: '€' } },
  ] satisfies TableColumn[]
  const rows = [{ a: 'Ann & Bo', b: 275.6 }, { a: 'Carla', b: 90 }, {}].map(
    (cells, at) => ({ id: String(at), cells }) as unknown as TableRow,
  )
  const filter = { conjunction: 'and', rules: [{ id: 'r', columnId: 'b', operator: 'gt', value: 100 }] }
  const widgets: Record<string, Partial<Widget>> = {
    all: { kind: 'table', title: 'Payments', content: 't', layout: null },
    high: { kind: 'table', title: '', content: 't', layout: JSON.stringify({ filter }) },
    note: { kind: 'note', title: 'Keys', content: 'secret' },
  }
  answerCalls({
    widgets: { get: (id) => (widgets[id] as Widget) ?? null },
    nodes: { get: () => null },
    tables: { get: () => ({ id: 't', schema: { columns } }) as unknown as Table, listNamedRows: () => rows },
  })
  const embed = (id: string) => `<div data-widget-embed="${id}"></div>`
  const words = (await withTables(`<p>January</p>${['all', 'high', 'note', 'gone'].map(embed).join('')}`)).replace(/<\/?(?:p|tbody)>/g, '')
  const head = '<table data-header-repeat="true"><tr><th>Member</th><th>Fee</th></tr><tr><td>Ann &amp; Bo</td><td>€ 275.60</td></tr>'
  expect(words).toBe(
    `January<strong>Payments</strong>${head}<tr><td>Carla</td><td>€ 90</td></tr></table>${head}</table>${embed('note')}${embed('gone')}`,
  )
})
