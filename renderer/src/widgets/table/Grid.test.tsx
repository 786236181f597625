import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Table, TableRow } from '../../../../shared/records/table.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useOpenMenu } from '../../lib/menu/openMenu.ts'
import { useNoticeStore } from '../../lib/notice/notices.ts'
import { type TableEdit, useTableStore } from '../../lib/stores/tables.ts'
import { PresentationContext } from '../../lib/widgetFrame/surroundings.ts'
import { ColumnHeader } from './ColumnHeader.tsx'
import { arrangeRows } from './filters/groups.ts'
import { Grid } from './Grid.tsx'
import TableWidget from './TableWidget.tsx'
import type { TableViewConfig } from './types.ts'
import { useGridSelection } from './useGridSelection.ts'

afterEach(cleanup)

const table = {
  id: 't',
  title: 'Costs',
  schema: {
    columns: [
      { id: 'cost', type: 'number', label: 'Number', config: {} },
      { id: 'bill', type: 'attachment', label: 'Bill', config: {} },
    ],
  },
} as unknown as Table
const costs = [{ id: 'r1', tableId: 't', cells: { cost: 5, bill: [] } }] as unknown as TableRow[]

beforeEach(() => void answerCalls())

function show(rows = costs, shown = table, commitCell = vi.fn(), config: TableViewConfig = {}) {
  const write = vi.fn(async (_edit: TableEdit, _label: string): Promise<TableRow[]> => [])
  const actions = { commitCell, readCell: vi.fn(), deleteRow: vi.fn() }
  const arranged = { rows, groups: null }
  render(
    <Grid
      {...{ arranged, actions, write }}
      table={shown}
      allRows={rows}
      config={config}
      setViewConfig={vi.fn()}
      insertRows={vi.fn()}
      editable
      canReorder
    />,
  )
  return write
}

test('a name and a setting of a column, given in one breath, are both kept', () => {
  const write = show()
  fireEvent.click(screen.getByRole('button', { name: 'Number' }))
  fireEvent.change(screen.getByLabelText('Column name'), { target: { value: 'Cost' } })
  fireEvent.change(screen.getByLabelText('Before it'), { target: { value: '£' } })
  fireEvent.change(screen.getByLabelText('Type'), { target: { value: 'text-short' } })
  expect(write.mock.calls.map(([{ schema }]) => schema?.columns[0])).toEqual([
    { id: 'cost', type: 'number', label: 'Cost', config: {} },
    { id: 'cost', type: 'number', label: 'Cost', config: { prefix: '£' } },
    { id: 'cost', type: 'text-short', label: 'Cost', config: {} },
  ])
})

test('copied cells bring the names of linked records, not their ids', async () => {
  const people = { ...table, id: 'people', schema: { columns: [{ id: 'name', type: 'text-short', label: 'Name', config: {} }] } } as Table
  const ada = { id: 'p1', tableId: 'people', cells: { name: 'Ada Berg' } } as unknown as TableRow
  useTableStore.setState({ tables: { people }, rows: { people: [ada] } })
  const who = { id: 'who', type: 'relation', label: 'Who', config: { tableId: 'people' } }
  const linked = { ...table, schema: { columns: [who] } } as unknown as Table
  show([{ ...costs[0], cells: { who: ['p1'] } } as unknown as TableRow], linked)
  await userEvent.click(await screen.findByText('Ada Berg'))
  const clipboardData = new DataTransfer()
  document.body.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }))
  expect(clipboardData.getData('text/plain')).toBe('Ada Berg')
})

