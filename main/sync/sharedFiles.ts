// Carries the files of shared desks and documents between this computer and the service, piece by piece: a cut line costs one piece.
import { appendFile, mkdir, open, rename, rm, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Arrival } from '../../bridge/families/files.ts'
import type { Carried, CarriedFiles, DocumentFiles } from '../../bridge/families/workspaceSync.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { PIECE_BYTES, staysWithOwner } from '../../shared/sync/sharedFiles.ts'
import { askService } from '../account/serviceRequests.ts'
import { fileBlobs, fileStoreMimeFromExt, getFile } from '../db/files.ts'
import { notify } from '../db/notices.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { userDataPath } from '../db/userData.ts'
import { readCursor, SHARED_FILES, writeCursor } from './cursors.ts'
import { isOutdated, isOwnFile } from './fileBytes.ts'
import { noteArrival, noteBeforeArrival } from './fileVersions.ts'
import { readTimes } from './rows.ts'
import { deskScope, type Scope } from './scopes.ts'
import { isNamedOnSharedDesk, namesOnSharedDesks, noteNamed } from './sharedFileNames.ts'

/** The rest follows with the next pass, so that a folder of films does not hold up a word. */
const MOST_MS_A_PASS = 15_000
/** Files of several processes of the service become visible in another order than their times. */
const OVERLAP_MS = 60_000
/** Sent without asking first. */
const SMALL_BYTES = 64 * 1024
const SHOWN_AS_SENT = /^(?:image|audio|video)\/[\w.+-]+$/

type Headers = Record<string, string>
const NOTHING: Carried = { status: 200, hasCarried: false, isUnfinished: false, waiting: 0 }

// ── what is known ────────────────────────────────────────────────────────────
type State = 'named' | 'own' | 'kept' | 'there' | 'newer' | 'stays'
const stateOf = (scope: Scope, id: string) =>
  sqlValue<[string, string], State>('SELECT state FROM shared_files WHERE scope = ? AND id = ?').get(scope, id)

function noteThere(scope: Scope, value: unknown): void {
  if (!isObject(value) || typeof value.id !== 'string') return
  const { id, name, ext, mime, size, stays } = value
  const savedAt = Number(value.savedAt) || 0
  const file = { name: String(name ?? ''), ext: String(ext ?? '').toLowerCase(), size: Number(size) || 0 }
  const mimeType = typeof mime === 'string' && SHOWN_AS_SENT.test(mime) ? mime : fileStoreMimeFromExt(file.ext)
  const known = sql<[string, string], { state: State; savedAt: number }>(
    'SELECT state, saved_at AS savedAt FROM shared_files WHERE scope = ? AND id = ?',
  ).get(scope, id)
  // What this person has saved since is still to be sent.
  if (known?.state === 'own' && savedAt < (readTimes('file', id).byte_marks ?? 0)) return
  // Its owner has saved into it with another program.
  const isNewer = (known?.state === 'there' || known?.state === 'newer') && savedAt > known.savedAt
  const hasOlder = isNewer && !isOwnFile(id) && hasBytes(id)
  const state: State = stays === true || staysWithOwner(file) ? 'stays' : hasOlder || known?.state === 'newer' ? 'newer' : 'there'
  if (known?.state === state && !isNewer) return
  sql(`INSERT INTO shared_files (scope, id, state, name, ext, mime_type, size_bytes, saved_at, noted_at)
    VALUES (@scope, @id, @state, @name, @ext, @mimeType, @size, @savedAt, @now)
    ON CONFLICT DO UPDATE SET state = excluded.state, name = excluded.name, ext = excluded.ext, mime_type = excluded.mime_type,
      size_bytes = excluded.size_bytes, saved_at = excluded.saved_at`).run({
    ...file,
    scope,
    id,
    mimeType,
    state,
    savedAt,
    now: Date.now(),
  })
}

/** Whoever puts files of their own on a shared desk says whether the others get them. What these have already is not taken back. */
export function shareOnDesk(root: string, ids: readonly string[], isShared: boolean): void {
  const scope = deskScope(root)
  for (const id of ids) {
    sql(`INSERT INTO shared_files (scope, id, state, noted_at) VALUES (?, ?, ?, ?)
      ON CONFLICT DO UPDATE SET state = excluded.state WHERE state != 'there'`).run(scope, id, isShared ? 'own' : 'kept', Date.now())
    later.delete(`${scope} ${id}`)
  }
}

