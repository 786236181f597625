// Spreadsheets as files, and their helpers.
import type { Sheet, SheetBody } from '../../shared/sheets/body.ts'
import type { Region } from '../../shared/sheets/typedText.ts'
import { call, object, optional, type Page } from '../family.ts'
import type { SaveAnswer } from './exportDoc.ts'

export interface WorkbookExport {
  body: unknown
  title?: string
  /** Workbook unless it says otherwise; comma-separated text holds the open tab only. */
  format?: 'xlsx' | 'csv'
}
/** Without `error` the user has cancelled. `notKept`: by kind and count, for the user to read. */
export type WorkbookImport = { ok: true; name: string; body: SheetBody; isSettled?: true; notKept?: string } | { ok: false; error?: string }

export interface MacroRun {
  tab: Sheet
  code: string
}
/** With an error, the tab is as it was sent. */
export interface MacroRunResult {
  tab: Sheet
  logs: string[]
  error: string | null
}

interface NotMade {
  ok: false
  error: string
  needsApiKey?: true
}
export interface SuggestedColumns {
  ok: true
  columns: string[]
}
export interface FormulaRequest {
  prompt: string
  headers: string[]
  /** Such as C2. */
  activeRef: string
  sample?: string[][]
}
export interface SuggestedFormula {
  ok: true
  /** Begins with "=". */
  formula: string
  explanation?: string
  columnsToAdd?: string[]
  tabsToAdd?: { name: string; purpose: string }[]
}
export interface FillRequest {
  prompt: string
  headers: string[]
  /** 0: as many as the task needs. */
  rangeRows?: number
  auto?: boolean
}
/** Each row has a cell for each header. Formulas count the first row as 1. */
export interface FilledRows {
  ok: true
  rows: string[][]
}

export const sheet = {
  /** The region says how the dates and amounts of plain text are meant. */
  import: call<(how?: { region: Region }) => WorkbookImport>([optional(object)]),
  export: call<(workbook: WorkbookExport) => SaveAnswer>([object], { large: true }),
  aiColumns: call<(request: { prompt: string; existing?: string[] }) => SuggestedColumns | NotMade>([object], {
    channel: 'ai:suggestSheetColumns',
  }),
  aiFormula: call<(request: FormulaRequest) => SuggestedFormula | NotMade>([object], { channel: 'ai:suggestFormula' }),
  aiFill: call<(request: FillRequest) => FilledRows | NotMade>([object], { channel: 'ai:fillSheetRange', large: true }),
  runMacro: call<(macro: MacroRun) => MacroRunResult>([object], { large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly sheet: Page<typeof sheet>
  }
}
