import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useEffect, useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { BUILTIN_THEMES } from '../../../../shared/slides/themes.ts'
import type { SlideTheme, TableElement } from '../../../../shared/slides/types.ts'
import { TableTab } from '../strips/elementTabs.tsx'
import { type ElementTools, ElementToolsProvider } from '../strips/tools.tsx'
import { CellEditor, FIRST_CELL, goOnInCell, hearCells } from './CellEditor.tsx'
import { SlideCanvas } from './SlideCanvas.tsx'

afterEach(cleanup)

const onTravel = vi.fn()
function Table({ given, typed, onCells }: { given: TableElement; typed?: string; onCells: (cells: string[][]) => void }) {
  const [table, setTable] = useState(given)
  const [at, setAt] = useState(FIRST_CELL)
  useEffect(() => hearCells((_, to) => setAt(to)), [])
  const set = (cells: string[][]) => {
    setTable({ ...table, cells })
    onCells(cells)
  }
  return <CellEditor table={table} at={at} typed={typed} onSet={set} onMove={setAt} onTravel={onTravel} onEnd={() => undefined} />
}

test('Tab goes from cell to cell, past those that are merged, and from the last into a new row', () => {
  const cells = [
    ['Both', ''],
    ['a', 'b'],
  ]
  const merges = [{ r: 0, c: 0, rows: 1, cols: 2 }]
  let latest = cells
  const given: TableElement = { id: 't', z: 1, type: 'table', x: 0, y: 0, w: 400, h: 100, merges, cells }
  render(
    <Table
      given={given}
      onCells={(next) => {
        latest = next
      }}
    />,
  )
  for (const value of ['All', 'one', 'two', 'three']) {
    fireEvent.change(screen.getByRole('textbox'), { target: { value } })
    fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Tab' })
  }
  expect(latest).toEqual([
    ['All', ''],
    ['one', 'two'],
    ['three', ''],
  ])
  // In the next cell the browser would bring back words of the last one.
  expect(fireEvent.keyDown(screen.getByRole('textbox'), { key: 'z', ctrlKey: true })).toBe(false)
  expect(onTravel).toHaveBeenCalledWith('undo')
})

test('whoever adds a row or column while writing in a cell goes on in it', () => {
  let table: TableElement = { id: 't', z: 1, type: 'table', x: 0, y: 0, w: 400, h: 100, cells: [['Arch', '480']] }
  const host = {
    store: { subscribe: () => () => undefined },
    single: table,
    changeElement: (_id: string, change: (element: TableElement) => TableElement) => {
      table = change(table)
    },
  } as unknown as ElementTools['host']
  render(
    <ElementToolsProvider value={{ host, name: 'slides' } as ElementTools}>
      <TableTab />
      <Table given={table} onCells={() => undefined} />
    </ElementToolsProvider>,
  )
  fireEvent.click(screen.getByRole('button', { name: 'Add row' }))
  expect([table.cells, document.activeElement?.getAttribute('aria-label')]).toEqual([
    [
      ['Arch', '480'],
      ['', ''],
    ],
    'Row 2, column 1',
  ])
  fireEvent.click(screen.getByRole('button', { name: 'Add column' }))
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Row 1, column 3')
})

test('rows of a spreadsheet that are pasted into a cell fill as many', () => {
  let latest: string[][] = []
  const given: TableElement = { id: 't', z: 1, type: 'table', x: 0, y: 0, w: 400, h: 100, cells: [['Act', 'Time']] }
  render(
    <Table
      given={given}
      onCells={(next) => {
        latest = next
      }}
    />,
  )
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Tab' })
  fireEvent.paste(screen.getByRole('textbox'), { clipboardData: { getData: () => '18:00\tTent\n19:30\tStage\n' } })
  expect(latest).toEqual([
    ['Act', '18:00', 'Tent'],
    ['', '19:30', 'Stage'],
  ])
})

test.each([
  ['a new table', 'Column 1', 'T', 'T'],
  ['a filled one', 'Cost', 's', 'Costs'],
])('letters that are typed on %s are written in its first cell', (_, text, typed, expected) => {
  let latest: string[][] = []
  const given: TableElement = { id: 't', z: 1, type: 'table', x: 0, y: 0, w: 400, h: 100, cells: [[text]] }
  render(
    <Table
      given={given}
      typed={typed}
      onCells={(next) => {
        latest = next
      }}
    />,
  )
  expect(latest).toEqual([[expected]])
})

test('letters that are typed on a table go into the cell that was pressed, as long as it is there', () => {
  const given: TableElement = {
    ...{ id: 't', z: 1, type: 'table', x: 0, y: 0, w: 400, h: 100 },
    cells: [
      ['River', 'Length'],
      ['Nile', '6650'],
    ],
  }
  const none = () => undefined
  const canvas = (cells: string[][], editing: string | null) => (
    <SlideCanvas
      slide={{ id: 's', elements: [{ ...given, cells }] } as never}
      theme={BUILTIN_THEMES[0] as SlideTheme}
      width={1280}
      selectedIds={new Set('t')}
      host={{} as never}
      editing={editing}
      opening={{ typed: '' }}
      {...{ onEditing: none, onSelect: none, onSelectMany: none, onUpdateElement: none, onMoveMany: none, onSetCells: none }}
    />
  )
  const { rerender } = render(canvas(given.cells, null))
  const pressed = screen.getByText('6650').closest('td') as HTMLElement
  vi.spyOn(pressed, 'getBoundingClientRect').mockReturnValue({ left: 200, right: 400, top: 50, bottom: 100 } as DOMRect)
  fireEvent.pointerDown(pressed, { button: 0, clientX: 300, clientY: 70 })
  rerender(canvas(given.cells, 't'))
  expect(screen.getByRole('textbox').getAttribute('aria-label')).toBe('Row 2, column 2')
  rerender(canvas(given.cells, null))
  // A row that is added now is what one types in next.
  act(() => goOnInCell('t', { r: 2, c: 0 }))
  rerender(canvas([...given.cells, ['', '']], 't'))
  expect(screen.getByRole('textbox').getAttribute('aria-label')).toBe('Row 3, column 1')
  rerender(canvas(given.cells, null))
  rerender(canvas(given.cells.slice(0, 1), 't'))
  expect(screen.getByRole('textbox').getAttribute('aria-label')).toBe('Row 1, column 1')
})
