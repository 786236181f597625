import { expect, test, vi } from 'vitest'
import { CELLS_TYPE } from '../../../../shared/interchange/cells/block.ts'
import { formatCellValue } from '../../../../shared/interchange/cells/formatCellValue.ts'
import { form } from '../../../../shared/interchange/forms.ts'
import { normalizeSheetBody, type Sheet } from '../../../../shared/sheets/body.ts'
import { NUMBER_FORMAT_PRESETS } from '../../../../shared/sheets/presets.ts'
import { moveLines } from '../../../../shared/sheets/structure.ts'
import { regionOf, settleTyped } from '../../../../shared/sheets/typedText.ts'
import type { LivePeople } from '../../lib/documents/liveEditing.ts'
import { useNoticeStore } from '../../lib/notice/notices.ts'
import { createSheetActions } from './actions.ts'
import { arrivingCells } from './arriving.ts'
import { clearCells, copyCells, pasteCells } from './clipboard.ts'
import { beginEdit, cancelEdit, commitEdit, pointAt, pointByArrow, settledText, typeText } from './editing.ts'
import { bodyOfFile, valuesOf, withClearAmounts, withEveryCell } from './files.ts'
import { answerMove, pressHead, releaseHead } from './heads.ts'
import { SheetSession } from './session.ts'
import { announceEditor, leaveTo, placesIn, recallSteps, rememberSteps, succeed, takeBack } from './succession.ts'
import { addTab, deleteTab, renameTab, showTab } from './tabs.ts'

const open = (rows: string[][], more: object = {}, readOnly = false) => {
  const onChange = vi.fn()
  const columns = (rows[0] ?? []).map((_, c) => String.fromCharCode(65 + c))
  const body = normalizeSheetBody({ version: 2, sheets: [{ id: 'one', name: 'Data', columns, rows, ...more }], activeSheet: 0 })
  return { session: new SheetSession(body, { readOnly, onChange }), onChange }
}
const type = (session: SheetSession, r: number, c: number, text: string) => {
  session.select({ r, c })
  typeText(session, text)
  return commitEdit(session, 'down')
}

test('every change is one step back and forth, the letters of a name are one together', () => {
  const { session, onChange } = open([['1'], ['=A1*2']])
  type(session, 0, 0, '5')
  expect([session.cellText(1, 0), session.state.active]).toEqual(['10', { r: 1, c: 0 }])
  for (const name of ['P', 'Pr', 'Pri']) session.change((sheet) => ({ ...sheet, columns: [name] }), { run: 'header' })
  session.undo()
  expect(session.sheet.columns).toEqual(['A'])
  session.undo()
  expect([session.cellText(1, 0), session.state.canUndo]).toEqual(['2', false])
  session.redo()
  expect([session.cellText(1, 0), onChange.mock.lastCall?.[0]]).toEqual(['10', session.state.body])
})

test('a strict rule refuses what would be shown, be it typed or computed', () => {
  const rule = { kind: 'number', op: 'between', value: 0, value2: 10 }
  const { session } = open([['4', '']], { validations: [{ id: 'v', range: 'B1', rule, strict: true }] })
  expect(type(session, 0, 1, '11')).toBe(false)
  expect(session.state.notice).toBe('"11" is not allowed in B1 by its data validation.')
  expect(type(session, 0, 1, '=A1*5')).toBe(false)
  expect(type(session, 0, 1, '=A1*2')).toBe(true)
  expect(session.cellText(0, 1)).toBe('8')
})

test('a formula is pointed together: arrows from its end, presses anywhere it goes on', () => {
  const { session } = open([
    ['', '', '', ''],
    ['', '', '', ''],
    ['', '', '', ''],
  ])
  session.select({ r: 1, c: 1 })
  beginEdit(session, '=A1+')
  expect(pointByArrow(session, 'right', false)).toBe(true)
  expect(session.state.editText).toBe('=A1+C2')
  pointByArrow(session, 'down', false)
  expect(session.state.editText).toBe('=A1+C3')
  typeText(session, '=A1+C3,')
  pointAt(session, { r: 0, c: 0 }, false)
  pointAt(session, { r: 1, c: 0 }, true)
  expect(session.state.editText).toBe('=A1+C3,A1:A2')
  typeText(session, '=A1')
  expect([pointByArrow(session, 'left', false), pointAt(session, { r: 0, c: 0 }, false)]).toEqual([false, false])
})

