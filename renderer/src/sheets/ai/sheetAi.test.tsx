import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { normalizeSheetBody } from '../../../../shared/sheets/body.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { SheetSession, SheetSessionProvider } from '../editor/session.ts'
import { AiFill } from './aiFill.dialog.tsx'
import { AiFormula } from './aiFormula.dialog.tsx'
import { addRows } from './applyAi.ts'
import { createSheetInsights, sheetToMarkdownTable } from './insights.ts'

afterEach(cleanup)
const open = (columns: string[], rows: string[][]) =>
  new SheetSession(normalizeSheetBody({ version: 2, sheets: [{ id: 'one', name: 'Data', columns, rows }], activeSheet: 0 }), {
    readOnly: false,
    onChange() {},
  })
const show = (session: SheetSession, dialog: React.ReactNode) =>
  render(<SheetSessionProvider value={session}>{dialog}</SheetSessionProvider>)
const press = (name: string | RegExp) => act(async () => void fireEvent.click(screen.getByRole('button', { name })))
const write = (name: string, value: string) => fireEvent.change(screen.getByRole('textbox', { name }), { target: { value } })
const status = { localAi: { getStatus: () => null as never } }

test('a formula is looked at, goes into the cell it was asked for, and one Undo takes it back with all it brought', async () => {
  let formula = '=SUM(A1:A2'
  const core = answerCalls({
    ...status,
    sheet: { aiFormula: () => ({ ok: true, formula, columnsToAdd: ['Rate'], tabsToAdd: [{ name: 'data', purpose: 'Notes' }] }) },
  })
  const session = open(
    ['Price', 'B', 'C', 'D'],
    [
      ['2', '', 'kept', ''],
      ['3', '', '', ''],
    ],
  )
  session.select({ r: 1, c: 1 })
  const before = session.state.body
  let closed = 0
  show(session, <AiFormula onClose={() => closed++} />)
  write('Calculation', 'All prices together')
  await press('Suggest formula')
  expect(screen.getByRole('alert').textContent).toContain("can't run (=SUM(A1:A2)")
  formula = '=SUM(A1:A2)'
  await press('Suggest formula')
  expect(core.argsOf('ai:suggestFormula').at(-1)).toMatchObject([
    {
      headers: ['Price', '', ''],
      activeRef: 'B2',
      sample: [
        ['2', '', 'kept'],
        ['3', '', ''],
      ],
    },
  ])
  expect(session.state.body).toBe(before)
  session.select({ r: 0, c: 0 })
  await press('Apply')
  expect([session.cellText(1, 1), session.sheet.columns, session.state.body.sheets[1]?.name, closed]).toEqual([
    '5',
    ['Price', 'B', 'C', 'Rate'],
    'data 2',
    1,
  ])
  session.undo()
  expect([session.state.body, session.state.canUndo]).toEqual([before, false])
})

test('columns and rows are each proposed, changed, and written as one step', async () => {
  answerCalls({
    ...status,
    sheet: {
      aiColumns: () => ({ ok: true, columns: ['Task', 'Days'] }),
      aiFill: () => ({ ok: true, rows: Array.from({ length: 45 }, (_, r) => [`Step ${r + 1}`, r ? `=B${r}+1` : '1']) }),
    },
  })
  const session = open(['A', 'B', 'C'], [['', 'kept', '']])
  show(session, <AiFill onClose={() => {}} />)
  expect(screen.queryByRole('button', { name: 'Use existing columns' })).toBeNull()
  write('Description', 'A plan')
  await press('Suggest columns')
  write('Column 2', 'Length')
  await press('Create 2 columns')
  expect(session.sheet.columns).toEqual(['Task', 'B', 'Length'])
  await press('Generate rows')
  expect(screen.getByTestId('sheet-ai-rows').querySelectorAll('tbody tr')).toHaveLength(30)
  expect(session.sheet.rows).toHaveLength(1)
  await press('Insert 45 rows')
  expect(session.sheet.rows.slice(0, 3)).toEqual([
    ['', 'kept', ''],
    ['Step 1', '', '1'],
    ['Step 2', '', '=C2+1'],
  ])
  expect([session.cellText(45, 2), session.state.active]).toEqual(['45', { r: 1, c: 0 }])
  session.undo()
  expect([session.sheet.rows.length, session.sheet.columns[0]]).toEqual([1, 'Task'])
})

test('what was stopped is neither shown nor written', async () => {
  const answer = Promise.withResolvers<{ ok: true; rows: string[][] }>()
  answerCalls({ ...status, sheet: { aiFill: () => answer.promise as never } })
  const session = open(['Owner'], [['']])
  show(session, <AiFill onClose={() => {}} />)
  await press('Use existing columns')
  write('Description', 'People')
  await press('Generate rows')
  await press('Stop')
  await act(async () => answer.resolve({ ok: true, rows: [['Ada']] }))
  expect([screen.queryByTestId('sheet-ai-rows'), session.state.canUndo]).toEqual([null, false])
})

test('rows stay clear of merged cells, where their words would be lost', () => {
  const { sheet } = open(['Name'], [['x'], [''], ['']])
  const merged = { ...sheet, merges: [{ r1: 1, c1: 0, r2: 2, c2: 0 }] }
  expect(addRows(merged, ['Name'], [['Ada']])?.sheet.rows).toEqual([['x'], [''], [''], ['Ada']])
})

test('headings that were typed are the names of their columns', () => {
  const written = [
    ['Kind', 'Sum', ''],
    ['Bar', '5', ''],
    ['Fuel', '7', ''],
  ]
  const { sheet } = addRows(open(['A', 'B', 'C'], written).sheet, ['Kind', 'Remark'], [['Rent', 'paid']]) ?? {}
  expect(sheet?.columns).toEqual(['A', 'B', 'C'])
  expect(sheet?.rows).toEqual([['Kind', 'Sum', 'Remark'], ...written.slice(1), ['Rent', '', 'paid']])
})

test('the assistant reads what the cells show, and asks nothing about an empty sheet', async () => {
  expect(sheetToMarkdownTable({ columns: ['Name', 'B'], rows: [['a|b', '1\n2', 'beyond'], ['', ' '], ['c']] })).toEqual({
    text: '| Name | B |\n| --- | --- |\n| a\\|b | 1 2 |\n| c |  |',
    rowCount: 2,
    truncated: false,
  })
  const core = answerCalls({ ai: { suggestDocContent: () => ({ ok: true, html: '<p>Two</p>' }) } })
  const empty = createSheetInsights(open(['A', 'B'], [['', '']]))
  await empty.generateInsights()
  expect([empty.store.getState().insightsEmpty, core.asked.length]).toEqual([true, 0])
  const insights = createSheetInsights(open(['A', 'B'], [['1', '=A1+1']]))
  await insights.ask(' How much? ')
  expect(insights.store.getState()).toMatchObject({ answerHtml: '<p>Two</p>', lastQuestion: 'How much?' })
  expect(JSON.stringify(core.argsOf('ai:suggestDocContent'))).toContain('| 1 | 2 |')
})
