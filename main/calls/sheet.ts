import type { sheet } from '../../bridge/families/sheet.ts'
import { exportSheet, importSheet } from '../export/workbook/files.ts'
import { runSheetMacro } from '../export/workbook/macro.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Pick<Handlers<typeof sheet>, 'import' | 'export' | 'runMacro'> = {
  import: importSheet,
  export: exportSheet,
  runMacro: runSheetMacro,
}
