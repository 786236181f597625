// Stored files: a row of the Files tree and one file on disk each.
import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { newId } from '../../shared/newId.ts'
import { type FileRecord, type IndexableFile, MAX_SYNCED_FILE_BYTES } from '../../shared/records/file.ts'
import { speak } from './faults.ts'
import { notify } from './notices.ts'
import { downsampleImage } from './pictures.ts'
import { getActiveOrgId } from './session.ts'
import { sql, sqlValue } from './statements.ts'
import { userDataPath } from './userData.ts'

// ── bytes ────────────────────────────────────────────────────────────────────
export const filesDir = (): string => userDataPath('files')

/** Ids and extensions also come from other devices and imported desks: only a plain name inside the folder is used. */
function pathOf(id: string, ext: string): string | null {
  const name = id + ext
  const isPlain = /^[A-Za-z0-9][A-Za-z0-9_-]*$/.test(id) && /^(?:\.[^/\\:\0]{1,100})?$/.test(ext) && !/[. ]$/.test(name)
  const path = join(filesDir(), name)
  return isPlain && dirname(path) === filesDir() ? path : null
}

/** Each stands beside the others as `<id>-<size>.png`. One listing serves all files that go at once. */
let thumbnails: Promise<string[]> | null = null
async function removeThumbnails(id: string): Promise<void> {
  const folder = userDataPath('thumbnails')
  thumbnails ??= readdir(folder)
    .catch(() => [])
    .finally(() => {
      thumbnails = null
    })
  const own = (await thumbnails).filter((name) => name.startsWith(`${id}-`) && /^\d+\.png$/.test(name.slice(id.length + 1)))
  for (const name of own) await rm(join(folder, name), { force: true }).catch(() => {})
}

// Backups of the workspace hold no bytes: whoever goes back to one finds there what was deleted for good since then.
const asideDir = () => userDataPath('files-gone')
const MOST_ASIDE_MS = 30 * 86_400_000

async function putAside(path: string): Promise<void> {
  const aside = join(asideDir(), basename(path))
  try {
    await mkdir(asideDir(), { recursive: true })
    await rename(path, aside)
    const now = new Date()
    await utimes(aside, now, now)
  } catch {
    await rm(path, { force: true }).catch(() => {})
  }
}

/** Those that were removed before the oldest backup was made are in none of them. */
export async function forgetFilesAside(oldestBackup: number | undefined, now = Date.now()): Promise<void> {
  const needed = Math.max(oldestBackup ?? now, now - MOST_ASIDE_MS)
  for (const name of await readdir(asideDir()).catch(() => [])) {
    const path = join(asideDir(), name)
    const { mtimeMs = 0 } = (await stat(path).catch(() => null)) ?? {}
    if (mtimeMs < needed) await rm(path, { force: true }).catch(() => {})
  }
}

/** After a backup was put back: its files have their contents again. */
export async function bringFilesBack(): Promise<void> {
  for (const name of await readdir(asideDir()).catch(() => [])) {
    const ext = extname(name)
    const isWanted = sqlValue<[string], number>("SELECT 1 FROM zv_files WHERE id = ? AND kind = 'file'").get(basename(name, ext))
    const path = pathOf(basename(name, ext), ext)
    if (isWanted && path && !existsSync(path)) await rename(join(asideDir(), name), path).catch(() => {})
  }
}

export const fileBlobs = {
  async read(id: string, ext: string): Promise<Uint8Array | null> {
    const path = pathOf(id, ext)
    return path ? readFile(path).catch(() => null) : null
  },
  /** The whole file or the one before it, never a half. */
  async write(id: string, ext: string, bytes: Uint8Array): Promise<void> {
    const path = pathOf(id, ext)
    if (!path) throw new Error('The file could not be stored: its name is not one that this system uses.')
    await mkdir(filesDir(), { recursive: true })
    const temporary = `${path}.${newId()}.writing`
    try {
      await writeFile(temporary, bytes, { flush: true })
      await rename(temporary, path)
    } catch (error) {
      await rm(temporary, { force: true })
      throw speak(error)
    }
  },
  exists(id: string, ext: string): boolean {
    const path = pathOf(id, ext)
    return path !== null && existsSync(path)
  },
  async remove(id: string, ext: string): Promise<void> {
    const path = pathOf(id, ext)
    if (path) await Promise.all([putAside(path), removeThumbnails(id)])
  },
  /** Empty for a name that this system does not use. */
  locate: (id: string, ext: string): string => pathOf(id, ext) ?? '',
}