test('tabs have names that formulas can use, and keep what points at them', () => {
  const { session } = open([['7']])
  addTab(session)
  type(session, 0, 0, '=Data!A1')
  renameTab(session, 0, "It's new")
  expect([session.sheet.rows[0]?.[0], session.cellText(0, 0)]).toEqual(["='It’s new'!A1", '7'])
  renameTab(session, 1, "IT'S NEW")
  expect(session.sheet.name).toBe('IT’S NEW 2')
  deleteTab(session, 0)
  expect([session.state.body.sheets.length, session.tab, session.sheet.name]).toEqual([1, 0, 'IT’S NEW 2'])
  expect(session.state.notice).toContain('Undo brings it back')
  session.undo()
  expect([session.state.body.sheets.length, session.state.notice]).toEqual([2, null])
})

test('a newer version from elsewhere takes the place of the open one without ending what is typed', () => {
  const [before, after] = [open([['1', '']]).session, open([['2', '']])]
  before.select({ r: 0, c: 1 })
  typeText(before, 'typ')
  expect(leaveTo('plan', before)).toBe(false)
  announceEditor('plan')
  expect(leaveTo('plan', before)).toBe(true)
  succeed('plan', after.session)
  expect(takeBack('plan', before)).toBe(false)
  commitEdit(after.session)
  expect(after.session.sheet.rows).toEqual([['2', 'typ']])
})

test('a list that reaches the last row goes on below it', () => {
  const { session } = open([['']])
  for (const text of ['one', 'two', 'three']) {
    typeText(session, text)
    commitEdit(session, 'down')
  }
  expect(session.sheet.rows.flat()).toEqual(['one', 'two', 'three', ''])
  session.undo()
  expect(session.sheet.rows.flat()).toEqual(['one', 'two', ''])
})

test('every cell of a body can be reached, however few columns and rows it names', () => {
  const reached = (sheet: object) => {
    const [first] = withEveryCell(normalizeSheetBody({ version: 2, sheets: [sheet] })).sheets
    return [first?.columns.length, first?.rows.length]
  }
  expect(reached({ rows: [['a', 'b', 'c']] })).toEqual([3, 100])
  expect(reached({ columns: ['Name'], rows: [] })).toEqual([48, 100])
})

test.each([
  ['1.125', '1.126', '1.126'],
  ['1.125', '1,250', '1.250'],
  ['7', '1.250', '1250'],
  ['1,250', '1,251', '1,251'],
])('where the comma parts decimals, %s that is mended to %s is %s', (before, text, kept) => {
  const { session } = open([[before]])
  expect(settledText(session.sheet, { r: 0, c: 0, typed: false, before }, text, regionOf('de-DE'))).toBe(kept)
})

test('plain text for other programs holds results and no empty ends', () => {
  const { session } = open([
    ['2', '=A1/3', '', ''],
    ['=SEQUENCE(2)', '-1.234,50', '', ''],
    ['', '', '', ''],
    ['', '', '', ''],
  ])
  expect(valuesOf(session).sheets[0]?.rows).toEqual([
    ['2', '0.666666666666667'],
    ['1', '-1234.50'],
    ['2', ''],
  ])
})

test('a plain file says the same amounts where the comma parts decimals', () => {
  const german = regionOf('de-DE')
  const numFmt = { kind: 'number', decimals: 0, thousands: true } as const
  const { session } = open([['1.125', '=9/8', '$1,234', '1250', '12.50', 'v1.125']], { formats: { '0,3': { numFmt } } })
  const { rows, formats } = withClearAmounts(valuesOf(session).sheets[0] as Sheet, german)
  expect([rows, formats]).toEqual([[['1.1250', '1.1250', '$1234', '1250', '12.50', 'v1.125']], {}])
  expect(rows.flat().map((text) => settleTyped(text, german))).toEqual(rows.flat())
})

