// The user's scripts for a sheet. They run in a process of their own, in an engine that knows nothing but the cells.
import type { MacroRun, MacroRunResult } from '../../../bridge/families/sheet.ts'
import { readerProcess } from '../../readerProcess.ts'

const BLOCKED =
  /\b(?:require|import|process|globalThis|global|module|exports|eval|Function|fetch|XMLHttpRequest|WebSocket|Buffer|__dirname|__filename)\b/
/** The process stops a macro by itself long before. */
const GIVEN_UP_MS = 30_000

const run = readerProcess('macro', 'Macros', GIVEN_UP_MS)

export async function runSheetMacro({ tab, code }: MacroRun): Promise<MacroRunResult> {
  if (typeof code !== 'string' || !code.trim()) return { tab, logs: [], error: 'The macro is empty.' }
  if (BLOCKED.test(code)) {
    const error =
      'This macro references something outside the sheet (network, filesystem, or the app). Macros can only read and write the sheet.'
    return { tab, logs: [], error }
  }
  const { logs, cells, error } = (await run({ code, columns: tab.columns, rows: tab.rows })) as {
    logs?: string[]
    cells?: Pick<typeof tab, 'columns' | 'rows'>
    error?: string
  }
  if (!logs) return { tab, logs: [], error: 'The macro could not run to its end.' }
  return cells ? { tab: { ...tab, ...cells }, logs, error: null } : { tab, logs, error: error ?? 'Macro failed' }
}
