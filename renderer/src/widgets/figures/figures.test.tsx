import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { type ComponentType, useMemo } from 'react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Table, TableRow } from '../../../../shared/records/table.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { useWidget, useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import ChartWidget from './ChartWidget.tsx'
import { kinds } from './kinds.tsx'
import MetricsWidget from './MetricsWidget.tsx'
import StatCardWidget from './StatCardWidget.tsx'
import { askForSetup } from './setup.ts'

const table: Table = {
  id: 't',
  taskId: null,
  title: 'Costs',
  createdAt: 0,
  updatedAt: 0,
  schema: { columns: [{ id: 'cost', type: 'number', label: 'Cost', config: {} }] },
}
const row = (id: string, cost: number): TableRow => ({ id, tableId: 't', cells: { cost }, sortOrder: 0, createdAt: 0, updatedAt: 0 })

beforeEach(() => {
  answerCalls({
    tables: { list: () => [table], get: () => table, listRows: () => [row('a', 40), row('b', 2)], change: () => {} },
    widgets: {
      update: (id, patch) => ({ ...useWidgetStore.getState().widgets.find((one) => one.id === id), ...patch }) as Widget,
    },
  })
})
afterEach(() => {
  cleanup()
  useTableStore.setState({ tables: {}, rows: {} })
})

function show(Body: ComponentType<WidgetBodyProps>, kind: string, content: unknown) {
  const first = { id: 'w', taskId: 'desk', kind, title: '', content: content ? JSON.stringify(content) : '' } as Widget
  useWidgetStore.setState({ widgets: [first] })
  const Host = () => {
    const widget = useWidget('w')
    return useMemo(() => widget && <Body widget={widget} />, [widget])
  }
  render(<Host />)
  return () => JSON.parse(useWidgetStore.getState().widgets[0]?.content || '{}')
}
const binding = { source: { kind: 'table', tableId: 't' }, agg: 'sum', columnId: 'cost' }

test.each([
  ['chart', ChartWidget, { tableId: 't', type: 'kpi', xColumnId: null, series: [{ columnId: 'cost', agg: 'sum' }] }],
  ['stat-card', StatCardWidget, { series: [], binding }],
  ['metrics', MetricsWidget, { cells: [{ label: 'Spent', binding }] }],
] as const)('a %s follows its table as the rows change', async (kind, Body, content) => {
  show(Body, kind, content)
  expect(await screen.findByText('42')).toBeTruthy()
  await act(() => useTableStore.getState().change('t', { cells: [{ id: 'a', cells: { cost: 98 } }] }))
  expect(await screen.findByText('100')).toBeTruthy()
  // Its cells stay for whoever brings the column back.
  await act(() => useTableStore.getState().change('t', { schema: { columns: [] } }))
  expect(await screen.findByText(/column .*was deleted/)).toBeTruthy()
  expect(screen.queryByText('100')).toBeNull()
})

test('another table clears what was drawn of the old one', async () => {
  const user = userEvent.setup()
  const content = show(ChartWidget, 'chart', null)
  await screen.findByRole('option', { name: 'Costs' })
  await user.selectOptions(screen.getByLabelText('Table'), 'Costs')
  const add = screen.getByRole('button', { name: /Add value/ })
  await waitFor(() => expect(add).toHaveProperty('disabled', false))
  await user.click(screen.getByRole('radio', { name: 'KPI' }))
  await user.click(screen.getByRole('button', { name: /Add value/ }))
  expect(screen.queryByRole('button', { name: /Add value/ })).toBeNull()
  expect(await screen.findByText('42')).toBeTruthy()
  await user.selectOptions(screen.getByLabelText('Table'), 'Choose a table…')
  await waitFor(() => expect(content()).toMatchObject({ tableId: null, type: 'kpi', xColumnId: null, series: [] }))
})

test('a number that is added can be named, typed and connected', async () => {
  const user = userEvent.setup()
  const content = show(MetricsWidget, 'metrics', null)
  await user.click(screen.getByRole('button', { name: 'Add a number' }))
  await user.clear(screen.getByLabelText('Name'))
  await user.type(screen.getByLabelText('Name'), 'Clay')
  await user.clear(screen.getByLabelText('Value'))
  await user.type(screen.getByLabelText('Value'), '12 kg')
  await user.click(screen.getByRole('button', { name: 'Done' }))
  expect(screen.getByRole('region', { name: 'Clay' }).textContent).toContain('12 kg')
  await user.click(screen.getByRole('button', { name: 'Connect this cell to a table' }))
  await screen.findByRole('option', { name: 'Costs' })
  await user.selectOptions(screen.getByLabelText('Table'), 'Costs')
  await user.click(screen.getByRole('button', { name: 'Done' }))
  expect(await screen.findByText('2/2 rows')).toBeTruthy()
  expect(content().cells).toMatchObject([{ label: 'Clay', binding: { agg: 'count', source: { tableId: 't' } } }])
})

test('a number that somebody else adds takes no keys here, and one whose settings were left open has them again', async () => {
  const cells = [{ label: 'Clay', value: 12 }]
  show(MetricsWidget, 'metrics', { cells, editingCell: null })
  const theirs = JSON.stringify({ cells: [...cells, { label: 'New figure', value: 0 }], editingCell: 1 })
  act(() => useWidgetStore.setState(({ widgets: [own] }) => ({ widgets: [{ ...(own as Widget), content: theirs }] })))
  expect([screen.getByText('New figure').isConnected, screen.queryByLabelText('Name')]).toEqual([true, null])
  cleanup()
  show(MetricsWidget, 'metrics', { cells, editingCell: 0 })
  await userEvent.click(screen.getByRole('button', { name: 'Remove this number' }))
  expect(screen.queryByLabelText('Name')).toBeNull()
  cleanup()
  show(MetricsWidget, 'metrics', { cells: [...cells, { label: 'Glaze', value: 3 }, { label: 'Wood', value: 4 }], editingCell: 1 })
  const fewer = JSON.stringify({ cells: ['Glaze', 'Wood'].map((label) => ({ label, value: 3 })), editingCell: null })
  act(() => useWidgetStore.setState(({ widgets: [own] }) => ({ widgets: [{ ...(own as Widget), content: fewer }] })))
  expect([screen.getByText('Wood').isConnected, screen.queryByLabelText('Name')]).toEqual([true, null])
})

test('away from its desk a chart keeps the name that it was given', async () => {
  const written: object[] = []
  answerCalls({
    tables: { list: () => [table], get: () => table, listRows: () => [row('a', 40)] },
    widgets: { update: (_, patch) => void written.push(patch) as never },
  })
  useWidgetStore.setState({ widgets: [] })
  const content = JSON.stringify({ tableId: 't', type: 'bar', xColumnId: null, series: [] })
  render(<ChartWidget widget={{ id: 'w', taskId: 'other', kind: 'chart', title: 'Fees by stage', content } as Widget} />)
  await userEvent.click(screen.getByRole('button', { name: 'Configure chart data' }))
  await userEvent.click(screen.getByRole('radio', { name: 'Pie' }))
  await waitFor(() => expect(written).toHaveLength(1))
  expect(written[0]).not.toHaveProperty('title')
})

test('a condition finds linked records by their names', async () => {
  const columns = [...table.schema.columns, { id: 'who', type: 'relation' as const, label: 'Who', config: { tableId: 'people' } }]
  const rows = [row('a', 40), row('b', 2)].map((one) => ({ ...one, cells: { ...one.cells, who: [`id of ${one.id}`] } }))
  const named = rows.map((one) => ({ ...one, cells: { ...one.cells, who: [one.id === 'a' ? 'Ada Berg' : 'Ben Ito'] } }))
  const linked = { ...table, schema: { columns } }
  answerCalls({ tables: { list: () => [linked], get: () => linked, listRows: () => rows, listNamedRows: () => named } })
  show(StatCardWidget, 'stat-card', { series: [], binding: { ...binding, filters: [{ columnId: 'who', op: 'eq', value: 'ada berg' }] } })
  expect(await screen.findByText('40')).toBeTruthy()
  expect(screen.getByText('1 of 2 rows')).toBeTruthy()
})

test('a chart by linked records follows their names', async () => {
  const who = { id: 'who', type: 'relation' as const, label: 'Who', config: { tableId: 'people' } }
  const linked = { ...table, schema: { columns: [...table.schema.columns, who] } }
  let name = 'Radu Ene'
  const core = answerCalls({
    tables: {
      ...{ list: () => [linked], get: () => linked, listRows: () => [row('a', 40)] },
      listNamedRows: () => [{ ...row('a', 40), cells: { cost: 40, who: [name] } }],
    },
  })
  show(ChartWidget, 'chart', { tableId: 't', type: 'bar', xColumnId: 'who', series: [{ columnId: 'cost', agg: 'sum' }] })
  expect(await screen.findByRole('img', { name: /Radu Ene: 40/ })).toBeTruthy()
  name = 'Radu Popa'
  act(() => core.tell('tables:rowsChanged', 'people'))
  expect(await screen.findByRole('img', { name: /Radu Popa: 40/ })).toBeTruthy()
})

test('a figure without a title is called by what it shows, also once a condition is gone', async () => {
  const user = userEvent.setup()
  show(StatCardWidget, 'stat-card', { series: [], binding })
  const title = () => useWidgetStore.getState().widgets[0]?.title
  await user.click(await screen.findByRole('button', { name: 'Change the data source' }))
  await user.click(await screen.findByRole('button', { name: 'Add condition' }))
  await user.selectOptions(screen.getByLabelText('Condition'), 'contains')
  await user.type(screen.getByLabelText('Value'), '4')
  await waitFor(() => expect(title()).toBe('Sum of Cost in Costs where Cost contains 4'))
  await user.click(screen.getByRole('button', { name: 'Remove condition' }))
  await waitFor(() => expect(title()).toBe('Sum of Cost in Costs'))
})

test('a setting of a chart is a step to undo, with the name it brought', async () => {
  useUndoStore.getState().clear()
  const chart = { tableId: 't', type: 'bar', xColumnId: null, series: [{ columnId: 'cost', agg: 'sum' }] }
  const content = show(ChartWidget, 'chart', chart)
  act(() => askForSetup('w'))
  fireEvent.change(await screen.findByLabelText('Title of the chart'), { target: { value: 'Costs' } })
  await act(() => flushDrafts('w'))
  expect([content().title, useWidgetStore.getState().widgets[0]?.title]).toEqual(['Costs', 'Costs'])
  await act(() => useUndoStore.getState().undo())
  expect([content().title ?? '', useWidgetStore.getState().widgets[0]?.title]).toEqual(['', ''])
})

test('Undo takes back the own settings alone, not what others have set since', async () => {
  useUndoStore.getState().clear()
  const content = show(MetricsWidget, 'metrics', {
    cells: [
      { label: 'Spent', value: 1 },
      { label: 'Left', value: 2 },
    ],
    editingCell: 0,
  })
  fireEvent.change(await screen.findByLabelText('Name'), { target: { value: 'Paid' } })
  await act(() => flushDrafts('w'))
  const { cells } = content()
  const theirs = { ...content(), title: 'Ours', cells: [cells[0], { ...cells[1], value: 5 }, { label: 'New', value: 9 }] }
  act(() => useWidgetStore.setState(({ widgets }) => ({ widgets: widgets.map((one) => ({ ...one, content: JSON.stringify(theirs) })) })))
  const shown = () => [content().title, ...content().cells.map((cell: { label: string; value: number }) => `${cell.label} ${cell.value}`)]
  await act(() => useUndoStore.getState().undo())
  expect(shown()).toEqual(['Ours', 'Spent 1', 'Left 5', 'New 9'])
  await act(() => useUndoStore.getState().redo())
  expect(shown()).toEqual(['Ours', 'Paid 1', 'Left 5', 'New 9'])
})

test.each([
  ['stat-card', { series: [], binding }],
  ['metrics', { cells: [{ label: 'Spent', binding }] }],
])('the small picture of a %s says what it measures, and reads no table for another desk', async (kind, content) => {
  const widget = { id: 'w', taskId: 'desk', kind, title: '', content: JSON.stringify(content) } as Widget
  const Preview = kinds.find((one) => one.kind === kind)?.preview
  if (!Preview) throw new Error('It has no picture.')
  useWidgetStore.setState({ deskId: 'desk' })
  const { unmount } = render(<Preview widget={widget} />)
  expect(await screen.findByText('42')).toBeTruthy()
  unmount()
  useWidgetStore.setState({ deskId: 'another' })
  render(<Preview widget={widget} />)
  expect(screen.getByText('…')).toBeTruthy()
  useWidgetStore.setState({ deskId: null })
})