test('a read-only sheet can be looked at and not changed', () => {
  const { session, onChange } = open([['1', '2']], {}, true)
  const actions = createSheetActions(session)
  beginEdit(session, 'x')
  actions.deleteSelection()
  actions.format({ bold: true })
  actions.insertRowAbove()
  actions.addSheet()
  expect([session.state.edit, session.sheet.rows, session.state.body.sheets.length, onChange.mock.calls.length]).toEqual([
    null,
    [['1', '2']],
    1,
    0,
  ])
})

test('formats are laid over the selection, cleared without leaving anything, and the filter goes with its funnels', () => {
  const { session } = open([['1', '2']])
  const actions = createSheetActions(session)
  actions.selectAll()
  actions.format({ bold: true, color: '#ff0000' })
  actions.format({ bold: undefined })
  expect(session.sheet.formats).toEqual({ '0,0': { color: '#ff0000' }, '0,1': { color: '#ff0000' } })
  actions.toggleFilter()
  session.change((sheet) => ({ ...sheet, filters: { 0: ['1'] } }))
  expect(session.rows.hidden.has(0)).toBe(true)
  actions.toggleFilter()
  expect([session.sheet.filters, session.rows.hidden.size]).toEqual([undefined, 0])
})

test.each([
  ['€50', '€50.00'],
  ['12,50 €', '€12.50'],
  ['50 EUR', '€50.00'],
  ['CHF 5', 'CHF 5.00'],
  ['$5', '$5.00'],
])('the currency format leaves "%s" its currency', (typed, shown) => {
  const { session } = open([[typed]])
  const currency = NUMBER_FORMAT_PRESETS.find(({ format }) => format.kind === 'currency')
  createSheetActions(session).numberFormat(currency?.format ?? { kind: 'general' })
  expect(formatCellValue(session.cellText(0, 0), session.sheet.formats?.['0,0']?.numFmt)).toBe(shown)
  // Typed where dollars are shown already, it keeps it too.
  const { session: later } = open([['1']], { formats: { '0,0': { numFmt: { kind: 'currency', decimals: 2, symbol: '$' } } } })
  type(later, 0, 0, typed)
  expect(formatCellValue(later.cellText(0, 0), later.sheet.formats?.['0,0']?.numFmt)).toBe(shown)
})

test('a move that was asked about leaves what others have written since', () => {
  const { session } = open([['1'], ['=A1'], ['']])
  const drop = () => {
    session.store.setState({ headerDrag: { kind: 'row', band: [0, 0], moved: true, over: 2 } })
    releaseHead(session)
  }
  drop()
  session.takeIn(open([['1'], ['=A1'], ['words']]).session.state.body)
  answerMove(session, 'fixed')
  expect(session.sheet.rows.flat()).toEqual(['1', '=A1', 'words'])
  drop()
  answerMove(session, 'fixed')
  expect(session.sheet.rows.flat()).toEqual(['=A2', '1', 'words'])
})

test('amounts pasted among dollars keep their currency; a formula counts what stands there', () => {
  const [euros, dollars] = ['€', '$'].map((symbol) => ({ numFmt: { kind: 'currency', decimals: 2, symbol } }))
  const rows = [
    ['5', '7', '=A1*2'],
    ['', '', ''],
  ]
  const formats = { '0,0': euros, '0,2': euros, '1,0': dollars, '1,1': dollars, '1,2': dollars }
  const { session } = open(rows, { formats })
  const shown = () => [0, 1, 2].map((c) => formatCellValue(session.cellText(1, c), session.sheet.formats?.[`1,${c}`]?.numFmt))
  session.select({ r: 1, c: 0 })
  pasteCells(session, '€9\t3')
  expect(shown()).toEqual(['€9.00', '$3.00', ''])
  session.undo()
  session.select({ r: 0, c: 0 }, { r: 0, c: 2 })
  const data = new DataTransfer()
  copyCells(session, data, false)
  session.select({ r: 1, c: 0 })
  pasteCells(session, data.getData('text/plain'))
  expect(shown()).toEqual(['€5.00', '$7.00', '$10.00'])
})

