// Spreadsheets as workbook files and as comma-separated text, and such files as spreadsheets.
import { basename } from 'node:path'
import type { SaveAnswer } from '../../../bridge/families/exportDoc.ts'
import type { WorkbookExport, WorkbookImport } from '../../../bridge/families/sheet.ts'
import type { ReadyJson } from '../../../bridge/wire.ts'
import type { Region } from '../../../shared/sheets/typedText.ts'
import { dialogParent } from '../../calls/dialogs.ts'
import { platform } from '../../platform/contract.ts'
import { askForOffice, readForPage } from '../officeProcess.ts'
import { fileStem, messageOf, saveMade } from '../saveFile.ts'

export function exportSheet({ body, title, format = 'xlsx' }: WorkbookExport): Promise<SaveAnswer> {
  const kind = format.toUpperCase()
  const saving = { title: `Export as ${kind}`, stem: fileStem(title, 'spreadsheet'), extension: format, kind, failure: 'Could not export' }
  return saveMade(saving, () =>
    askForOffice<Uint8Array | string>('file', {
      kind: format === 'csv' ? 'csv-write' : 'workbook-write',
      workbook: body ?? {},
    }),
  )
}

export async function importSheet(how?: { region: Region }): Promise<WorkbookImport | ReadyJson> {
  const filters = [{ name: 'Spreadsheets', extensions: ['xlsx', 'xls', 'csv', 'tsv'] }]
  const [path] = await platform().dialogs.pick('file', { title: 'Import spreadsheet', filters, over: dialogParent() })
  if (!path) return { ok: false }
  const name = basename(path)
  try {
    return await readForPage({ kind: 'workbook-read', file: path, name, region: how?.region }, { ok: true, name })
  } catch (fault) {
    return { ok: false, error: `Could not read that file: ${messageOf(fault)}` }
  }
}