const hasBytes = (id: string) => {
  const file = getFile(id)
  return file !== null && fileBlobs.exists(id, file.ext)
}

/** Where a file is that something shown here names. */
export function arrivalOf(id: string): Arrival {
  if (hasBytes(id)) return 'here'
  const own = sql<[string], { size: number; rev: number }>(
    "SELECT size_bytes AS size, sync_rev AS rev FROM zv_files WHERE id = ? AND kind = 'file'",
  ).get(id)
  if (own) return own.rev === 0 ? 'gone' : staysWithOwner({ name: '', ext: '', size: own.size }) ? 'stays' : 'on its way'
  const states = sqlValue<[string], State>('SELECT state FROM shared_files WHERE id = ?').all(id)
  if (states.includes('stays')) return 'stays'
  return states.length || isNamedOnSharedDesk(id) ? 'on its way' : 'gone'
}

// ── one file ─────────────────────────────────────────────────────────────────
interface Place {
  scope: Scope
  /** Below it on the service: a file by its id. */
  path: string
  /** What every address of the place has, such as its desk. */
  query: Headers
}
const addressOf = ({ path, query }: Place, id: string, more: Headers) =>
  `${path}/${encodeURIComponent(id)}?${new URLSearchParams({ ...query, ...more })}`

/** In place of a status: a part has gone, and the next pass goes on from there. */
const GOES_ON = 206

interface Errand {
  place: Place
  id: string
  headers: Headers
  until: number
}
async function sendFile({ place, id, headers, until }: Errand): Promise<number> {
  const file = getFile(id)
  if (!file) return 404
  const bytes = await open(file.storedPath)
  try {
    const { size } = await bytes.stat()
    const savedAt = String(readTimes('file', id).byte_marks ?? 0)
    const mime = file.mimeType || fileStoreMimeFromExt(file.ext)
    const about = { name: file.originalName, ext: file.ext, mime, size: String(size), savedAt }
    const isKept = stateOf(place.scope, id) === 'kept'
    const stays = isKept || staysWithOwner({ name: file.originalName, ext: file.ext, size })
    // An older service would take one of this size from the person's own workspace.
    const hidden: Headers = isKept ? { stays: '1', size: '0' } : {}
    // Asked with no bytes, the service says how much it has: from an earlier try, or from this person's own workspace.
    let from = size > SMALL_BYTES && !stays ? size : 0
    for (let attempt = 0; attempt < 5; ) {
      const piece = new Uint8Array(stays ? 0 : Math.min(PIECE_BYTES, size - from))
      if (piece.length) await bytes.read(piece, 0, piece.length, from)
      const reply = await askService({
        method: 'PUT',
        path: addressOf(place, id, { ...about, ...hidden, from: String(from) }),
        headers: { ...headers, 'content-type': 'application/octet-stream' },
        body: piece,
      })
      if ('unreachable' in reply) return 0
      const answer = parseJson(new TextDecoder().decode(reply.body))
      const have = isObject(answer) && Number.isSafeInteger(answer.have) ? Number(answer.have) : null
      if (reply.status === 409 && have !== null && have < size) {
        from = have
        attempt++
        continue
      }
      if (reply.status !== 200 || !isObject(answer)) return reply.status
      if (answer.isWhole === true) {
        noteThere(place.scope, { ...about, id, size, stays })
        return 200
      }
      if (have === null) return 500
      from = have
      if (Date.now() > until) return GOES_ON
    }
    return 409
  } finally {
    await bytes.close()
  }
}

/** A desk and an open document may ask for the same file at once: two would write into one. */
const fetching = new Map<string, Promise<number>>()
function fetchFile(errand: Errand): Promise<number> {
  const running = fetching.get(errand.id) ?? fetchPieces(errand).finally(() => fetching.delete(errand.id))
  fetching.set(errand.id, running)
  return running
}