// ── records ──────────────────────────────────────────────────────────────────
type FileRow = Omit<FileRecord, 'storedPath'>
const rowToFile = (row: FileRow): FileRecord => ({ ...row, storedPath: fileBlobs.locate(row.id, row.ext) })

/** Any stored file, trashed or not, whatever the organisation. It is called as in Files today, with its ending, which tells what opens it. */
export function getFile(id: string): FileRecord | null {
  const row = sql<[string], FileRow>(
    `SELECT id, coalesce(nullif(display_name, ''), original_name) AS originalName, mime_type AS mimeType, size_bytes AS sizeBytes, ext, created_at AS createdAt, parent_id AS parentId
     FROM zv_files WHERE id = ?`,
  ).get(id)
  if (!row) return getSharedFile(id)
  const hasEnding = row.originalName.toLowerCase().endsWith(row.ext)
  return rowToFile(hasEnding ? row : { ...row, originalName: row.originalName + row.ext })
}

/** One that others brought to a shared desk or document: it is shown there and stands in nobody else's Files. */
function getSharedFile(id: string): FileRecord | null {
  const row = sql<[string], FileRow>(
    `SELECT id, name AS originalName, mime_type AS mimeType, size_bytes AS sizeBytes, ext, noted_at AS createdAt, NULL AS parentId
     FROM shared_files WHERE id = ? AND state IN ('there', 'newer', 'stays') LIMIT 1`,
  ).get(id)
  return row ? rowToFile(row) : null
}

/** `updatedAt`: of the file itself, when it had a life before. */
export function insertFileRow({ updatedAt, ...meta }: FileRow & { updatedAt?: number }): FileRecord {
  sql(
    `INSERT INTO zv_files (id, parent_id, kind, original_name, display_name, mime_type, size_bytes, ext, created_at, updated_at, org_id)
     VALUES (@id, @parentId, 'file', @originalName, @originalName, @mimeType, @sizeBytes, @ext, @createdAt, @updatedAt, @orgId)`,
  ).run({ ...meta, updatedAt: updatedAt ?? meta.createdAt, orgId: getActiveOrgId() })
  notify('fileChanged', meta.id, false)
  return rowToFile(meta)
}

/** Another program has written over the stored file. */
export async function noteNewBytes(id: string, sizeBytes: number, updatedAt: number, marks?: string): Promise<void> {
  const { changes } = sql('UPDATE zv_files SET size_bytes = ?, updated_at = ?, byte_marks = coalesce(?, byte_marks) WHERE id = ?').run(
    sizeBytes,
    updatedAt,
    marks ?? null,
    id,
  )
  if (!changes) return
  await removeThumbnails(id)
  notify('fileChanged', id, true)
}

/** Removes the file for good. The row goes first: bytes without a row harm nobody, a row without bytes shows a broken file. */
export async function deleteFile(id: string): Promise<boolean> {
  const file = getFile(id)
  if (!file || !sql('DELETE FROM zv_files WHERE id = ?').run(id).changes) return false
  sql('DELETE FROM file_bytes WHERE id = ?').run(id)
  notify('fileChanged', id, false)
  await fileBlobs.remove(id, file.ext)
  return true
}

export async function readFileBytes(id: string): Promise<{ mimeType: string | null; bytes: Uint8Array } | null> {
  const file = getFile(id)
  const bytes = file && (await fileBlobs.read(id, file.ext))
  return file && bytes ? { mimeType: file.mimeType, bytes } : null
}

