// Workbooks of other programs: in, in place of this one, and out.
import { isObject } from '../../../../shared/records/common.ts'
import { normalizeSheetBody } from '../../../../shared/sheets/body.ts'
import { api } from '../../lib/api/index.ts'
import { commitEdit } from './editing.ts'
import type { SheetSession } from './session.ts'

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
const wordsOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

export async function importFile(session: SheetSession): Promise<void> {
  if (session.readOnly) return
  commitEdit(session)
  session.tell('Importing…', 600_000)
  try {
    const answer: unknown = await api.sheet.import()
    if (!isObject(answer) || answer.ok !== true || !answer.body) {
      session.tell((isObject(answer) && textOf(answer.error)) || null)
      return
    }
    const corner = { r: 0, c: 0 }
    session.changeBody(normalizeSheetBody(answer.body), { anchor: corner, active: corner, reveal: corner })
    session.tell(`Imported ${textOf(answer.name) || 'file'}. Values + formulas where available; styling is approximate.`)
  } catch (error) {
    session.tell(wordsOf(error))
  }
}

export async function exportFile(session: SheetSession, title: string, format: 'xlsx' | 'csv'): Promise<void> {
  commitEdit(session)
  try {
    const answer: unknown = await api.sheet.export({ title, body: session.state.body, format })
    const path = isObject(answer) ? textOf(answer.path) : ''
    session.tell((isObject(answer) && textOf(answer.error)) || (path ? `Saved ${path}` : null))
  } catch (error) {
    session.tell(wordsOf(error))
  }
}