test('what is worked out from euros is formatted as euros', () => {
  const { session } = open([['2', '€1.29', '=A1*B1']])
  session.select({ r: 0, c: 2 })
  createSheetActions(session).numberFormat({ kind: 'currency', decimals: 2, symbol: '$' })
  expect(session.sheet.formats?.['0,2']?.numFmt).toMatchObject({ symbol: '€' })
})

test('a column grows with a figure that has no room in it, unless somebody made it narrow', () => {
  const { session } = open([['1234567890123456', '12']], { colWidths: { 1: 40 } })
  const actions = createSheetActions(session)
  const before = session.sheet
  session.select({ r: 0, c: 1 }, { r: 0, c: 0 })
  actions.numberFormat({ kind: 'currency', decimals: 2, symbol: '€' })
  const { colWidths = {} } = session.sheet
  expect([colWidths[1], (colWidths[0] ?? 0) > 150]).toEqual([40, true])
  session.undo()
  expect(session.sheet).toBe(before)
})

test('a format for whole columns is stored once, and single cells differ from it', () => {
  const { session } = open(Array.from({ length: 5000 }, () => ['1', '2']))
  const actions = createSheetActions(session)
  actions.selectAll()
  actions.format({ bold: true })
  session.select({ r: 7, c: 1 })
  actions.format({ bold: undefined })
  expect([session.sheet.columnFormats, session.sheet.formats]).toEqual([{ 0: { bold: true }, 1: { bold: true } }, { '7,1': {} }])
  actions.insertColLeft()
  expect([session.sheet.columnFormats, actions.activeFormat]).toEqual([{ 0: { bold: true }, 2: { bold: true } }, undefined])
})

test('a figure typed among percentages is one, however it is written', () => {
  const { session } = open([[''], [''], [''], [''], ['']], { columnFormats: { 0: { numFmt: { kind: 'percent', decimals: 0 } } } })
  for (const [r, text] of ['20', '0.2', '20%', '=10*2', 'sale'].entries()) type(session, r, 0, text)
  expect(session.sheet.rows.slice(0, 5).flat()).toEqual(['20%', '0.2', '20%', '=10*2', 'sale'])
})

test('what is typed after the head of a row or column was pressed stands at its beginning', () => {
  const { session } = open([
    ['a', 'b', ''],
    ['c', 'd', ''],
  ])
  pressHead(session, 'row', 1, false)
  createSheetActions(session).insertRowAbove()
  typeText(session, 'new')
  commitEdit(session, 'down')
  pressHead(session, 'col', 2, false)
  typeText(session, 'top')
  commitEdit(session)
  expect(session.sheet.rows).toEqual([
    ['a', 'b', 'top'],
    ['new', '', ''],
    ['c', 'd', ''],
  ])
})

test('what is done to the rows around them leaves rows alone that a filter hides', () => {
  const rows = [['Open'], ['Done'], ['Open'], ['Last']]
  const filtered = () => {
    const { session } = open(rows, { filters: { 0: ['Done'] } })
    session.select({ r: 0, c: 0 }, { r: 2, c: 0 })
    return session
  }
  const afterwards = (change: (session: SheetSession) => void) => {
    const session = filtered()
    change(session)
    return session.sheet.rows.flat()
  }
  expect(afterwards((session) => createSheetActions(session).deleteSelection())).toEqual(['', 'Done', '', 'Last'])
  expect(afterwards((session) => pasteCells(session, 'New'))).toEqual(['New', 'Done', 'New', 'Last'])
  expect(afterwards((session) => pasteCells(session, 'One\nTwo\nThree'))).toEqual(['One', 'Done', 'Two', 'Three'])
  expect(afterwards((session) => createSheetActions(session).deleteRow())).toEqual(['Done', 'Last'])
  const marked = filtered()
  createSheetActions(marked).format({ bg: '#fef9c3' })
  expect(Object.keys(marked.sheet.formats ?? {})).toEqual(['0,0', '2,0'])
})

