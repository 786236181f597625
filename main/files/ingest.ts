// Takes files of the computer into the store, and opens stored ones with the user's programs.
import { copyFile, mkdir, open, readFile, rename, rm, stat } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { newId } from '../../shared/newId.ts'
import type { FileRecord } from '../../shared/records/file.ts'
import { PROGRAM } from '../../shared/sync/sharedFiles.ts'
import { dialogParent } from '../calls/dialogs.ts'
import { fileBlobs, fileStoreMimeFromExt, filesDir, getFile, insertFileRow, storedExtension } from '../db/files.ts'
import { downsampleImage, isDownsampleable, MIN_BYTES_TO_BOTHER } from '../db/pictures.ts'
import { inTransaction } from '../db/statements.ts'
import { type FileFilter, platform } from '../platform/contract.ts'
import { followOutside } from './openedOutside.ts'

/** A larger picture is kept as it is rather than held in memory. */
const LARGEST_PICTURE = 64 * 1024 * 1024

export interface PathIngest {
  originalName?: string
  mimeType?: string
  parentId?: string | null
}

/** The rows of the pickers; the file store's own table lacks some of them. */
const PICKED_TYPES: Readonly<Record<string, string>> = {
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  key: 'application/vnd.apple.keynote',
  pages: 'application/vnd.apple.pages',
  numbers: 'application/vnd.apple.numbers',
}
export function mimeFromFileExt(ext: string): string {
  const name = ext.replace(/^\./, '').toLowerCase()
  return (Object.hasOwn(PICKED_TYPES, name) && PICKED_TYPES[name]) || fileStoreMimeFromExt(name)
}

export type NewRow = Parameters<typeof insertFileRow>[0]

/** Copies the file's bytes into the store. The row is still to be made; without one the copy must go again. */
export async function copyIntoStore(path: string, given: PathIngest = {}): Promise<NewRow> {
  const source = await stat(path).catch(() => null)
  if (!source) throw new Error(`File not found: ${path}`)
  if (!source.isFile()) throw new Error(`This is no file: ${path}`)
  const { originalName = basename(path), parentId = null } = given
  const ext = storedExtension(originalName)
  const mimeType = given.mimeType ?? mimeFromFileExt(extname(originalName))
  // A folder can be sorted by age only by the files' own times.
  const row = { id: newId(), originalName, mimeType, ext, createdAt: Date.now(), updatedAt: Math.round(source.mtimeMs), parentId }
  if (isDownsampleable(mimeType, ext) && source.size >= MIN_BYTES_TO_BOTHER && source.size <= LARGEST_PICTURE) {
    const { bytes } = await downsampleImage(await readFile(path), mimeType, ext)
    await fileBlobs.write(row.id, ext, bytes)
    return { ...row, sizeBytes: bytes.byteLength }
  }
  await mkdir(filesDir(), { recursive: true })
  const place = fileBlobs.locate(row.id, ext)
  const temporary = `${place}.${newId()}.writing`
  try {
    await copyFile(path, temporary)
    const copy = await open(temporary, 'r+')
    const { size } = await copy.stat()
    await copy.sync().finally(() => copy.close())
    await rename(temporary, place)
    return { ...row, sizeBytes: size }
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
}

/** The answer names those that could not be kept; their copies are still there. */
export const insertAllStored = (rows: readonly NewRow[]): NewRow[] =>
  inTransaction(() =>
    rows.filter((row) => {
      try {
        insertFileRow(row)
        return false
      } catch {
        return true
      }
    }),
  )

async function insertStored(row: NewRow): Promise<FileRecord> {
  try {
    return insertFileRow(row)
  } catch (error) {
    await fileBlobs.remove(row.id, row.ext)
    throw error
  }
}

export const ingestFromPath = async (path: string, given?: PathIngest): Promise<FileRecord> =>
  insertStored(await copyIntoStore(path, given))

export interface PickFile {
  title?: string
  defaultPath?: string
  filters?: readonly FileFilter[]
}

/** Null when cancelled, and for anything that is no plain file. */
export async function pickAndIngestFile({ title = 'Choose a file', defaultPath, filters }: PickFile = {}): Promise<FileRecord | null> {
  const [path] = await platform()
    .dialogs.pick('file', { title, startAt: defaultPath, filters, over: dialogParent() })
    .catch((error: unknown) => {
      console.error('[files:pick] dialog failed:', error)
      throw error
    })
  const found = path ? await stat(path).catch(() => null) : null
  return path && found?.isFile() ? ingestFromPath(path) : null
}

/** A stored program may have come from somebody else through a shared folder. */
async function mayStart(name: string): Promise<boolean> {
  const answer = await platform().dialogs.ask({
    title: 'Start this program?',
    text: `“${name}” is a program or can start one.`,
    detail: 'Open it only when you know where it comes from.',
    warning: true,
    buttons: ['Cancel', 'Open it'],
    normal: 0,
    cancel: 0,
    over: dialogParent(),
  })
  return answer === 1
}

export async function openLocalFile(id: string): Promise<{ ok: true } | { ok: false; error: string }> {
  const file = getFile(id)
  if (!file) return { ok: false, error: `Unknown file id: ${id}` }
  if (!fileBlobs.exists(file.id, file.ext)) return { ok: false, error: `File missing on disk: ${file.storedPath}` }
  if (PROGRAM.test(file.ext) && !(await mayStart(file.originalName))) return { ok: true }
  await followOutside(file.id)
  const answer = await platform().system.openPath(file.storedPath)
  return answer.ok ? { ok: true } : { ok: false, error: answer.error }
}

/** Shows the stored file in the system's file manager. */
export async function revealFile(id: string): Promise<{ ok: boolean }> {
  const file = getFile(id)
  if (!file || !fileBlobs.exists(file.id, file.ext)) return { ok: false }
  // From there, too, it is opened and saved.
  await followOutside(file.id)
  return { ok: await platform().system.reveal(file.storedPath) }
}

export async function openExternalUrl(address: unknown): Promise<{ ok: true } | { ok: false; error: string }> {
  if (typeof address !== 'string' || !address) return { ok: false, error: 'Empty URL' }
  if (!URL.canParse(address)) return { ok: false, error: 'Not a valid URL' }
  const { protocol, href } = new URL(address)
  if (protocol !== 'http:' && protocol !== 'https:') return { ok: false, error: `Refused non-http protocol: ${protocol}` }
  return platform().system.openAddress(href)
}
