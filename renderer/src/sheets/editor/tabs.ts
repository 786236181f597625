// The tabs of a workbook: adding, naming and deleting them without losing what formulas point at.
import { createSheet, type SheetBody } from '../../../../shared/sheets/body.ts'
import { renameInFormulas } from '../../../../shared/sheets/language/rewrite.ts'
import { canPoint, commitEdit } from './editing.ts'
import type { SheetSession } from './session.ts'

const corner = { r: 0, c: 0 }
const fresh = { anchor: corner, active: corner, reveal: corner, edit: null, point: null }
const LONGEST_NAME = 100

/** Unique without regard to case, and with the apostrophes of print: the straight ones end a name in formulas. */
export function freeTabName(body: SheetBody, wanted: string, except = -1): string {
  const name = wanted.replaceAll("'", '’').trim().slice(0, LONGEST_NAME) || 'Sheet'
  const taken = new Set(body.sheets.filter((_, index) => index !== except).map((sheet) => sheet.name.toLowerCase()))
  let free = name
  for (let count = 2; taken.has(free.toLowerCase()); count++) free = `${name} ${count}`
  return free
}

const nextName = (body: SheetBody): string => {
  const taken = new Set(body.sheets.map((sheet) => sheet.name.toLowerCase()))
  let number = body.sheets.length + 1
  while (taken.has(`sheet ${number}`)) number += 1
  return `Sheet ${number}`
}

export function showTab(session: SheetSession, index: number): void {
  // A formula that waits for a reference takes it from there.
  const { edit, point } = session.state
  if (edit?.home !== undefined || point || canPoint(session)) {
    session.lookAt(index)
    return
  }
  commitEdit(session)
  session.switchTab(index)
}

export function addTab(session: SheetSession): void {
  commitEdit(session)
  const { body } = session.state
  const sheet = createSheet(nextName(body), 48, 100)
  session.changeBody({ ...body, sheets: [...body.sheets, sheet], activeSheet: body.sheets.length }, fresh)
}

export function renameTab(session: SheetSession, index: number, wanted: string, run?: string): void {
  const { body } = session.state
  const sheet = body.sheets[index]
  if (!sheet || !wanted.trim() || wanted === sheet.name) return
  const name = freeTabName(body, wanted, index)
  const renamed = renameInFormulas(body, sheet.name, name)
  const same = renamed.sheets[index] ?? sheet
  session.changeBody({ ...renamed, sheets: renamed.sheets.with(index, { ...same, name }) }, run === undefined ? {} : { run })
}

export function deleteTab(session: SheetSession, index: number): void {
  commitEdit(session)
  const { body } = session.state
  if (body.sheets.length < 2) return
  const sheets = body.sheets.filter((_, at) => at !== index)
  const isActive = index === body.activeSheet
  const active = index < body.activeSheet ? body.activeSheet - 1 : Math.min(body.activeSheet, sheets.length - 1)
  const name = body.sheets[index]?.name
  if (session.changeBody({ ...body, sheets, activeSheet: active }, isActive ? fresh : {}))
    session.tellOfStep(`“${name}” was deleted. Undo brings it back.`)
}