test('a name pasted into a linked column links the record, unless two have that name', async () => {
  const people = { ...table, id: 'people', schema: { columns: [{ id: 'name', type: 'text-short', label: 'Name', config: {} }] } } as Table
  const names = ['Ada Berg', 'Berg, Ben', 'Eve', 'Eve']
  const rows = names.map((name, at) => ({ id: `p${at}`, tableId: 'people', cells: { name } }) as unknown as TableRow)
  useTableStore.setState({ tables: { people }, rows: { people: rows } })
  const who = { id: 'who', type: 'relation', label: 'Who', config: { tableId: 'people' } }
  const linked = { ...table, schema: { columns: [who] } } as unknown as Table
  const write = show([{ ...costs[0], cells: { who: ['p2'] } } as unknown as TableRow], linked)
  await userEvent.click(await screen.findByText('Eve'))
  const paste = (text: string) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', text)
    document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }
  paste('Berg, Ben')
  await vi.waitFor(() => expect(write.mock.lastCall?.[0].cells).toEqual([{ id: 'r1', cells: { who: ['p1'] } }]))
  paste('ada berg, Berg')
  expect(await screen.findByText(/“ada berg, Berg” does not fit its column/)).toBeTruthy()
  paste('Eve')
  expect(await screen.findByText(/“Eve” does not fit its column/)).toBeTruthy()
  expect(write).toHaveBeenCalledTimes(1)
})

test('a name typed into a column of links finds its record, also where nothing is linked yet', async () => {
  const people = { ...table, id: 'guests', schema: { columns: [{ id: 'name', type: 'text-short', label: 'Name', config: {} }] } } as Table
  const who = { id: 'who', type: 'relation', label: 'Who', config: { tableId: 'guests' } }
  const commitCell = vi.fn()
  const listRows = vi.fn(() => [{ id: 'ada', tableId: 'guests', cells: { name: 'Ada' } }] as unknown as TableRow[])
  answerCalls({ tables: { get: () => people, listRows } })
  show([{ ...costs[0], cells: {} } as unknown as TableRow], { ...table, schema: { columns: [who] } } as unknown as Table, commitCell)
  // The name follows the press at once: by then the records are there.
  await vi.waitFor(() => expect(useTableStore.getState().rows.guests).toBeTruthy())
  act(() => screen.getByRole('grid').focus())
  await userEvent.keyboard('{ArrowDown}Ada{Tab}')
  expect(commitCell.mock.calls).toEqual([['r1', 'who', ['ada']]])
})

test('files that become texts keep their names, also in rows that nobody has seen', async () => {
  const linked = { ...table, schema: { columns: [{ id: 'f', type: 'attachment', label: 'Bills', config: {} }] } } as unknown as Table
  const rows = Array.from({ length: 60 }, (_, at) => ({ ...costs[0], id: `r${at}`, cells: { f: [`bill${at}`] } }) as unknown as TableRow)
  const write = show(rows, linked)
  answerCalls({ files: { get: (id) => ({ id, originalName: `${id}.pdf` }) as never } })
  fireEvent.click(screen.getByRole('button', { name: /Bills/ }))
  fireEvent.change(await screen.findByRole('combobox', { name: /type/i }), { target: { value: 'text-short' } })
  await vi.waitFor(() => expect(write.mock.lastCall?.[0].cells?.at(-1)).toEqual({ id: 'r59', cells: { f: 'bill59.pdf' } }))
})

test('Enter presses the button of a cell for files, and does not go on to the next row', async () => {
  show()
  const chosen = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {})
  act(() => screen.getByRole('grid').focus())
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{Enter}')
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Attach to Bill' }))
  await userEvent.keyboard('{Enter}')
  expect(chosen).toHaveBeenCalledOnce()
  chosen.mockRestore()
})

test('the panel of a column added before stays closed when the next one is added', () => {
  answerCalls()
  const nothing = vi.fn()
  const head = (openRequest: number) => (
    <ColumnHeader
      {...{ index: 0, tableId: 't', openRequest, editable: true, isDragging: false, isDragOver: false, isDragAfter: false, isLast: false }}
      {...{ onRename: nothing, onRemove: nothing, onSetConfig: nothing, onSetType: nothing }}
      {...{ onContextMenu: nothing, onResizeStart: nothing, onReorderDown: nothing }}
      col={table.schema.columns[0] as Table['schema']['columns'][number]}
    />
  )
  const { rerender } = render(head(1))
  fireEvent.keyDown(screen.getByLabelText('Column name'), { key: 'Enter' })
  rerender(head(0))
  expect(screen.queryByLabelText('Column name')).toBeNull()
})