async function fetchPieces({ place, id, headers, until }: Errand): Promise<number> {
  const file = getFile(id)
  const target = file && fileBlobs.locate(id, file.ext)
  if (!target) return 404
  const savedAt = String(
    sqlValue<[string, string], number>('SELECT saved_at FROM shared_files WHERE scope = ? AND id = ?').get(place.scope, id) ?? 0,
  )
  const part = userDataPath('files', 'arriving', savedAt === '0' ? id : `${id}-${savedAt}`)
  await mkdir(dirname(part), { recursive: true })
  let from = (await stat(part).catch(() => null))?.size ?? 0
  if (from > file.sizeBytes) from = 0
  if (!from) await rm(part, { force: true })
  while (from < file.sizeBytes) {
    const reply = await askService({ method: 'GET', path: addressOf(place, id, { from: String(from), savedAt }), headers })
    if ('unreachable' in reply) return 0
    if (reply.status !== 200) return reply.status
    if (!reply.body.length || from + reply.body.length > file.sizeBytes) return 500
    await appendFile(part, reply.body, { flush: true })
    from += reply.body.length
    if (from < file.sizeBytes && Date.now() > until) return GOES_ON
  }
  if (file.sizeBytes === 0) await appendFile(part, '')
  await noteBeforeArrival(id)
  await rename(part, target)
  await noteArrival(id)
  sql("UPDATE shared_files SET state = 'there' WHERE id = ? AND state = 'newer' AND saved_at <= ?").run(id, savedAt)
  notify('fileChanged', id, true)
  return 200
}

// ── a place ──────────────────────────────────────────────────────────────────
/** After a failure a file waits longer each time; one that may not be sent is asked for no more until the next start. */
const later = new Map<string, { times: number; next: number }>()
const PAUSES_MS = [5000, 60_000, 10 * 60_000, 60 * 60_000]
function putOff(key: string): void {
  const times = later.get(key)?.times ?? 0
  later.set(key, { times: times + 1, next: Date.now() + (PAUSES_MS[Math.min(times, PAUSES_MS.length - 1)] ?? 0) })
}

async function carry(place: Place, named: Iterable<string>, headers: Headers, until: number): Promise<Carried> {
  const carried = { ...NOTHING }
  for (const id of named) {
    const state = stateOf(place.scope, id)
    const isHere = hasBytes(id)
    const sends = isHere && (state === undefined || state === 'own' || state === 'kept') && !isOutdated(id)
    // One's own files come with one's own workspace.
    const fetches = (state === 'newer' || (!isHere && state === 'there')) && !isOwnFile(id)
    if (!isHere && (state === 'named' || fetches)) carried.waiting++
    const key = `${place.scope} ${id}`
    if ((!sends && !fetches) || (later.get(key)?.next ?? 0) > Date.now()) continue
    if (Date.now() > until) return { ...carried, isUnfinished: true }
    const status = await (sends ? sendFile : fetchFile)({ place, id, headers, until }).catch((error: unknown) => {
      console.error(`[sync] the shared file ${id} could not be ${sends ? 'sent' : 'stored'}:`, error)
      return 500
    })
    if (status === GOES_ON) return { ...carried, hasCarried: true, isUnfinished: true }
    if (status === 200) {
      later.delete(key)
      carried.hasCarried = true
      if (fetches && !isHere) carried.waiting--
      continue
    }
    if (!status || status === 401) return { ...carried, status }
    putOff(key)
    // Who may only look sends nothing; and what the service lacks comes later.
    if (status === 403 && sends) noteNamed(place.scope, [id])
    else if (status !== 404) carried.status = status
  }
  return carried
}

async function readList(path: string, headers: Headers): Promise<{ status: number; files: unknown[]; now: number }> {
  const reply = await askService({ method: 'GET', path, headers })
  if ('unreachable' in reply) return { status: 0, files: [], now: 0 }
  const answer = parseJson(new TextDecoder().decode(reply.body))
  const isList = reply.status === 200 && isObject(answer) && Array.isArray(answer.files)
  return {
    status: isList ? 200 : reply.status || 500,
    files: isList ? (answer.files as unknown[]) : [],
    now: isList ? Number(answer.now) || 0 : 0,
  }
}

const together = (one: Carried, other: Carried): Carried => ({
  status: one.status === 200 ? other.status : one.status,
  hasCarried: one.hasCarried || other.hasCarried,
  isUnfinished: one.isUnfinished || other.isUnfinished,
  waiting: one.waiting + other.waiting,
})

