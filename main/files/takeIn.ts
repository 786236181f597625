// Takes files and whole folders of the computer into the Files tree by their paths. The originals stay where they are.
import type { Stats } from 'node:fs'
import { lstat, readdir, stat } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import { setImmediate as pause } from 'node:timers/promises'
import type { TakenIn } from '../../bridge/families/fileManager.ts'
import type { FileRecord } from '../../shared/records/file.ts'
import { hasWidgetFileExtension } from '../../shared/widgetFileTypes.ts'
import { dialogParent } from '../calls/dialogs.ts'
import { importOmbrixFileText } from '../db/envelope.ts'
import { faultSentence } from '../db/faults.ts'
import { createFolder, listFileEntries, locateDocument } from '../db/fileManager.ts'
import { fileBlobs } from '../db/files.ts'
import { userDataDir } from '../db/userData.ts'
import { platform } from '../platform/contract.ts'
import { noteImportBegun, noteImportEnded } from './begunImports.ts'
import { copyIntoStore, ingestFromPath, insertAllStored, type NewRow } from './ingest.ts'
import { readTextFile } from './readTextFile.ts'

const MOST_FILES = 5000
const LARGEST = 100 * 1024 * 1024
/** Large photos take long to make smaller, and much memory. */
const atOnce = (size: number) => (size > 1024 * 1024 ? 4 : 16)
const ROWS_AT_ONCE = 100
const LEFT_OUT: ReadonlySet<string> = new Set(['node_modules', '__pycache__'])

export interface FolderImport {
  files: number
  folders: number
  skipped: number
  /** The folder held more than is taken in at once: some of it is missing. */
  stopped: boolean
  rootId: string | null
}

export async function importFolderTree(source: string, parentId: string | null): Promise<FolderImport> {
  const done: FolderImport = { files: 0, folders: 0, skipped: 0, stopped: false, rootId: null }
  if (!(await isFolder(source))) return done
  done.rootId = createFolder(parentId, freeName(parentId, basename(resolve(source)) || 'Imported folder')).id
  done.folders = 1
  const { rootId } = done
  noteImportBegun(rootId)
  // The store itself may lie inside, and would be copied into itself.
  const own = resolve(userDataDir())
  const copies: Promise<NewRow | null>[] = []
  const copied: NewRow[] = []
  /** Together, since the disk is waited for once each time. */
  const keepRows = async () => {
    const lost = insertAllStored(copied.splice(0))
    done.files -= lost.length
    done.skipped += lost.length
    for (const { id, ext } of lost) await fileBlobs.remove(id, ext)
  }
  /** Rows are made in the order of the walk, whichever copy is ready first. */
  const settle = async (most: number) => {
    while (copies.length > most) {
      const row = await copies.shift()
      if (row) copied.push(row)
      if (row) done.files++
      else done.skipped++
    }
    if (copied.length >= ROWS_AT_ONCE || !most) await keepRows()
  }
  const take = async (path: string, name: string, folderId: string): Promise<unknown> => {
    const found: Stats | null = await lstat(path).catch(() => null)
    if (!found || name.startsWith('.') || LEFT_OUT.has(name) || found.isSymbolicLink() || resolve(path) === own) return done.skipped++
    if (found.isDirectory()) {
      done.folders++
      return walk(path, createFolder(folderId, name).id)
    }
    if (!found.isFile()) return
    if (found.size > LARGEST) return done.skipped++
    await settle(atOnce(found.size) - 1)
    copies.push(copyIntoStore(path, { parentId: folderId }).catch(() => null))
  }
  const walk = async (folder: string, folderId: string) => {
    const names = await readdir(folder).catch(() => null)
    if (!names) done.skipped++
    for (const name of names ?? []) {
      if (done.files + copies.length >= MOST_FILES) await settle(0)
      if (done.files >= MOST_FILES) {
        done.stopped = true
        return
      }
      await take(join(folder, name), name, folderId)
      await pause()
    }
  }
  try {
    await walk(source, done.rootId)
  } finally {
    await settle(0).finally(() => noteImportEnded(rootId))
  }
  return done
}