test('a word typed in a column of numbers is not lost without a word', async () => {
  show()
  const grid = screen.getByRole('grid')
  fireEvent.keyDown(grid, { key: 'Enter' })
  fireEvent.keyDown(grid, { key: '4' })
  fireEvent.change(screen.getByRole('textbox', { name: 'Number' }), { target: { value: 'about 40' } })
  fireEvent.keyDown(screen.getByRole('textbox', { name: 'Number' }), { key: 'Tab' })
  expect(screen.getByRole('status').textContent).toContain('“about 40” is not a number')
})

test('keys pressed on a button are for it alone: not for the chosen cell, nor for the desk, where they would delete the table', () => {
  const write = show()
  fireEvent.keyDown(screen.getByRole('grid'), { key: 'Enter' })
  const onDesk = vi.fn()
  addEventListener('keydown', onDesk)
  for (const name of ['Number', 'New row']) {
    const button = screen.getByRole('button', { name: new RegExp(name) })
    // Not prevented, so that the button is pressed.
    expect(fireEvent.keyDown(button, { key: 'Enter' })).toBe(true)
    fireEvent.keyDown(button, { key: 'Delete' })
    fireEvent.keyDown(button, { key: '7' })
  }
  removeEventListener('keydown', onDesk)
  expect([onDesk.mock.calls, write.mock.calls, screen.queryByRole('textbox')]).toEqual([[], [], null])
})

test('cutting takes what can be pasted again', () => {
  const write = show()
  screen.getByRole('grid').focus()
  fireEvent.keyDown(screen.getByRole('grid'), { key: 'a', ctrlKey: true })
  const clipboardData = { setData: vi.fn() }
  fireEvent.cut(screen.getByRole('grid'), { clipboardData })
  expect(clipboardData.setData).toHaveBeenCalledWith('text/plain', '5\t')
  expect(write).toHaveBeenCalledWith({ cells: [{ id: 'r1', cells: { cost: null } }] }, 'Cut')
})

test('Enter after Tab goes back to the column where the row was begun', () => {
  const three = ['r1', 'r2', 'r3'].map((id) => ({ id, tableId: 't', cells: {} })) as unknown as TableRow[]
  const columns = ['One', 'Two', 'Three'].map((label) => ({ id: label, type: 'text-short', label, config: {} }))
  const commitCell = vi.fn()
  show(three, { ...table, schema: { columns } } as unknown as Table, commitCell)
  const press = (...keys: string[]) => {
    for (const key of keys) fireEvent.keyDown(screen.queryByRole('textbox') ?? screen.getByRole('grid'), { key })
  }
  press('Enter', 'ArrowRight', 'a', 'Tab', 'b', 'Enter', 'c')
  // Whoever goes elsewhere by another key begins anew there.
  press('Escape', 'ArrowRight', 'd', 'Enter', 'e', 'Enter')
  expect(commitCell.mock.calls.map((call) => call.join(' '))).toEqual(['r1 Two a', 'r1 Three b', 'r2 Three d', 'r3 Three e'])
})

test('Tab behind the last word of the table goes on in a new row; with nothing written it leaves the table', () => {
  const write = show(
    [{ id: 'r1', tableId: 't', cells: {} }] as unknown as TableRow[],
    {
      ...table,
      schema: { columns: [{ id: 'name', type: 'text-short', label: 'Name', config: {} }] },
    } as unknown as Table,
  )
  const press = (key: string) => fireEvent.keyDown(screen.queryByRole('textbox') ?? screen.getByRole('grid'), { key })
  press('Enter')
  expect(press('Tab')).toBe(true)
  expect(write).not.toHaveBeenCalled()
  press('A')
  expect(press('Tab')).toBe(false)
  expect(write).toHaveBeenCalledExactlyOnceWith({ create: [{}] }, 'Add row')
})

test('Tab from an empty last cell goes on below too when something was written in that row', () => {
  const columns = ['Name', 'Notes'].map((label) => ({ id: label, type: 'text-short', label, config: {} }))
  const write = show(
    [{ id: 'r1', tableId: 't', cells: {} }] as unknown as TableRow[],
    { ...table, schema: { columns } } as unknown as Table,
  )
  const press = (key: string) => fireEvent.keyDown(screen.queryByRole('textbox') ?? screen.getByRole('grid'), { key })
  for (const key of ['Enter', 'Tab']) press(key)
  expect(press('Tab')).toBe(true)
  expect(write).not.toHaveBeenCalled()
  for (const key of ['Home', 'A', 'Tab']) press(key)
  expect(press('Tab')).toBe(false)
  expect(write).toHaveBeenCalledExactlyOnceWith({ create: [{}] }, 'Add row')
})

