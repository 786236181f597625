// Puts a copy of what the account service holds where the user wants it.
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ExportSaved } from '../../bridge/families/account.ts'
import { platform } from '../platform/contract.ts'

function cleanName(name: string): string {
  const cleaned = name.replace(/[^A-Za-z0-9._-]/g, '')
  if (!cleaned) return 'ombrixdesk-data.zip'
  return cleaned.toLowerCase().endsWith('.zip') ? cleaned : `${cleaned}.zip`
}

export async function saveExport(bytes: Uint8Array, fileName: string): Promise<ExportSaved> {
  const { dialogs, host } = platform()
  const path = await dialogs.saveAs({
    title: 'Save your OmbrixDesk data',
    startAt: join(host.downloadsFolder, cleanName(fileName)),
    filters: [{ name: 'ZIP', extensions: ['zip'] }],
  })
  if (!path) return { ok: false, canceled: true }
  try {
    await writeFile(path, bytes)
    return { ok: true, path }
  } catch (error) {
    console.error('[account] the export could not be saved:', error)
    return { ok: false, error: 'The file could not be saved there. Choose another folder and try again.' }
  }
}
