import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import type { TableColumn, TableRow } from '../../../../../shared/records/table.ts'
import { formatFullDay } from '../../../lib/dates.ts'
import { groupRows } from '../filters/groups.ts'
import type { TableViewProps } from '../types.ts'
import CalendarView from './CalendarView.tsx'
import CardView from './CardView.tsx'
import KanbanView from './KanbanView.tsx'
import ListView from './ListView.tsx'
import { daysOf, layTimeline } from './timeline.ts'

afterEach(cleanup)

const day = (date: number) => Date.UTC(2026, 2, date)
const columns: TableColumn[] = [
  { id: 'name', type: 'text-short', label: 'Name', config: {} },
  { id: 'state', type: 'single-select', label: 'State', config: { options: [{ id: 'on', label: 'Under way' }] } },
  { id: 'from', type: 'date', label: 'From', config: {} },
  { id: 'to', type: 'date', label: 'To', config: {} },
]
const row = (id: string, cells: object) => ({ id, cells: { name: id, ...cells } }) as unknown as TableRow
const fakes = () => ({ setViewConfig: vi.fn(), readCell: vi.fn(), deleteRow: vi.fn(), addColumns: vi.fn() })
const show = (View: typeof KanbanView, rows: TableRow[], more: Partial<TableViewProps> = {}) => {
  const props: TableViewProps = {
    schema: { columns },
    rows,
    groups: null,
    config: {},
    commitCell: vi.fn(),
    addRow: vi.fn(async () => undefined),
    ...fakes(),
    ...more,
  }
  render(<View {...props} />)
  return props
}
const nameIn = (lane: string) => [...screen.getByRole('region', { name: lane }).querySelectorAll('input')].map(({ value }) => value)

test('a card carried to another lane gives its row that option; one whose option is gone stands unassigned', () => {
  const { commitCell } = show(KanbanView, [row('Clay', { state: 'on' }), row('Tea', { state: 'deleted' })])
  expect([nameIn('Unassigned'), nameIn('Under way')]).toEqual([['Tea'], ['Clay']])
  const kept = new Map<string, string>()
  const dataTransfer = {
    types: ['text/zv-row-id'],
    setData: (type: string, id: string) => kept.set(type, id),
    getData: (type: string) => kept.get(type),
  }
  const carry = (name: string, lane: string) => {
    fireEvent.dragStart(screen.getByDisplayValue(name), { dataTransfer })
    fireEvent.drop(screen.getByRole('region', { name: lane }), { dataTransfer })
  }
  carry('Tea', 'Under way')
  carry('Clay', 'Unassigned')
  carry('Clay', 'Under way')
  expect(vi.mocked(commitCell).mock.calls).toEqual([
    ['Tea', 'state', 'on'],
    ['Clay', 'state', null],
  ])
})

test.each([
  ['List', ListView],
  ['Cards', CardView],
])('%s: the rows of a group stand below its head, which closes it', (_, View) => {
  const rows = [row('Clay', {}), row('Tea', { state: 'on' })]
  const groups = groupRows(rows, columns[1] as TableColumn, 'asc')
  const group = { columnId: 'state', collapsed: ['∅'], direction: 'asc' as const }
  const { setViewConfig } = show(View, rows, { groups, config: { group } })
  const [head, empty] = screen.getAllByRole('button', { name: /^(Under way|Empty)/ }) as [HTMLElement, HTMLElement]
  expect(head.compareDocumentPosition(screen.getByDisplayValue('Tea'))).toBe(Node.DOCUMENT_POSITION_FOLLOWING)
  expect(screen.queryByDisplayValue('Clay')).toBeNull()
  fireEvent.click(empty)
  // A new row belongs there.
  fireEvent.click(screen.getByRole('button', { name: /New row|Add a row/ }))
  const opened = [{ group: { ...group, collapsed: [] } }]
  expect(vi.mocked(setViewConfig).mock.calls).toEqual([opened, opened])
})