test('Enter from an empty last cell goes on below, and never back to the first word of the row', () => {
  const columns = ['Name', 'Notes'].map((label) => ({ id: label, type: 'text-short', label, config: {} }))
  const commitCell = vi.fn()
  const write = show(
    [{ id: 'r1', tableId: 't', cells: {} }] as unknown as TableRow[],
    { ...table, schema: { columns } } as unknown as Table,
    commitCell,
  )
  const press = (...keys: string[]) => {
    for (const key of keys) fireEvent.keyDown(screen.queryByRole('textbox') ?? screen.getByRole('grid'), { key })
  }
  press('Enter', 'A', 'Tab', 'Enter')
  screen.getByRole('grid').scrollLeft = 90
  press('Enter')
  expect(write).toHaveBeenCalledExactlyOnceWith({ create: [{}] }, 'Add row')
  // What is typed next is seen from its first letter on.
  expect(screen.getByRole('grid').scrollLeft).toBe(0)
  press('B', 'Escape')
  expect(commitCell.mock.calls.map(([id, column, text]) => [id, column, text])).toEqual([['r1', 'Name', 'A']])
})

const rowOf = (id: string, cells: object = {}) => ({ id, tableId: 't', cells }) as unknown as TableRow
const namedRow = (id: string) => rowOf(id, { name: id })

interface Changing {
  config?: TableViewConfig
  write?: () => Promise<TableRow[]>
  commitCell?: (id: string, column: string, text: unknown) => void
}
/** The rows of a table change while somebody is at work in it, and perhaps its columns. */
function showChanging(first: readonly string[], firstRows: TableRow[], given: Changing = {}) {
  answerCalls()
  const { config = {}, write = async () => [], commitCell = vi.fn() } = given
  const tableOf = (ids: readonly string[]) =>
    ({ ...table, schema: { columns: ids.map((id) => ({ id, type: 'text-short', label: id, config: {} })) } }) as unknown as Table
  const actions = { commitCell, readCell: vi.fn(), deleteRow: vi.fn() }
  const grid = (rows: TableRow[], shown: Table) => (
    <Grid
      {...{ actions, write, config, table: shown, allRows: rows, arranged: arrangeRows(shown.schema.columns, rows, config) }}
      {...{ setViewConfig: vi.fn(), insertRows: vi.fn(), editable: true, canReorder: !config.group }}
    />
  )
  const start = tableOf(first)
  const { rerender } = render(grid(firstRows, start))
  return (rows: TableRow[], ids?: readonly string[]) => rerender(grid(rows, ids ? tableOf(ids) : start))
}
const BY_KIND: TableViewConfig = { group: { columnId: 'kind', collapsed: [], direction: 'asc' } }
const BY_NAME: TableViewConfig = { group: { columnId: 'name', collapsed: [], direction: 'asc' } }

test('in groups a new row takes the very next key, and none of the old ones does', async () => {
  let rows = [rowOf('old', { name: 'Anna', kind: 'b' })]
  const commitCell = vi.fn()
  // The core takes its time.
  const write = () => {
    rows = [...rows, rowOf(`new${rows.length}`)]
    change(rows)
    return new Promise<TableRow[]>(() => {})
  }
  const change = showChanging(['name', 'kind'], rows, { config: BY_KIND, write, commitCell })
  fireEvent.click(screen.getByRole('button', { name: 'New row' }))
  await userEvent.keyboard('Ben{Enter}Cleo{Enter}')
  expect(commitCell.mock.calls.map(([id, , text]) => [id, text])).toEqual([
    ['new1', 'Ben'],
    ['new2', 'Cleo'],
  ])
})

