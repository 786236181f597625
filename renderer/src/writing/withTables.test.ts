import { expect, test, vi } from 'vitest'
import type { Table, TableColumn, TableRow } from '../../../shared/records/table.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { withTables } from './withTables.ts'

vi.mock('../lib/pastePayload/drawMarkup.ts', async (original) => ({
  ...(await original<object>()),
  drawAsPixels: async (address: string) => `data:image/png,${/Joan/.exec(address)}`,
}))

test('a table in a text goes to paper with the rows that it shows, and a note with its words', async () => {
  const columns = [
    { id: 'a', type: 'text-short', label: 'Member', config: {} },
    { id: 'b', type: 'number', label: 'Fee', config: { prefix: '€' } },
  ] satisfies TableColumn[]
  const rows = [{ a: 'Ann & Bo', b: 275.6 }, { a: 'Carla', b: 90 }, {}].map(
    (cells, at) => ({ id: String(at), cells }) as unknown as TableRow,
  )
  const filter = { conjunction: 'and', rules: [{ id: 'r', columnId: 'b', operator: 'gt', value: 100 }] }
  const pageWords = [{ type: 'text', text: 'Book it, see @[The "big" day](ombrix://node/d)' }]
  const widgets: Record<string, Partial<Widget>> = {
    all: { kind: 'table', title: 'Payments', content: 't', layout: null },
    high: { kind: 'table', title: '', content: 't', layout: JSON.stringify({ filter }) },
    note: { kind: 'note', title: 'Keys', content: 'At **Ann’s**\nor @[Bo](ombrix://person/b)' },
    tasks: {
      kind: 'task-list',
      title: 'To do',
      content: JSON.stringify({ scope: 'own', filter: 'open', items: [{ title: 'Book *it*' }, { title: 'Paid', done: true }] }),
    },
    desk: { id: 'desk', kind: 'task-list', title: 'Tasks', content: '{}' },
    page: { kind: 'page', title: 'Hall', content: JSON.stringify({ type: 'doc', content: [{ type: 'paragraph', content: pageWords }] }) },
  }
  answerCalls({
    widgets: { get: (id) => (widgets[id] as Widget) ?? null },
    widgetFiles: { get: () => null },
    nodes: { get: () => null },
    tables: { get: () => ({ id: 't', schema: { columns } }) as unknown as Table, listNamedRows: () => rows },
    wires: { readSource: () => 'Task list of this desk:\n1 open, 1 done\n- [ ] Sweep\n- [x] Paint\n(+5 more)' },
  })
  const embed = (id: string) => `<div data-widget-embed="${id}"></div>`
  const words = (await withTables(`<p>January</p>${['all', 'high', 'note', 'gone'].map(embed).join('')}`)).replace(/<\/?(?:p|tbody)>/g, '')
  const head = '<table data-header-repeat="true"><tr><th>Member</th><th>Fee</th></tr><tr><td>Ann &amp; Bo</td><td>€ 275.60</td></tr>'
  expect(words).toBe(
    `January<strong>Payments</strong>${head}<tr><td>Carla</td><td>€ 90</td></tr></table>${head}</table>At <strong>Ann’s</strong><br>or Bo${embed('gone')}`,
  )
  expect(await withTables(embed('page'))).toContain('Book it')
  const { body } = new DOMParser().parseFromString(await withTables(`${embed('tasks')}${embed('desk')}`), 'text/html')
  expect([...body.querySelectorAll('li')].map((item) => [item.textContent, item.dataset.checked])).toEqual([
    ['Book *it*', 'false'],
    ['Sweep', 'false'],
    ['Paint', 'true'],
  ])
  expect(body.textContent).toContain('(+5 more)')
})

test('a chart or sketch in a text goes to paper as a picture, and figures in words', async () => {
  const columns: TableColumn[] = [
    { id: 'who', type: 'text-short', label: 'Who', config: {} },
    { id: 'fee', type: 'number', label: 'Fee', config: {} },
  ]
  const rows = [
    { who: 'Joan', fee: 40 },
    { who: 'Ann', fee: 2 },
  ].map((cells, at) => ({ id: String(at), cells }) as unknown as TableRow)
  const chart = { tableId: 't', type: 'bar', xColumnId: 'who', series: [{ columnId: 'fee', agg: 'sum' }] }
  const binding = { source: { kind: 'table', tableId: 't' }, agg: 'sum', columnId: 'fee' }
  const widgets: Record<string, Partial<Widget>> = {
    chart: { kind: 'chart', title: 'Fees', content: JSON.stringify(chart) },
    card: { kind: 'stat-card', title: 'All & more', content: JSON.stringify({ series: [], binding }) },
    blank: { kind: 'chart', title: 'Later', content: '' },
    sketch: {
      kind: 'scratchpad',
      title: 'Beds',
      width: 620,
      content: '{"strokes":[{"points":[[10,10],[90,40]],"color":"Joan","size":4}]}',
    },
    unused: { kind: 'scratchpad', title: 'Empty', width: 620, content: '' },
  }
  answerCalls({
    widgets: { get: (id) => (widgets[id] as Widget) ?? null },
    nodes: { get: () => null },
    tables: { get: () => ({ id: 't', schema: { columns } }) as unknown as Table, listNamedRows: () => rows },
  })
  const embed = (id: string) => `<div data-widget-embed="${id}"></div>`
  expect(await withTables(['chart', 'card', 'blank', 'sketch', 'unused'].map(embed).join(''))).toBe(
    `<img src="data:image/png,Joan" alt="Fees"><p>All &amp; more: <strong>42</strong></p>${embed('blank')}` +
      `<img src="data:image/png,Joan" alt="Beds">${embed('unused')}`,
  )
})

test('a sheet in a text goes to paper with all rows that it shows, and what its formulas give', async () => {
  const columns = ['A', 'B']
  const rows = [['Member', 'Fee'], ...Array.from({ length: 80 }, (_, at) => [`M${at}`, at ? '5' : '=Other!A1*2'])]
  const sheets = [
    { id: 'o', name: 'Other', columns, rows: [['21']] },
    { id: 's', name: 'Fees', columns, rows, filters: { 0: ['M1'] }, formats: { '500,0': { bg: '#ff0000' } } },
  ]
  answerCalls({ documents: { get: () => ({ docType: 'sheet', title: 'Fees', body: { version: 2, activeSheet: 1, sheets } }) as never } })
  const place = document.createElement('div')
  place.innerHTML = await withTables('<div data-widget-embed="doc:fees"></div>')
  const shown = [...place.querySelectorAll('tr')].map((row) => [...row.children].map((cell) => cell.textContent).join(' '))
  expect([shown.length, ...shown.slice(0, 3)]).toEqual([80, 'Member Fee', 'M0 42', 'M2 5'])
})

test('a diagram in a text goes to paper as a picture, and another text by its name', async () => {
  const documents: Record<string, object> = {
    map: { docType: 'map', title: 'Who does "what"', body: { nodes: [{ id: 'a', label: 'Joan', x: 0, y: 0, w: 120, h: 48 }], edges: [] } },
    doc: {
      docType: 'doc',
      title: 'Rules',
      body: { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'x' }] }] },
    },
  }
  answerCalls({ documents: { get: (id) => (documents[id] as never) ?? null } })
  const place = (id: string, more = '') => `<div data-widget-embed="doc:${id}"${more}></div>`
  expect(await withTables(place('map', ' data-embed-width="300"') + place('doc') + place('gone'))).toBe(
    `<img src="data:image/png,Joan" alt="Who does &quot;what&quot;" width="300">${place('doc')}${place('gone')}`,
  )
})