/** Brought in once more it is another folder, and nobody could tell the two apart. */
function freeName(parentId: string | null, name: string): string {
  const taken = new Set(listFileEntries(parentId).flatMap((entry) => (entry.kind === 'folder' ? entry.name : [])))
  let free = name
  for (let count = 2; taken.has(free); count++) free = `${name} (${count})`
  return free
}

const isFolder = async (path: string) => (await stat(path).catch(() => null))?.isDirectory() === true

/** A file that holds a work widget or document becomes one again; null when it does not read as such. */
async function importOwnFile(path: string, parentId: string | null): Promise<string | null> {
  if (!hasWidgetFileExtension(basename(path))) return null
  const text = await readTextFile(path).catch(() => null)
  const imported = text === null ? null : await importOmbrixFileText(text, parentId)
  if (!imported?.ok) return null
  return locateDocument(imported.kind === 'widget' ? imported.file.id : imported.document.id)?.entryId ?? ''
}

/** For files that were dropped or pasted; one that fails does not keep the others out, and is named. */
export async function takePathsIn(paths: readonly string[], parentId: string | null): Promise<TakenIn> {
  const taken: TakenIn = { entryIds: [], files: 0, folders: 0, skipped: 0, stopped: false, failed: [] }
  for (const path of paths) {
    try {
      if (await isFolder(path)) {
        const { rootId, files, folders, skipped, stopped } = await importFolderTree(path, parentId)
        if (rootId) taken.entryIds.push(rootId)
        taken.files += files
        taken.folders += folders
        taken.skipped += skipped
        taken.stopped ||= stopped
        continue
      }
      const own = await importOwnFile(path, parentId)
      taken.entryIds.push(own ?? (await ingestFromPath(path, { parentId })).id)
      taken.files++
    } catch (error) {
      console.error('[files] could not take in', path, error)
      taken.failed.push({ name: basename(path), reason: faultSentence(error) ?? 'it could not be read.' })
    }
  }
  taken.entryIds = taken.entryIds.filter(Boolean)
  return taken
}

interface Picked {
  stored: FileRecord[]
  /** With those that became work widgets or documents again. */
  entryIds: string[]
}
export const pickFilesIntoFolder = async (parentId: string | null): Promise<FileRecord[]> => (await pickInto(parentId)).stored
export const pickEntriesIntoFolder = async (parentId: string | null): Promise<string[]> => (await pickInto(parentId)).entryIds

async function pickInto(parentId: string | null): Promise<Picked> {
  const paths = await platform()
    .dialogs.pick('files', { title: 'Add files', over: dialogParent() })
    .catch((error: unknown) => {
      console.error('[fileManager:pick] dialog failed:', error)
      throw error
    })
  const picked: Picked = { stored: [], entryIds: [] }
  const failed: string[] = []
  for (const path of paths) {
    if (!(await stat(path).catch(() => null))?.isFile()) continue
    try {
      const own = await importOwnFile(path, parentId)
      if (own === null) picked.stored.push(await ingestFromPath(path, { parentId }))
      const id = own ?? picked.stored.at(-1)?.id
      if (id) picked.entryIds.push(id)
    } catch (error) {
      console.error('[fileManager:pick] ingest failed for', path, error)
      failed.push(basename(path))
    }
  }
  if (failed.length) void tellFailed(failed)
  return picked
}

const tellFailed = (names: readonly string[]) =>
  platform()
    .dialogs.ask({
      title: names.length === 1 ? 'One file was not added' : `${names.length} files were not added`,
      text: names.slice(0, 8).join('\n') + (names.length > 8 ? `\n+${names.length - 8} more` : ''),
      detail: 'They may be in use by another program, or the disk may be full. The originals are unchanged.',
      warning: true,
      buttons: ['Close'],
      normal: 0,
      cancel: 0,
      over: dialogParent(),
    })
    .catch(() => 0)

export async function pickFolderInto(parentId: string | null): Promise<({ ok: true } & FolderImport) | { ok: false; canceled: true }> {
  const [path] = await platform().dialogs.pick('folder', { title: 'Import a folder into your Drive', over: platform().windows.focused() })
  return path ? { ok: true, ...(await importFolderTree(path, parentId)) } : { ok: false, canceled: true }
}
