import type { sheet } from '../../bridge/families/sheet.ts'
import { fillSheetRange, suggestFormula, suggestSheetColumns } from '../ai/features/sheets.ts'
import { exportSheet, importSheet } from '../export/workbook/files.ts'
import { runSheetMacro } from '../export/workbook/macro.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof sheet> = {
  import: importSheet,
  export: exportSheet,
  runMacro: runSheetMacro,
  aiColumns: suggestSheetColumns,
  aiFormula: suggestFormula,
  aiFill: fillSheetRange,
}
