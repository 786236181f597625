import type { fileImport } from '../../bridge/families/fileImport.ts'
import { parseGridFromFile } from '../db/gridImport.ts'
import { IMPORTABLE, importFile } from '../fileImport/importFile.ts'
import { platform } from '../platform/contract.ts'
import type { Handlers } from './handlers.ts'

const DATA = { name: 'Spreadsheets / Data', extensions: ['csv', 'json', 'xls', 'xlsx'] }

export const handlers: Handlers<typeof fileImport> = {
  async pick() {
    const filters = [
      { name: 'Documents', extensions: ['txt', 'md', 'markdown'] },
      DATA,
      { name: 'All importable', extensions: [...IMPORTABLE] },
    ]
    return (await platform().dialogs.pick('file', { title: 'Import file', filters }))[0] ?? null
  },
  async pickGrid() {
    return (await platform().dialogs.pick('file', { title: 'Import into table', filters: [DATA] }))[0] ?? null
  },
  parseGrid: parseGridFromFile,
  run: ({ path, preferredTextKind }) => importFile(String(path), preferredTextKind || undefined),
}