test('in groups a row that was left empty moves with its first words, and the next ones get a row of their own', async () => {
  let rows = [rowOf('a', { name: 'Anna', kind: 'a' }), rowOf('c', { name: 'Cleo', kind: 'c' }), rowOf('empty')]
  const write = vi.fn(() => new Promise<TableRow[]>(() => {}))
  const commitCell = (id: string, column: string, text: unknown) => {
    rows = rows.map((one) => (one.id === id ? rowOf(id, { ...one.cells, [column]: text }) : one))
    change(rows)
  }
  const change = showChanging(['name', 'kind'], rows, { config: BY_KIND, write, commitCell })
  screen.getByRole('grid').focus()
  await userEvent.keyboard('{Control>}{End}{/Control}{Home}Ben{Tab}b{Enter}Dora')
  expect(rows.map(({ id, cells }) => [id, cells])).toEqual([
    ['a', { name: 'Anna', kind: 'a' }],
    ['c', { name: 'Cleo', kind: 'c' }],
    ['empty', { name: 'Ben', kind: 'b' }],
  ])
  expect(write).toHaveBeenCalledOnce()
})

test('Enter in the last row stores the cell also where a filter would hide a new row, and the next words change nothing', () => {
  const commitCell = vi.fn()
  const filter = { conjunction: 'and' as const, rules: [{ id: 'f', columnId: 'cost', operator: 'is-not-empty' }] }
  const write = show(costs, table, commitCell, { filter })
  const press = (key: string) => fireEvent.keyDown(screen.queryByRole('textbox') ?? screen.getByRole('grid'), { key })
  for (const key of ['Enter', '7', 'Enter', '8', 'Enter', '9', 'Tab', '1', 'Enter', '2']) press(key)
  expect([commitCell.mock.calls, screen.queryByRole('textbox'), write.mock.calls]).toEqual([[['r1', 'cost', 7]], null, []])
})

test('a word goes where it was begun, also when somebody adds a row above meanwhile', () => {
  const commitCell = vi.fn()
  const change = showChanging(['name'], [rowOf('mine')], { commitCell })
  fireEvent.keyDown(screen.getByRole('grid'), { key: 'Enter' })
  fireEvent.keyDown(screen.getByRole('grid'), { key: 'Enter' })
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Pho' } })
  change([rowOf('theirs'), rowOf('mine')])
  const field = screen.getByRole<HTMLInputElement>('textbox')
  expect(field.value).toBe('Pho')
  fireEvent.change(field, { target: { value: 'Photos' } })
  fireEvent.keyDown(field, { key: 'Enter' })
  fireEvent.blur(field)
  expect(commitCell.mock.calls.map(([id]) => id)).not.toContain('theirs')
  expect(commitCell).toHaveBeenLastCalledWith('mine', 'name', 'Photos')
})

test.each([
  ['puts another column before it', ['room', 'name', 'price'], ['Lamps']],
  ['deletes its column', ['price'], ['Lam']],
])('a word is written in no other column when somebody %s meanwhile', async (_, columns, stored) => {
  const commitCell = vi.fn()
  const rows = [rowOf('sofa', { name: 'sofa', price: '9' })]
  const change = showChanging(['name', 'price'], rows, { commitCell })
  await userEvent.click(screen.getByText('sofa'))
  await userEvent.keyboard('Lam')
  change(rows, columns)
  await userEvent.keyboard('ps{Tab}')
  expect(commitCell.mock.calls).toEqual(stored.map((text) => ['sofa', 'name', text]))
})

test('words for a row that somebody else deletes meanwhile are written over no other', async () => {
  const commitCell = vi.fn()
  const change = showChanging(['name'], ['sofa', 'bed', 'desk'].map(namedRow), { commitCell })
  act(() => screen.getByRole('grid').focus())
  await userEvent.keyboard('{Enter}{ArrowDown}Lam')
  change(['sofa', 'desk'].map(namedRow))
  await userEvent.keyboard('ps{Enter}')
  expect(commitCell.mock.calls.filter(([id]) => id !== 'bed')).toEqual([])
})

