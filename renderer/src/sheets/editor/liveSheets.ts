// A workbook that several people write in, as the editor reads it. Its cells are texts already and stay the very same lists: with
// others, every change would go through a hundred thousand of them.

import { isObject } from '../../../../shared/records/common.ts'
import { normalizeSheetBody, type Sheet, type SheetBody } from '../../../../shared/sheets/body.ts'
import type { LiveEditing } from '../../lib/documents/liveEditing.ts'

const EMPTY: Sheet = { id: 'st-1', name: 'Sheet 1', columns: ['A', 'B', 'C', 'D'], rows: [['', '', '', '']] }
const hasCells = (sheet: Readonly<Record<string, unknown>>): sheet is Readonly<Record<string, unknown>> & Pick<Sheet, 'rows' | 'columns'> =>
  Array.isArray(sheet.columns) && Array.isArray(sheet.rows) && sheet.rows.every(Array.isArray)

const known = new WeakMap<object, Sheet>()

export function readLiveSheets(raw: LiveEditing['body']): SheetBody {
  const sheets = Array.isArray(raw.sheets) ? raw.sheets.filter(isObject).filter(hasCells) : []
  // Two people may each have removed the last but one tab.
  if (!sheets.length) return { version: 2, sheets: [EMPTY], activeSheet: 0 }
  const light = sheets.map((sheet) => ({ ...sheet, rows: [], columns: [] }))
  const body = normalizeSheetBody({ ...raw, version: 2, sheets: light })
  return {
    ...body,
    sheets: body.sheets.map((sheet, at) => {
      const own = sheets[at] ?? EMPTY
      const before = known.get(own)
      if (before?.id === sheet.id) return before
      const read = { ...sheet, rows: own.rows, columns: own.columns }
      known.set(own, read)
      return read
    }),
  }
}
