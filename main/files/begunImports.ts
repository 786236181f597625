// Folders that are being taken in, file by file. What the list still has at the next start was cut off in the middle.
import { parseTextList } from '../../shared/records/common.ts'
import { onDatabaseClose } from '../db/database.ts'
import { getFileEntry } from '../db/fileManager.ts'
import { getMeta, setMeta } from '../db/session.ts'

const BEGUN = 'folders_being_taken_in'
const readBegun = () => parseTextList(getMeta(BEGUN))
const underWay = new Set<string>()
onDatabaseClose(() => underWay.clear())

export function noteImportBegun(folderId: string): void {
  underWay.add(folderId)
  setMeta(BEGUN, JSON.stringify([...readBegun(), folderId]))
}
export function noteImportEnded(folderId: string): void {
  underWay.delete(folderId)
  setMeta(BEGUN, JSON.stringify(readBegun().filter((id) => id !== folderId)))
}

/** Their names, which are told once. */
export function takeCutOffImports(): string[] {
  const cutOff = readBegun().filter((id) => !underWay.has(id))
  for (const id of cutOff) noteImportEnded(id)
  return cutOff.flatMap((id) => getFileEntry(id)?.name ?? [])
}