test.each([
  ['Insert row above', ['new', 'sofa', 'bed']],
  ['Insert row below', ['sofa', 'new', 'bed']],
])('%s: what is typed next belongs to the new row', async (label, order) => {
  const row = (id: string) => (id === 'new' ? rowOf(id, { name: '' }) : namedRow(id))
  const commitCell = vi.fn()
  const write = async () => {
    change(order.map(row))
    return [row('new')]
  }
  const change = showChanging(['name'], ['sofa', 'bed'].map(row), { write, commitCell })
  fireEvent.contextMenu(screen.getByText('sofa'))
  const item = useOpenMenu.getState().menu?.items.find((one) => 'label' in one && one.label === label)
  await act(async () => {
    if (item && 'onClick' in item) item.onClick?.()
    await new Promise(requestAnimationFrame)
  })
  fireEvent.keyDown(screen.getByRole('grid'), { key: 'L' })
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' })
  expect(commitCell).toHaveBeenLastCalledWith('new', 'name', 'L')
})

test('what is pasted goes where the keys were pressed, also when one has gone on by then', async () => {
  const write = vi.fn(async () => [])
  showChanging(['name'], ['sofa', 'bed'].map(namedRow), { write })
  await userEvent.click(screen.getByText('sofa'))
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', 'Lamp')
  document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await vi.waitFor(() =>
    expect(write).toHaveBeenCalledWith({ cells: [{ id: 'sofa', cells: { name: 'Lamp' } }], create: [] }, 'Paste 1 cell'),
  )
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('bed')
})

test('Clear in the menu of a cell empties that one, not the cell chosen before', async () => {
  const write = vi.fn(async () => [])
  showChanging(['name'], ['sofa', 'bed'].map(namedRow), { write })
  await userEvent.click(screen.getByText('sofa'))
  fireEvent.contextMenu(screen.getByText('bed'))
  const item = useOpenMenu.getState().menu?.items.find((one) => 'label' in one && one.label === 'Clear')
  if (item && 'onClick' in item) act(() => void item.onClick?.())
  expect(write).toHaveBeenCalledExactlyOnceWith({ cells: [{ id: 'bed', cells: { name: '' } }] }, 'Clear')
})

test('typing goes on in the chosen cell once a column has its new name', async () => {
  const commitCell = vi.fn()
  showChanging(['name'], ['sofa', 'bed'].map(namedRow), { commitCell })
  await userEvent.click(screen.getByText('bed'))
  await userEvent.click(screen.getByRole('button', { name: 'name' }))
  fireEvent.keyDown(screen.getByLabelText('Column name'), { key: 'Enter' })
  await userEvent.keyboard('Lamp{Enter}')
  expect(commitCell).toHaveBeenLastCalledWith('bed', 'name', 'Lamp')
})

test('a deleted column leaves the keyboard with the table, not with the desk around it', () => {
  const write = show()
  fireEvent.contextMenu(screen.getByRole('button', { name: 'Bill' }))
  const item = useOpenMenu.getState().menu?.items.find((one) => 'label' in one && one.label === 'Delete column')
  if (item && 'onClick' in item) act(() => void item.onClick?.())
  expect(write).toHaveBeenCalledOnce()
  expect(document.activeElement).toBe(screen.getByRole('grid'))
})

test('a letter typed with no cell chosen does not write over the first one', () => {
  show()
  fireEvent.keyDown(screen.getByRole('grid'), { key: '7' })
  expect(screen.queryByRole('textbox')).toBeNull()
})

test('a letter typed with the key of its accent is left to the browser, in a field whose old words are marked', () => {
  const words = { ...table, schema: { columns: [{ id: 'name', type: 'text-short', label: 'Name', config: {} }] } } as unknown as Table
  const commitCell = vi.fn()
  show([{ id: 'r1', tableId: 't', cells: { name: 'Anna' } }] as unknown as TableRow[], words, commitCell)
  const grid = screen.getByRole('grid')
  fireEvent.keyDown(grid, { key: 'Enter' })
  const goesOn = ['Dead', 'Shift', 'E'].map((key) => fireEvent.keyDown(grid, { key }))
  const field = screen.getByRole<HTMLInputElement>('textbox')
  expect([goesOn, field.value, field.selectionStart, field.selectionEnd]).toEqual([[true, true, true], 'Anna', 0, 4])
  expect(document.activeElement).toBe(field)
  fireEvent.blur(field)
  expect(commitCell).not.toHaveBeenCalled()
})

