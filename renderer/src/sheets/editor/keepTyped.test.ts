import { expect, test } from 'vitest'
import { normalizeSheetBody, type SheetBody } from '../../../../shared/sheets/body.ts'
import { cancelEdit, commitEdit, typeText } from './editing.ts'
import { keepTyped } from './keepTyped.ts'
import { SheetSession } from './session.ts'

test('what stands in an open cell is stored with the sheet, and goes again when the edit is called off', () => {
  const body = normalizeSheetBody({ version: 2, sheets: [{ id: 'one', name: 'Data', columns: ['A'], rows: [['old']] }], activeSheet: 0 })
  let stored = (): SheetBody => body
  const session = new SheetSession(body, {
    readOnly: false,
    onChange: (next) => {
      stored = () => next
    },
  })
  keepTyped(session, (read) => {
    stored = read
  })
  const cell = () => stored().sheets[0]?.rows[0]?.[0]
  typeText(session, 'a long')
  typeText(session, 'a long text')
  expect([cell(), session.sheet.rows[0]?.[0], session.state.canUndo]).toEqual(['a long text', 'old', false])
  cancelEdit(session)
  expect(cell()).toBe('old')
  typeText(session, '1/5/20')
  expect(cell()).toBe('1/5/20')
  typeText(session, 'x')
  expect(cell()).toBe('x')
  commitEdit(session)
  expect(cell()).toBe('x')
})