/** All shared desks at once. */
export async function carryDeskFiles(headers: Headers): Promise<Carried> {
  const names = namesOnSharedDesks()
  if (!names.size) return NOTHING
  const list = await readList(`/workspace/shared/files?since=${readCursor(SHARED_FILES)}`, headers)
  // An older service keeps no files of desks.
  if (list.status === 404) return NOTHING
  if (list.status !== 200) return { ...NOTHING, status: list.status }
  for (const file of list.files) {
    if (!isObject(file) || typeof file.rootId !== 'string') continue
    const scope = deskScope(file.rootId)
    // Its owner has thought better of it and sends it now.
    if (file.stays !== true || stateOf(scope, String(file.id)) !== 'own') noteThere(scope, file)
  }
  writeCursor(SHARED_FILES, Math.max(0, list.now - OVERLAP_MS))
  const until = Date.now() + MOST_MS_A_PASS
  let carried = NOTHING
  for (const [scope, ids] of names) {
    const place = { scope, path: '/workspace/shared/files', query: { rootId: scope.slice('desk:'.length) } }
    carried = together(carried, await carry(place, ids, headers, until))
    if (!carried.status || carried.status === 401) break
  }
  return carried
}

const mayGoNow = (scope: Scope, id: string) =>
  sql("UPDATE shared_files SET state = 'own' WHERE scope = ? AND id = ? AND state = 'named'").run(scope, id)
/** One's own document had it before anybody else could write there. */
const wasSharedWith = ({ documentId, at }: NonNullable<DocumentFiles['before']>, id: string) =>
  sqlValue<[string, number, string], number>('SELECT 1 FROM doc_snapshots WHERE doc_id = ? AND at < ? AND instr(payload, ?) LIMIT 1').get(
    documentId,
    at,
    id,
  ) !== undefined

export async function carryDocumentFiles({ id, named, own, agreed = [], before }: DocumentFiles, headers: Headers): Promise<CarriedFiles> {
  const scope = `document:${id}`
  noteNamed(scope, own, 'own')
  noteNamed(scope, named)
  for (const file of agreed) mayGoNow(scope, file)
  const ids = new Set([...named, ...own])
  const isOnlyNamed = (file: string) => stateOf(scope, file) === 'named' && isOwnFile(file) && hasBytes(file)
  if (![...ids].some((file) => !hasBytes(file) || stateOf(scope, file) === 'own' || isOnlyNamed(file))) return { ...NOTHING, onlyHere: [] }
  const path = `/livedocs/${encodeURIComponent(id)}/files`
  const list = await readList(path, headers)
  if (list.status !== 200) return { ...NOTHING, status: list.status, waiting: ids.size, onlyHere: [] }
  for (const file of list.files) noteThere(scope, file)
  for (const file of ids) if (before && isOnlyNamed(file) && wasSharedWith(before, file)) mayGoNow(scope, file)
  const onlyHere = [...ids].filter(isOnlyNamed).map((file) => ({ id: file, name: getFile(file)?.originalName ?? '' }))
  return { ...(await carry({ scope, path, query: {} }, ids, headers, Date.now() + MOST_MS_A_PASS)), onlyHere }
}

// ── the end of a desk ────────────────────────────────────────────────────────
/**
 * What others brought goes with their desk. What this person has put somewhere of their own meanwhile is a copy of theirs, and moves to
 * their Files.
 */
export function letGoOfFiles(scope: Scope): void {
  const files = sql<[string], { id: string; ext: string }>(
    "SELECT id, ext FROM shared_files WHERE scope = ? AND state IN ('there', 'newer')",
  ).all(scope)
  for (const { id, ext } of files) {
    const isElsewhere =
      sqlValue<[string, string], number>('SELECT 1 FROM shared_files WHERE id = ? AND scope != ?').get(id, scope) !== undefined
    if (isOwnFile(id) || isElsewhere) continue
    if (isNamedOutside(id) && hasBytes(id)) keepAsOwn(id)
    else void fileBlobs.remove(id, ext)
  }
  sql('DELETE FROM shared_files WHERE scope = ?').run(scope)
}

const isNamedOutside = (id: string) =>
  sqlValue<{ id: string }[], number>(
    `SELECT 1 FROM widgets WHERE shared_root_id IS NULL AND instr(content, @id)
     UNION ALL SELECT 1 FROM documents WHERE shared_root_id IS NULL AND instr(body, @id) LIMIT 1`,
  ).get({ id }) !== undefined

function keepAsOwn(id: string): void {
  sql(`INSERT OR IGNORE INTO zv_files (id, parent_id, kind, original_name, display_name, mime_type, size_bytes, ext, created_at, updated_at)
    SELECT id, NULL, 'file', name, name, mime_type, size_bytes, ext, noted_at, noted_at FROM shared_files WHERE id = ? LIMIT 1`).run(id)
  notify('fileChanged', id, false)
}
