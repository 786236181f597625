// Another program can save into a stored file, on any computer. By the marks of their contents, computers tell whose bytes are older: these are
// replaced. Of two versions that began from the same, both stay.
import { copyFile, readFile, stat } from 'node:fs/promises'
import { MAX_SYNCED_FILE_BYTES } from '../../shared/records/file.ts'
import { fileBlobs, getFile, noteNewBytes, writeSyncedFileBytes } from '../db/files.ts'
import { notify } from '../db/notices.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { fetchFileAnew, isOwnFile, MARK_LENGTH, noteFileSent, noteFileToSend, sendFileAnew } from './fileBytes.ts'

const MOST_MARKS = 30

async function markOf(bytes: Uint8Array): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', bytes as Uint8Array<ArrayBuffer>)
  return Buffer.from(digest).toString('hex').slice(0, MARK_LENGTH)
}

const readMarks = (id: string): string[] =>
  sqlValue<[string], string | null>('SELECT byte_marks FROM zv_files WHERE id = ?').get(id)?.split(' ') ?? []

interface OnDisk {
  path: string
  size: number
  time: number
}
async function onDisk(id: string): Promise<OnDisk | null> {
  const file = getFile(id)
  const found = file && fileBlobs.exists(id, file.ext) ? await stat(file.storedPath).catch(() => null) : null
  return found && file ? { path: file.storedPath, size: found.size, time: found.mtimeMs } : null
}
/** Larger files stay on their computer, and need no mark. */
const markOnDisk = async ({ path, size }: OnDisk): Promise<string> => (size > MAX_SYNCED_FILE_BYTES ? '' : markOf(await readFile(path)))

interface Here {
  mark: string
  time: number
  begun?: string | undefined
}
function keepHere(id: string, { mark, time, begun }: Here): void {
  sql(`INSERT INTO file_bytes (id, mark, time, begun) VALUES (?, ?, ?, ?)
    ON CONFLICT DO UPDATE SET mark = excluded.mark, time = excluded.time, begun = coalesce(excluded.begun, begun)`).run(
    id,
    mark,
    time,
    begun ?? null,
  )
}

// ── saved by other programs ──────────────────────────────────────────────────
/** Before another program gets the file. What it saves later began from these bytes, whatever arrives meanwhile. */
export async function noteOpenedOutside(id: string): Promise<void> {
  await takeInOutsideChange(id)
  const found = await onDisk(id)
  if (!found) return
  const mark = await markOnDisk(found)
  const marks = readMarks(id)
  const begun = marks.includes(mark) ? marks.slice(marks.indexOf(mark)) : [mark]
  keepHere(id, { mark, time: found.time, begun: begun.join(' ') })
}

export async function takeInOutsideChanges(): Promise<void> {
  for (const id of sqlValue<[], string>('SELECT id FROM file_bytes WHERE begun IS NOT NULL').all()) {
    // A program may hold its file for itself. All else is synced meanwhile.
    await takeInOutsideChange(id).catch((error) => console.warn('[files] what another program saved could not be read yet:', error))
  }
}

async function takeInOutsideChange(id: string): Promise<void> {
  const known = sql<[string], Here>('SELECT mark, time, begun FROM file_bytes WHERE id = ? AND begun IS NOT NULL').get(id)
  const found = known && (await onDisk(id))
  if (!found || found.time === known.time) return
  const mark = await markOnDisk(found)
  if (mark && mark === known.mark) return keepHere(id, { mark, time: found.time })
  if (!isOwnFile(id)) return keepChanges(id, found, mark)
  const begun = known.begun?.split(' ').filter((one) => one !== mark) ?? []
  const marks = mark ? [mark, ...begun].slice(0, MOST_MARKS).join(' ') : undefined
  await noteNewBytes(id, found.size, Math.round(found.time), marks)
  keepHere(id, { mark, time: found.time, begun: marks })
  noteFileToSend(id)
  sendFileAnew(id)
}

const CHANGES = 'my changes'
/**
 * What somebody else has put on a shared desk stays theirs. Whatever this person saves into it becomes a file of their own, one for all
 * that they save, and the others' version comes back to the desk.
 */
async function keepChanges(id: string, found: OnDisk, mark: string): Promise<void> {
  const own = await idOfChanges(id)
  const marks = [mark, ...readMarks(own)].slice(0, MOST_MARKS).join(' ')
  const made = await keepBeside(id, own, CHANGES, found)
  if (made) untold.push(made)
  else if (isOwnFile(own)) await copyFile(found.path, getFile(own)?.storedPath ?? '')
  keepHere(own, { mark, time: (await onDisk(own))?.time ?? 0 })
  await noteNewBytes(own, found.size, Math.round(found.time), marks)
  noteFileToSend(own)
  keepHere(id, { mark, time: found.time })
  fetchFileAnew(id)
}