test('a filter that hides everything leaves the headings', () => {
  const rows = [
    ['Name', 'Price'],
    ['a', '1'],
    ['b', '2'],
  ]
  const hidden = (more: object, cells = rows) => [
    ...open(cells, { filters: { 0: ['Offer', 'Name', 'a', 'b'] }, ...more }).session.filteredRows,
  ]
  expect([hidden({}), hidden({ freeze: { rows: 2, cols: 0 } }), hidden({}, [['Offer', ''], ...rows])]).toEqual([[1, 2], [2], [2, 3]])
})

test('a filter leaves the free rows below the list, and a row that is begun there', () => {
  const rows = [
    ['a', '1'],
    ['', '2'],
    ['b', '3'],
    ['', ''],
    ['', ''],
  ]
  const { session } = open(rows, { filters: { 0: ['', 'b'] } })
  expect([...session.filteredRows]).toEqual([1, 2])
  session.change((sheet) => ({ ...sheet, rows: sheet.rows.with(3, ['', '4']) }))
  expect([...session.filteredRows]).toEqual([1, 2])
})

test('a new row is in sight where a filter hides blanks, and what the filter hides stays hidden', () => {
  const insertBelow = (rows: string[][]) => {
    const { session } = open(rows, { filters: { 0: ['', 'b'] } })
    session.select({ r: 0, c: 0 })
    createSheetActions(session).insertRowBelow()
    return session
  }
  const session = insertBelow([['a'], ['b'], ['a']])
  expect([session.sheet.rows.flat(), [...session.filteredRows], session.state.notice]).toEqual([['a', '', 'b', 'a'], [2], null])
  session.undo()
  expect([session.sheet.rows.length, session.sheet.filters]).toEqual([3, { 0: ['', 'b'] }])

  const withBlanks = insertBelow([['a'], [''], ['a']])
  expect([...withBlanks.filteredRows]).toEqual([1, 2])
  expect(withBlanks.state.notice).toContain('A filter hides the new row')
})

test('what is cut is followed by the formulas that name it, also into another tab', () => {
  const { session } = open([
    ['5', '=A1*1000', '=SUM(A1:A2)'],
    ['', '=B1', ''],
    ['', '', ''],
  ])
  const clipboard = new Map<string, string>()
  const cut = (r: number, c: number) => {
    session.select({ r, c })
    copyCells(session, { setData: (type: string, text: string) => void clipboard.set(type, text) } as unknown as DataTransfer, true)
  }
  const paste = () => pasteCells(session, clipboard.get('text/plain') ?? '')
  cut(0, 0)
  session.select({ r: 2, c: 0 })
  paste()
  expect(session.sheet.rows).toEqual([
    ['', '=A3*1000', '=SUM(A1:A2)'],
    ['', '=B1', ''],
    ['5', '', ''],
  ])
  cut(0, 1)
  addTab(session)
  paste()
  expect([session.sheet.rows[0]?.[0], session.cellText(0, 0)]).toEqual(['=Data!A3*1000', '5000'])
  expect(session.state.body.sheets[0]?.rows[1]?.[1]).toBe("='Sheet 2'!A1")
  session.undo()
  expect(session.state.body.sheets[0]?.rows[1]?.[1]).toBe('=B1')
})

test('a copy can be pasted without its formulas, and holds only what a filter shows', () => {
  const { session } = open([
    ['4', '=A1/3'],
    ['5', '=A2/3'],
    ['6', '=A3/3'],
    ['', ''],
  ])
  const written = new Map<string, string>()
  const copy = () => copyCells(session, { setData: (type: string, text: string) => written.set(type, text) } as never, false)
  session.select({ r: 0, c: 1 })
  copy()
  // Whoever reads the text gets the figure, and the same figure from elsewhere is no formula.
  const shown = written.get('text/plain') ?? ''
  expect(shown).toBe('1.333333')
  session.select({ r: 3, c: 1 })
  pasteCells(session, shown, '')
  expect(session.sheet.rows[3]).toEqual(['', '1.333333'])
  pasteCells(session, shown, written.get(CELLS_TYPE))
  expect(session.sheet.rows[3]).toEqual(['', '=A4/3'])
  session.pastesValues = true
  pasteCells(session, shown, written.get(CELLS_TYPE))
  expect(session.sheet.rows[3]).toEqual(['', '1.33333333333333'])
  session.change((sheet) => ({ ...sheet, filters: { 0: ['5'] } }))
  session.select({ r: 0, c: 0 }, { r: 2, c: 1 })
  copy()
  expect(written.get('text/plain')).toBe('4\t1.33333333333333\n6\t2')
})