const INDEXABLE = `SELECT id, coalesce(nullif(display_name, ''), original_name) AS name, ext, size_bytes AS sizeBytes,
  coalesce(updated_at, created_at) AS updatedAt FROM zv_files WHERE kind = 'file' AND trashed_at IS NULL AND org_id = ?`

export function listIndexableFiles(): IndexableFile[] {
  return sql<[string], IndexableFile>(INDEXABLE).all(getActiveOrgId())
}

export function getIndexableFile(id: string): IndexableFile | null {
  return sql<[string, string], IndexableFile>(`${INDEXABLE} AND id = ?`).get(getActiveOrgId(), id) ?? null
}

// ── taking files in ──────────────────────────────────────────────────────────
const MIME_TYPES: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  svg: 'image/svg+xml',
  bmp: 'image/bmp',
  pdf: 'application/pdf',
  mp4: 'video/mp4',
  mov: 'video/quicktime',
  webm: 'video/webm',
  m4v: 'video/x-m4v',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  m4a: 'audio/mp4',
  ogg: 'audio/ogg',
  flac: 'audio/flac',
  txt: 'text/plain',
  md: 'text/markdown',
  json: 'application/json',
  csv: 'text/csv',
  zip: 'application/zip',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
}

export function fileStoreMimeFromExt(ext: string): string {
  const name = ext.replace(/^\./, '').toLowerCase()
  return (Object.hasOwn(MIME_TYPES, name) && MIME_TYPES[name]) || 'application/octet-stream'
}

export interface BufferIngest {
  buffer: Uint8Array
  originalName: string
  mimeType?: string
  parentId?: string | null
}

/** The extension under which the bytes are kept; one that no file system takes is dropped, the name keeps it. */
export function storedExtension(originalName: string): string {
  const ext = extname(originalName).toLowerCase()
  return pathOf('id', ext) ? ext : ''
}

export async function ingestFromBuffer({ buffer, originalName, mimeType, parentId = null }: BufferIngest): Promise<FileRecord> {
  const id = newId()
  const ext = storedExtension(originalName)
  const type = mimeType || fileStoreMimeFromExt(ext)
  const { bytes } = await downsampleImage(buffer, type, ext)
  await fileBlobs.write(id, ext, bytes)
  try {
    return insertFileRow({ id, originalName, mimeType: type, sizeBytes: bytes.byteLength, ext, createdAt: Date.now(), parentId })
  } catch (error) {
    await fileBlobs.remove(id, ext)
    throw error
  }
}

// ── syncing bytes ────────────────────────────────────────────────────────────
export async function readFileBytesForSync(id: string): Promise<{ ext: string; mimeType: string | null; bytes: Uint8Array } | null> {
  const read = await readFileBytes(id)
  return read && { ext: getFile(id)?.ext ?? '', ...read }
}

export function hasFileBytes(id: string): boolean {
  const file = getFile(id)
  return file !== null && fileBlobs.exists(id, file.ext)
}

/** Files that other devices have and this one still lacks, the newest first. */
export function filesMissingBytes(limit = 8): string[] {
  const rows = sql<[number], { id: string; ext: string }>(
    `SELECT id, ext FROM (SELECT id, ext, size_bytes FROM zv_files WHERE kind = 'file' AND trashed_at IS NULL
       ORDER BY coalesce(updated_at, created_at) DESC LIMIT 400) WHERE size_bytes <= ?`,
  ).all(MAX_SYNCED_FILE_BYTES)
  const missing: string[] = []
  for (const { id, ext } of rows) {
    if (missing.length >= limit) break
    if (pathOf(id, ext) && !fileBlobs.exists(id, ext)) missing.push(id)
  }
  return missing
}

export async function writeSyncedFileBytes(id: string, bytes: Uint8Array): Promise<boolean> {
  const ext = sqlValue<[string], string>("SELECT ext FROM zv_files WHERE id = ? AND kind = 'file'").get(id)
  if (ext === undefined) return false
  try {
    await fileBlobs.write(id, ext, bytes)
  } catch (error) {
    console.error(`[files] the bytes of ${id} could not be written:`, error)
    return false
  }
  notify('fileChanged', id, true)
  return true
}