test.each([
  ['List', ListView],
  ['Kanban', KanbanView],
])('%s: names are typed one after the other, each in a row of its own', async (_, View) => {
  let rows = [row('Clay', { name: 'Clay' })]
  const commitCell = vi.fn((id: string, column: string, name: unknown) => {
    rows = rows.map((one) => (one.id === id ? row(id, { [column]: name }) : one))
  })
  const props = { schema: { columns }, groups: null, config: {}, commitCell, ...fakes() }
  // The core takes its time.
  const addRow = vi.fn(() => {
    rows = [...rows, row(`new${rows.length}`, { name: '' })]
    rerender(<View {...props} addRow={addRow} rows={rows} />)
    return new Promise<undefined>(() => {})
  })
  const { rerender } = render(<View {...props} addRow={addRow} rows={rows} />)
  fireEvent.click(screen.getAllByRole('button', { name: /New row|Add/ })[0] as HTMLElement)
  await userEvent.keyboard('Tea{Enter}Rope{Enter}{Enter}')
  expect([commitCell.mock.calls.map(([id, , name]) => [id, name]), addRow.mock.calls.length]).toEqual([
    [
      ['new1', 'Tea'],
      ['new2', 'Rope'],
    ],
    3,
  ])
})

test('a row stands on the day that its cell shows, and a row added on a day holds that day', async () => {
  const now = new Date()
  const today = Date.UTC(now.getFullYear(), now.getMonth(), now.getDate())
  const { addRow } = show(CalendarView, [row('Firing', { from: today }), row('Never', { from: 'soon' })])
  const cell = screen.getByText('Firing').parentElement
  expect(cell?.querySelector('[aria-current=date]')?.textContent).toBe(String(now.getDate()))
  expect(screen.queryByText('Never')).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: `Add row on ${formatFullDay(now.getTime())}` }))
  await vi.waitFor(() => expect(addRow).toHaveBeenCalledWith({ from: today }))
  await userEvent.click(screen.getByText('Firing'))
  await userEvent.keyboard('{Enter}')
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Firing' }))
})

test('a row that was named on a full day stays in sight, with the keyboard', async () => {
  const now = new Date()
  const from = Date.UTC(now.getFullYear(), now.getMonth(), now.getDate())
  const rows = ['Clay', 'Tea', 'Rope', 'Kiln', 'Glaze'].map((name) => row(name, { from }))
  show(CalendarView, rows, { addRow: async () => rows[4] })
  await userEvent.click(screen.getByRole('button', { name: `Add row on ${formatFullDay(now.getTime())}` }))
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByDisplayValue('Glaze')))
  await userEvent.keyboard('{Enter}')
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Glaze' }))
  expect(screen.getByText('+1 more')).toBeTruthy()
})

test('a bar runs from the earlier date to the later one, on an axis of at least a day', () => {
  const [, , from, to] = columns as [TableColumn, TableColumn, TableColumn, TableColumn]
  const reversed = layTimeline([row('a', { from: day(20), to: day(10) }), row('b', { from: day(3) })], from, to)
  expect(reversed?.bars.map(daysOf)).toEqual([10])
  const moment = layTimeline([row('a', { from: day(20), to: day(20) })], from, to)
  const [bar] = moment?.bars ?? []
  expect(moment?.at((bar?.start ?? 0) + 86_400_000)).toBeCloseTo(95.45, 1)
  expect(layTimeline([row('b', { from: day(3) })], from, to)).toBeNull()
})

test('the axis of a timeline is named up to its end, however long it is', () => {
  const [, , from, to] = columns as [TableColumn, TableColumn, TableColumn, TableColumn]
  for (const [first, last, most] of [
    ['2027-01-04', '2027-12-20', 24],
    ['2025-01-03', '2028-12-31', 17],
    ['1790-03-12', '2027-01-02', 12],
    ['1790-03-12', '9999-12-31', 12],
  ] as const) {
    const ticks = layTimeline([row('a', { from: Date.parse(first), to: Date.parse(last) })], from, to)?.ticks ?? []
    expect(ticks.length).toBeLessThanOrEqual(most)
    expect(ticks.at(-1)?.left).toBeGreaterThan(75)
    expect(Math.min(...ticks.slice(1, -1).map(({ width }) => width))).toBeGreaterThan(4)
  }
})