test('one column below a merged title is one column, and the title outlives the column or row in which it stood', () => {
  const { session } = open(
    [
      ['Prices', '', ''],
      ['Tube', '7', '5'],
      ['Pump', '20', '12'],
    ],
    { merges: [{ r1: 0, c1: 0, r2: 0, c2: 2 }], formats: { '0,0': { bold: true } } },
  )
  const actions = createSheetActions(session)
  pressHead(session, 'col', 1, false)
  clearCells(session)
  expect(session.sheet.rows).toEqual([
    ['Prices', '', ''],
    ['Tube', '', '5'],
    ['Pump', '', '12'],
  ])
  actions.undo()
  pressHead(session, 'col', 0, false)
  actions.deleteCol()
  expect([session.sheet.rows, session.sheet.merges, session.sheet.formats?.['0,0']]).toEqual([
    [
      ['Prices', ''],
      ['7', '5'],
      ['20', '12'],
    ],
    [{ r1: 0, c1: 0, r2: 0, c2: 1 }],
    { bold: true },
  ])
  session.changeBody(moveLines(session.state.body, session.tab, 'col', [1, 0]).fixed)
  expect(session.sheet.rows.slice(0, 2)).toEqual([
    ['Prices', ''],
    ['5', '7'],
  ])
})

test('undo takes back what is still being typed, and a merge is one cell wherever it is pressed', () => {
  const { session } = open(
    [
      ['1', ''],
      ['', ''],
    ],
    { merges: [{ r1: 0, c1: 0, r2: 1, c2: 1 }] },
  )
  const actions = createSheetActions(session)
  session.select({ r: 1, c: 1 })
  pasteCells(session, '7')
  expect(session.sheet.rows).toEqual([
    ['7', ''],
    ['', ''],
  ])
  typeText(session, '8')
  actions.undo()
  expect([session.sheet.rows[0]?.[0], session.state.canRedo]).toEqual(['7', true])
  actions.mergeCells()
  pasteCells(session, '7\t9')
  actions.mergeCells()
  expect([session.sheet.merges?.length, session.sheet.rows[0]]).toEqual([1, ['7', '']])
  expect(useNoticeStore.getState().notice?.text).toMatch(/3 cells emptied/)
})

test('a formula takes its cells from another tab, and is written where it was begun', () => {
  const { session } = open([
    ['7', ''],
    ['', ''],
  ])
  addTab(session)
  renameTab(session, 1, 'My costs')
  type(session, 1, 1, '5')
  showTab(session, 0)
  session.select({ r: 0, c: 1 })
  typeText(session, '=SUM(')
  showTab(session, 1)
  pointAt(session, { r: 0, c: 1 }, false)
  pointAt(session, { r: 1, c: 1 }, true)
  expect(session.state.editText).toBe("=SUM('My costs'!B1:B2")
  expect(commitEdit(session, 'down')).toBe(true)
  expect([session.tab, session.cellText(0, 1), session.state.active]).toEqual([0, '5', { r: 1, c: 1 }])
})

test('entries go along the row with Tab, Enter begins the next one below the first, and an arrow goes straight down', () => {
  const { session } = open([
    ['', '', ''],
    ['', '', ''],
    ['', '', ''],
  ])
  for (const [text, way, key] of [
    ['a', 'right', 'Tab'],
    ['b', 'right', 'Tab'],
    ['c', 'down', 'Enter'],
    ['d', 'right', 'Tab'],
    ['e', 'down', 'Arrow'],
  ] as const) {
    typeText(session, text)
    commitEdit(session, way, key)
  }
  expect([session.sheet.rows.slice(0, 2), session.state.active]).toEqual([
    [
      ['a', 'b', 'c'],
      ['d', 'e', ''],
    ],
    { r: 2, c: 1 },
  ])
  // Later it is a cell like any other.
  session.select({ r: 1, c: 1 })
  typeText(session, 'f')
  commitEdit(session, 'down')
  expect(session.state.active).toEqual({ r: 2, c: 1 })
})

