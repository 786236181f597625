// A stored workbook that is dropped into something: its first tab.
import type { ReadyJson } from '../../../bridge/wire.ts'
import { type FirstSheet, MOST_DROPPED_BYTES, refuseCells, refuseLargeFile } from '../../../shared/sheets/cellsBlock.ts'
import { fileBlobs, getFile } from '../../db/files.ts'
import { readForPage } from '../officeProcess.ts'

export async function readStoredSheet(id: string): Promise<FirstSheet | ReadyJson> {
  const file = id && id.length <= 256 ? getFile(id) : null
  if (!file) return refuseCells('missing')
  if (!/^\.xls[xm]$/.test(file.ext)) return refuseCells('unreadable')
  if (file.sizeBytes > MOST_DROPPED_BYTES) return refuseLargeFile(file.sizeBytes)
  if (!fileBlobs.exists(file.id, file.ext)) return refuseCells('bytes')
  return readForPage({ kind: 'sheet-read', file: file.storedPath }).catch(() => refuseCells('unreadable'))
}