test('choices are written one below the other like any list, and become options', async () => {
  const commitCell = vi.fn()
  const choice = {
    schema: { columns: [{ id: 'kind', type: 'single-select', label: 'Kind', config: { options: [] } }] },
  } as unknown as Table
  const rows = ['r1', 'r2'].map((id) => ({ id, tableId: 't', cells: {} })) as unknown as TableRow[]
  show(rows, choice, commitCell)
  screen.getByRole('grid').focus()
  await userEvent.keyboard('{Enter}Pear{Enter}Plum{Tab}')
  expect(commitCell.mock.calls.map(([row, , , added]) => [row, added?.label])).toEqual([
    ['r1', 'Pear'],
    ['r2', 'Plum'],
  ])
})

test('a column that was taken back comes again with its panel closed', async () => {
  answerCalls()
  const props = { allRows: costs, arranged: { rows: costs, groups: null }, config: {}, editable: true, canReorder: true }
  const actions = { commitCell: vi.fn(), readCell: vi.fn(), deleteRow: vi.fn() }
  let shown = table
  const write = vi.fn(async ({ schema }: TableEdit): Promise<TableRow[]> => {
    if (schema) shown = { ...table, schema }
    rerender(grid(shown))
    return []
  })
  const grid = (known: Table) => <Grid {...props} {...{ actions, write }} table={known} setViewConfig={vi.fn()} insertRows={vi.fn()} />
  const { rerender } = render(grid(table))
  fireEvent.click(screen.getByRole('button', { name: 'Add column' }))
  const date = useOpenMenu.getState().menu?.items.find((item) => 'label' in item && item.label === 'Date')
  await act(async () => void (date && 'onClick' in date && date.onClick?.()))
  fireEvent.keyDown(await screen.findByLabelText('Column name'), { key: 'Enter' })
  rerender(grid(table))
  rerender(grid(shown))
  expect(screen.getByRole('button', { name: 'Date' })).toBeTruthy()
  expect(screen.queryByLabelText('Column name')).toBeNull()
})

test('a new table that is only looked at, on a slide, does not load for ever', () => {
  answerCalls()
  const widget = { id: 'w', taskId: '', kind: 'table', title: '', content: '', layout: null } as unknown as Widget
  render(
    <PresentationContext value={{ surface: 'embedded', display: 'data', editable: false }}>
      <TableWidget widget={widget} inline />
    </PresentationContext>,
  )
  expect(screen.getByText('Nothing is in this table yet.')).toBeTruthy()
})

test('what could not be saved is offered again only until it is saved with the next change', async () => {
  const words = {
    ...table,
    id: 'words',
    schema: { columns: [{ id: 'name', type: 'text-short', label: 'Name', config: {} }] },
  } as unknown as Table
  const rows = ['r1', 'r2'].map((id) => ({ id, tableId: 'words', cells: {} })) as unknown as TableRow[]
  let isFull = true
  const change = () => {
    if (isFull) throw new Error('The disk is full.')
  }
  answerCalls({ tables: { get: () => words, listRows: () => rows, change } })
  const widget = { id: 'w', taskId: '', kind: 'table', title: '', content: 'words', layout: null } as unknown as Widget
  render(<TableWidget widget={widget} />)
  const offered = () => useNoticeStore.getState().notice?.action?.label
  await userEvent.click(await screen.findByTestId('table-cell-0-0'))
  await userEvent.keyboard('chairs{Enter}')
  await vi.waitFor(() => expect(offered()).toBe('Try again'))
  isFull = false
  await userEvent.keyboard('tables{Enter}')
  await vi.waitFor(() => expect(offered()).toBeUndefined())
})