test.each([
  [
    '03.01.2026;Food;-61,01\n04.01.2026;Rent;-900,00',
    [
      ['2026-01-03', 'Food', '-61,01'],
      ['2026-01-04', 'Rent', '-900,00'],
    ],
  ],
  ['Dear Ann,\nthank you, and see you', [['Dear Ann,'], ['thank you, and see you']]],
  ['12,50\n13,20', [['12,50'], ['13,20']]],
])('the copied text %j becomes rows as people mean it', (text, rows) => {
  const { session } = open([['']])
  pasteCells(session, text)
  expect(session.sheet.rows.slice(0, rows.length)).toEqual(rows)
})

test('what documents hand over keeps its tables, and its lines', () => {
  const line = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const cell = (...texts: string[]) => ({ type: 'tableCell', content: texts.map(line) })
  const table = { type: 'table', content: [{ type: 'tableRow', content: [cell('a', 'b'), cell('c')] }] }
  expect(arrivingCells([form('docNodes', [line('Costs'), { type: 'paragraph' }, table])])).toEqual({ rows: [['Costs'], ['a\nb', 'c']] })
  expect(arrivingCells([form('link', { href: 'ombrix://document/1' })])).toBeNull()
})

test('dates, amounts and their totals have the room that they had in a workbook', () => {
  const sheet = {
    id: 'a',
    name: 'A',
    columns: ['A', 'B', 'C', 'D'],
    rows: [
      ['Day', 'Text', '1234567890123', '8350.4'],
      ['2026-11-03', '1 of many words', '', '2499.9'],
      ['', '', '', '=SUM(D1:D2)'],
    ],
  }
  const widths = { 0: 63, 1: 63, 2: 30, 3: 61 }
  const [read] = bodyOfFile({ version: 2, sheets: [{ ...sheet, colWidths: widths }], activeSheet: 0 }, 'x.xlsx').sheets
  // "10850.3" is one digit longer than what it adds up.
  expect(read?.colWidths).toEqual({ ...widths, 0: 96, 3: 71 })
})

test('whoever comes back to a sheet can still undo, unless somebody else has changed it', () => {
  const { session } = open([['1']])
  type(session, 0, 0, '2')
  session.end()
  rememberSteps('plan', session)
  const stored = normalizeSheetBody(JSON.parse(JSON.stringify(session.state.body)))
  const history = recallSteps('plan', withEveryCell(stored))
  const again = history && new SheetSession(stored, { readOnly: false, onChange: () => undefined, history })
  again?.undo()
  expect(again?.cellText(0, 0)).toBe('1')
  rememberSteps('plan', session)
  expect(recallSteps('plan', open([['3']]).session.state.body)).toBeNull()
})

test.each([
  ['', 'Bring the ladder', 'Borrow chairs', 'Borrow chairs / Bring the ladder'],
  ['Ladder', 'Ladder and rope', 'Long Ladder', 'Long Ladder and rope'],
  ['Ladder', 'Ladder', 'Chairs', 'Chairs'],
  ['12', '13', '14', '13'],
  ['Ladder', 'Rope', 'Ladder', 'Rope'],
])('a shared cell with %j, in which one writes %j and another %j meanwhile, has %j', (before, own, other, both) => {
  const { session } = open([[before]])
  session.people = {} as LivePeople
  beginEdit(session)
  typeText(session, own)
  session.takeIn(open([[other]]).session.state.body)
  commitEdit(session)
  expect(session.sheet.rows[0]).toEqual([both])
})

