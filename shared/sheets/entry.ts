// What helps to write formulas: functions offered while one is typed, the arguments of the one being filled in, the
// lookup that the dialog builds, and a proposed formula put into its sheet.
import { columnLetters, parseCellRef, sheetPrefix } from './address.ts'
import { createSheet, type Sheet, type SheetBody } from './body.ts'
import { FUNCTIONS } from './functions/index.ts'
import { parseFormula, parseNamedReference } from './language/parse.ts'
import { isNumeric } from './numbers.ts'

export interface FunctionHint {
  name: string
  /** NAME(argument, …) and what it does. */
  hint: string
}

export const FUNCTION_HINTS: readonly FunctionHint[] = Array.from(FUNCTIONS, ([name, { args, about }]) => ({
  name,
  hint: `${name}(${args}) ${about}`,
})).sort((a, b) => (a.name < b.name ? -1 : 1))

const hints = new Map(FUNCTION_HINTS.map(({ name, hint }) => [name, hint]))

interface OpenCall {
  name: string
  argIndex: number
}

/** The brackets that are open at the caret, the innermost last; undefined inside a quoted text. */
function openCalls(text: string, caret: number): OpenCall[] | undefined {
  const open: OpenCall[] = []
  let quote = ''
  for (let at = 0; at < caret; at++) {
    const letter = text[at] ?? ''
    if (quote) {
      if (letter === quote) quote = ''
    } else if (letter === '"' || letter === "'") quote = letter
    else if (letter === '(')
      open.push({ name: /[A-Za-z][A-Za-z0-9]*$/.exec(text.slice(0, at).trimEnd())?.[0].toUpperCase() ?? '', argIndex: 0 })
    else if (letter === ')') open.pop()
    else if (letter === ',' || letter === ';') {
      const innermost = open.at(-1)
      if (innermost) innermost.argIndex += 1
    }
  }
  return quote ? undefined : open
}

/** The function whose arguments are being typed, and which of them the caret is in. */
export function signatureAt(text: string, caret: number): { hint: string; argIndex: number } | undefined {
  if (!text.startsWith('=')) return undefined
  const call = openCalls(text, caret)?.findLast(({ name }) => hints.has(name))
  const hint = call && hints.get(call.name)
  return hint === undefined ? undefined : { hint, argIndex: call?.argIndex ?? 0 }
}

const WORD = /(?<![A-Za-z0-9_.$!'"])[A-Za-z][A-Za-z0-9]*$/

/** Functions for the word before the caret: first those that begin with it, the shortest first, then those that contain it. */
export function functionsFor(text: string, caret: number, limit = 12): FunctionHint[] {
  if (!text.startsWith('=') || !openCalls(text, caret)) return []
  const word = WORD.exec(text.slice(0, caret))?.[0].toUpperCase()
  if (!word || /^[A-Za-z0-9]/.test(text.slice(caret))) return []
  const beginning = FUNCTION_HINTS.filter(({ name }) => name.startsWith(word)).sort((a, b) => a.name.length - b.name.length)
  const containing = word.length < 2 ? [] : FUNCTION_HINTS.filter(({ name }) => name.indexOf(word) > 0)
  return [...beginning, ...containing].slice(0, limit)
}

/** The text after a function was picked for the word before the caret; the caret then stands inside its brackets. */
export function pickFunction(text: string, caret: number, name: string): { text: string; caret: number } {
  const from = caret - (WORD.exec(text.slice(0, caret))?.[0].length ?? 0)
  const rest = text.slice(caret)
  const before = `${text.slice(0, from)}${name}(`
  return { text: before + (rest.startsWith('(') ? rest.slice(1) : rest), caret: before.length }
}

export interface LookupRequest {
  key: string
  table: string
  /** Counted from 1 at the table's first column. */
  matchColumn: number
  returnColumn: number
  notFound?: string
}

/** A key that is a plain word goes into quotes; numbers, cells and formulas stay. */
function keyText(key: string): string {
  const trimmed = key.trim().replace(/^=/, '')
  const tree = parseFormula(trimmed)
  return isNumeric(trimmed) || parseCellRef(trimmed) || (tree && tree.kind !== 'name') ? trimmed : `"${trimmed.replaceAll('"', '""')}"`
}

/** The XLOOKUP formula for a request; undefined when the key is blank or the table is no range. */
export function buildLookupFormula({ key, table, matchColumn, returnColumn, notFound = '' }: LookupRequest): string | undefined {
  const place = parseNamedReference(table.replaceAll('$', ''))
  if (!place || !key.trim()) return undefined
  const rect = place.kind === 'ref' ? { r1: place.r, c1: place.c, r2: place.r } : place
  const prefix = place.sheet === undefined ? '' : sheetPrefix(place.sheet)
  const range = (column: number) => {
    const letters = columnLetters(rect.c1 + Math.max(1, column) - 1)
    return `${prefix}${letters}${rect.r1 + 1}:${letters}${rect.r2 + 1}`
  }
  const fallback = notFound.trim() ? `, "${notFound.replaceAll('"', '')}"` : ''
  return `=XLOOKUP(${keyText(key)}, ${range(matchColumn)}, ${range(returnColumn)}${fallback})`
}

export interface FormulaProposal {
  formula: string
  columnsToAdd?: readonly string[]
  tabsToAdd?: readonly { name: string }[]
}

/** A proposed formula in a cell of the active sheet, with the columns and tabs it asks for, as one change. */
export function applyFormulaProposal(body: SheetBody, proposal: FormulaProposal, r: number, c: number): SheetBody {
  const added = proposal.columnsToAdd ?? []
  const sheets = body.sheets.map((sheet, index): Sheet => {
    if (index !== body.activeSheet) return sheet
    const columns = [...sheet.columns, ...added]
    const rows = sheet.rows.map((row, at) => {
      if (!added.length && at !== r) return row
      const padded = [...row, ...new Array<string>(Math.max(0, columns.length - row.length)).fill('')]
      return at === r ? padded.with(c, proposal.formula) : padded
    })
    return { ...sheet, columns, rows }
  })
  for (const { name } of proposal.tabsToAdd ?? []) sheets.push(createSheet(name, 4, 12))
  return { ...body, sheets }
}