/** One that was deleted since takes no more changes: they would be gone with it. */
async function idOfChanges(id: string): Promise<string> {
  const wasDeleted = sqlValue<{ own: string }[], number>(
    `SELECT 1 FROM zv_files WHERE id = @own AND trashed_at IS NOT NULL
     UNION ALL SELECT 1 FROM sync_gone WHERE type = 'file' AND id = @own AND @own NOT IN (SELECT id FROM zv_files)`,
  )
  for (let turn = 1; ; turn++) {
    const own = await idOfVersion(id, `${CHANGES} ${turn}`)
    if (wasDeleted.get({ own }) === undefined) return own
  }
}

let untold: OtherVersion[] = []
/** Files that were made of changes to those of others, and that the person has not heard of yet. */
export function takeUntoldVersions(): OtherVersion[] {
  const told = untold
  untold = []
  return told
}

/** Before the owner's newer version takes the place of what is here. */
export const noteBeforeArrival = (id: string): Promise<void> => takeInOutsideChange(id)
export async function noteArrival(id: string): Promise<void> {
  const found = sqlValue<[string], number>('SELECT 1 FROM file_bytes WHERE id = ?').get(id) ? await onDisk(id) : null
  if (found) keepHere(id, { mark: await markOnDisk(found), time: found.time })
}

// ── from other computers ─────────────────────────────────────────────────────
export interface OtherVersion {
  id: string
  name: string
}
export interface Taken {
  /** Not while the service still has other bytes than those that the row speaks of, or while a program holds the file. */
  isDone: boolean
  /** What was saved here, and by those who saved the new bytes never seen. */
  other?: OtherVersion | null
}

export const takeFileBytes = (id: string, bytes: Uint8Array): Promise<Taken> =>
  takeBytes(id, bytes).catch((error: unknown) => {
    console.warn(`[files] newer bytes of ${id} could not be stored yet:`, error)
    return { isDone: false }
  })

async function takeBytes(id: string, bytes: Uint8Array): Promise<Taken> {
  await takeInOutsideChange(id)
  const marks = readMarks(id)
  if (!marks.length) return { isDone: await writeSyncedFileBytes(id, bytes) }
  const mark = await markOf(bytes)
  const isDone = marks[0] === mark
  const before = await onDisk(id)
  if (before && !isDone) return { isDone }
  const old = before && (await markOnDisk(before))
  const isOlder = !before || old === mark || marks.includes(String(old))
  const other = isOlder ? null : await keepBeside(id, await idOfVersion(id, old || String(before.time)), OTHER, before)
  if (old !== mark && !(await writeSyncedFileBytes(id, bytes))) return { isDone: false, other }
  keepHere(id, { mark, time: (await onDisk(id))?.time ?? 0 })
  noteFileSent(id)
  return { isDone, other }
}

const OTHER = 'other version'
/** Every computer that has this version gives it the same id, so that it stands there once. */
async function idOfVersion(id: string, which: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(`${id} ${which}`))
  const hex = Buffer.from(digest).toString('hex')
  return [hex.slice(0, 8), hex.slice(8, 12), hex.slice(12, 16), hex.slice(16, 20), hex.slice(20, 32)].join('-')
}

/** Null when it is there, or was and has been deleted. */
async function keepBeside(id: string, otherId: string, words: string, { path, size, time }: OnDisk): Promise<OtherVersion | null> {
  const isKnown = sqlValue<{ otherId: string }[], number>(
    "SELECT 1 FROM zv_files WHERE id = @otherId UNION ALL SELECT 1 FROM sync_gone WHERE type = 'file' AND id = @otherId",
  ).get({ otherId })
  const file = getFile(id)
  if (isKnown || !file) return null
  await copyFile(path, fileBlobs.locate(otherId, file.ext))
  const hasEnding = file.ext !== '' && file.originalName.toLowerCase().endsWith(file.ext)
  const name = `${hasEnding ? file.originalName.slice(0, -file.ext.length) : file.originalName} (${words})${file.ext}`
  const { mimeType, ext, parentId, createdAt } = file
  sql(`INSERT INTO zv_files (id, parent_id, kind, original_name, display_name, mime_type, size_bytes, ext, created_at, updated_at, org_id, team_id)
    SELECT @otherId, @parentId, 'file', @name, @name, @mimeType, @size, @ext, @createdAt, @time, coalesce(max(org_id), 'personal'), max(team_id)
    FROM zv_files WHERE id = @id`).run({ otherId, parentId, name, mimeType, size, ext, createdAt, time: Math.round(time), id })
  notify('fileChanged', otherId, true)
  return { id: otherId, name }
}