test.each([
  ['inserts a row above', ['Van', '', 'Paint', 'Lamp', 'Rug'], 4],
  ['deletes a row above', ['Paint', 'Lamp', 'Rug'], 2],
  ['writes in the row below', ['Van', 'Paint', 'Lamp', 'Rug', 'Soap'], 3],
  ['writes in the same row, which comes first', ['Van', 'Paint', 'Lamp', 'Soap', 'Rug'], 4],
  ['writes in the same cell', ['Van', 'Paint', 'Lamp', 'Soap / Rug'], 3],
])('what is being typed below a stored list stays there while somebody else %s', (_, stored, place) => {
  const { session } = open([['Van'], ['Paint'], ['Lamp'], [''], [''], ['']])
  session.select({ r: 3, c: 0 })
  typeText(session, 'Rug')
  // What has been typed so far is stored already, and comes back with the words of others.
  const bodyOf = (texts: readonly string[]) => open(Array.from({ length: 6 }, (_row, r) => [texts[r] ?? ''])).session.state.body
  session.takeStored(bodyOf(stored), bodyOf(['Van', 'Paint', 'Lamp', 'Rug']))
  typeText(session, `${session.state.editText} for the hall`)
  commitEdit(session)
  expect(session.state.body).toEqual(bodyOf(stored.with(place, `${stored[place]} for the hall`)))
})

test.each([
  ['Van hire', 'Big Van hire for two days', 'Big Van for two days'],
  // Nothing of one's own is left to be taken back.
  ['Car', 'Bus', 'Bus'],
  ['12', '13', '13'],
])('Undo takes back "%s" in a cell, and leaves what somebody else made of it: %s', (own, stored, undone) => {
  const { session } = open([['One', 'Van']])
  type(session, 0, 1, own)
  session.takeStored(open([['One', stored]]).session.state.body)
  session.undo()
  expect(session.cellText(0, 1)).toBe(undone)
  session.redo()
  expect(session.cellText(0, 1)).toBe(stored)
})

test('whoever comes back to a sheet or a tab types on where they were, and not over its first cell', () => {
  const places = placesIn('plan')
  const start = () => open([['Month'], ['Jul'], [''], ['']]).session.state.body
  const session = new SheetSession(start(), { readOnly: false, onChange: () => undefined, places })
  type(session, 2, 0, 'Aug')
  addTab(session)
  type(session, 4, 1, '5')
  showTab(session, 0)
  expect(session.state.active).toEqual({ r: 3, c: 0 })
  // Pointing at the other tab does not move its place.
  typeText(session, '=')
  showTab(session, 1)
  cancelEdit(session)
  showTab(session, 1)
  expect(session.state.active).toEqual({ r: 5, c: 1 })
  showTab(session, 0)
  session.end()
  const again = new SheetSession(start(), { readOnly: false, onChange: () => undefined, places: placesIn('plan') })
  expect(again.state.active).toEqual({ r: 3, c: 0 })
})

test('a step back shows the tab that it changes, also once somebody else has written in another', () => {
  const { session } = open([['One']])
  addTab(session)
  type(session, 0, 0, 'Two')
  type(session, 0, 0, 'Three')
  showTab(session, 0)
  const [first, ...others] = session.state.body.sheets
  session.takeStored({ ...session.state.body, sheets: [{ ...first, rows: [['Theirs']] } as typeof session.sheet, ...others] })
  for (const text of ['Two', '']) {
    session.undo()
    expect([session.tab, session.cellText(0, 0)]).toEqual([1, text])
  }
})

test('a chosen cell stays with its row when a stored sheet gets a row above, formulas and equal rows or not', () => {
  const rows = [
    ['2', '1'],
    ['2', '1'],
    ['=SUM(A1:A2)', ''],
    ['', ''],
  ]
  for (const [r, moved] of [0, 2, 3, 4].entries()) {
    const { session } = open(rows)
    session.select({ r, c: 1 })
    session.takeStored(open([...rows.slice(0, 1), ['', ''], ['2', '1'], ['=SUM(A1:A3)', ''], ['', '']]).session.state.body)
    expect(session.state.active).toEqual({ r: moved, c: 1 })
  }
})