test('a view that somebody else chooses waits until the keyboard has left the table', async () => {
  const words = { ...table, id: 'calm', schema: { columns: ['a', 'b'].map((id) => ({ id, type: 'text-short', label: id, config: {} })) } }
  const rows = [{ id: 'calm row', tableId: 'calm', cells: {} }] as unknown as TableRow[]
  answerCalls({ tables: { get: () => words as unknown as Table, listRows: () => rows, change: () => {} } })
  const shown = (view: TableViewConfig['view']) => {
    const widget = { id: 'w', taskId: '', kind: 'table', title: '', content: 'calm', layout: JSON.stringify({ view }) } as unknown as Widget
    return <TableWidget widget={widget} />
  }
  const { rerender } = render(shown('grid'))
  await userEvent.click(await screen.findByTestId('table-cell-0-0'))
  await userEvent.keyboard('Dress')
  rerender(shown('list'))
  await userEvent.keyboard(' rehearsal{Tab}')
  await act(() => new Promise((done) => setTimeout(done, 20)))
  await userEvent.keyboard('with fog{Enter}')
  const cells = [...document.querySelectorAll('[data-cell]')].map((cell) => cell.textContent)
  expect(cells.slice(0, 2)).toEqual(['Dress rehearsal', 'with fog'])
  act(() => (document.activeElement as HTMLElement).blur())
  await vi.waitFor(() => expect(document.querySelector('[data-cell]')).toBeNull())
  // With its row a field goes unheard.
  await userEvent.type((await screen.findAllByRole('textbox'))[0] as HTMLElement, '!')
  rerender(shown('grid'))
  await userEvent.click(screen.getAllByRole('button', { name: 'Delete row' })[0] as HTMLElement)
  await vi.waitFor(() => expect(document.querySelector('[data-cell]')).toBeTruthy())
})

/** A table on a desk that shows only some of its rows, or shows them in groups. */
async function showNarrowed(names: readonly string[], config: TableViewConfig) {
  const id = `narrowed by ${Object.keys(config)}`
  const words = { ...table, id, schema: { columns: [{ id: 'name', type: 'text-short', label: 'Name', config: {} }] } } as unknown as Table
  const rows = names.map((name, sortOrder) => ({ id: `${id} ${name}`, tableId: id, cells: { name }, sortOrder })) as unknown as TableRow[]
  answerCalls({ tables: { get: () => words, listRows: () => rows, change: () => {} } })
  const widget = { id: 'w', taskId: '', kind: 'table', title: '', content: id, layout: JSON.stringify(config) } as unknown as Widget
  render(<TableWidget widget={widget} />)
  await userEvent.click(await screen.findByTestId('table-cell-0-0'))
  const shown = () => [...document.querySelectorAll('[data-cell]')].map((cell) => cell.textContent)
  return { shown, later: () => act(() => new Promise((done) => setTimeout(done, 650))) }
}

test('what is written in a filtered table stays in sight while a menu has the keyboard', async () => {
  const rule = { id: 'f', columnId: 'name', operator: 'contains', value: 'a' }
  const { shown, later } = await showNarrowed(['Anna', 'Clara'], { filter: { conjunction: 'and', rules: [rule] } })
  await userEvent.keyboard('Ben')
  const menu = document.body.appendChild(document.createElement('button'))
  menu.dataset.contextMenu = ''
  act(() => menu.focus())
  await later()
  expect(shown()).toEqual(['Ben', 'Clara'])
  menu.remove()
})

test('rows in groups do not move under the press that ends the writing', async () => {
  const { shown, later } = await showNarrowed(['Anna', 'Clara'], BY_NAME)
  await userEvent.keyboard('Zoe')
  const button = screen.getByRole('button', { name: 'New row' })
  fireEvent.pointerDown(button)
  fireEvent.mouseDown(button)
  expect(shown()).toEqual(['Zoe', 'Clara'])
  fireEvent.pointerUp(button)
  await later()
  expect(shown()).toEqual(['Clara', 'Zoe'])
})

test('rows that a filter hid come back between the chosen ones without being chosen, and one above moves them', () => {
  const rows = (...ids: string[]) => ({ rows: ids.map((id) => ({ id })) })
  const columns = [{ id: 'name' }]
  const { result, rerender } = renderHook((shown) => useGridSelection(shown.rows, columns), { initialProps: rows('first', 'last') })
  act(() => result.current.select({ r: 0, c: 0 }, { r: 1, c: 0 }))
  rerender(rows('above', 'first', 'last'))
  expect(result.current.range).toEqual({ r0: 1, c0: 0, r1: 2, c1: 0 })
  rerender(rows('above', 'first', 'hidden', 'last'))
  expect(result.current.range).toEqual({ r0: 1, c0: 0, r1: 1, c1: 0 })
})
