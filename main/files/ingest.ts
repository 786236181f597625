// Takes files of the computer into the store, and opens stored ones with the user's programs.
import { copyFile, mkdir, open, readFile, rename, rm, stat } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { newId } from '../../shared/newId.ts'
import type { FileRecord } from '../../shared/records/file.ts'
import { dialogParent } from '../calls/dialogs.ts'
import { fileBlobs, fileStoreMimeFromExt, filesDir, getFile, ingestFromBuffer, insertFileRow, storedExtension } from '../db/files.ts'
import { type FileFilter, platform } from '../platform/contract.ts'

const PICTURE = /^\.(?:png|jpe?g|webp|bmp|heic|heif)$/
/** A larger picture is kept as it is rather than held in memory. */
const LARGEST_PICTURE = 64 * 1024 * 1024

export interface PathIngest {
  originalName?: string
  mimeType?: string
  parentId?: string | null
}

export async function ingestFromPath(path: string, given: PathIngest = {}): Promise<FileRecord> {
  const source = await stat(path).catch(() => null)
  if (!source) throw new Error(`File not found: ${path}`)
  const { originalName = basename(path), parentId = null } = given
  const ext = storedExtension(originalName)
  const mimeType = given.mimeType ?? fileStoreMimeFromExt(extname(originalName))
  if (PICTURE.test(ext) && source.size <= LARGEST_PICTURE)
    return ingestFromBuffer({ buffer: await readFile(path), originalName, mimeType, parentId })
  const id = newId()
  await mkdir(filesDir(), { recursive: true })
  const place = fileBlobs.locate(id, ext)
  const temporary = `${place}.${newId()}.writing`
  try {
    await copyFile(path, temporary)
    const copy = await open(temporary, 'r+')
    const { size } = await copy.stat()
    await copy.sync().finally(() => copy.close())
    await rename(temporary, place)
    return insertFileRow({ id, originalName, mimeType, sizeBytes: size, ext, createdAt: Date.now(), parentId })
  } catch (error) {
    await rm(temporary, { force: true })
    await fileBlobs.remove(id, ext)
    throw error
  }
}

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

const PROGRAM =
  /^\.(?:exe|msi|bat|cmd|com|scr|pif|ps1|vbs|vbe|jse?|wsf|hta|jar|lnk|url|reg|app|command|tool|sh|bash|zsh|run|bin|appimage|desktop|py|deb|rpm|pkg|dmg)$/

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
  const answer = await platform().system.openPath(file.storedPath)
  return answer.ok ? { ok: true } : { ok: false, error: answer.error }
}
