// The recorded sound of meetings: a folder for each, only on this computer, until the chosen time has passed.
import { constants } from 'node:fs'
import { mkdir, open, readdir, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { AUDIO_RETENTION, type AudioInfo, type AudioRetention, type AudioTake } from '../../shared/meetings/records.ts'
import { withLength } from '../../shared/meetings/webmLength.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { onDatabaseClose } from '../db/database.ts'
import { sql } from '../db/statements.ts'
import { readJsonFile, userDataPath, writeJsonFile } from '../db/userData.ts'
import { writeWhole } from '../export/saveFile.ts'
import { platform } from '../platform/contract.ts'

const TAKES = 'take.json'
const KEEP = 'keep.flag'
/** Takes that still grow. */
const GROWING = 'growing-'
const DAY = 86_400_000
const MEETING_ID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i

const audioRoot = () => userDataPath('meeting-audio')
/** Only a real id names a folder: any other text could lead out of this one. */
function meetingDir(meetingId: string): string | null {
  return MEETING_ID.test(meetingId) ? join(audioRoot(), meetingId) : null
}

function takeName({ speaker, mimeType }: Pick<AudioTake, 'speaker' | 'mimeType'>, at: number): string {
  const label = speaker.replace(/[^A-Za-z0-9_-]+/g, '_').slice(0, 40) || `speaker-${at}`
  return `${String(at).padStart(2, '0')}-${label}.${mimeType.includes('ogg') ? 'ogg' : 'webm'}`
}

const bytesOf = (value: unknown): Uint8Array | null => {
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  return ArrayBuffer.isView(value) ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength) : null
}
function readTake(value: unknown): AudioTake {
  const take = isObject(value) ? value : {}
  const bytes = bytesOf(take.bytes)
  if (!bytes) throw new Error('That recording could not be read.')
  return {
    speaker: typeof take.speaker === 'string' ? take.speaker : '',
    offsetMs: Number(take.offsetMs) || 0,
    mimeType: typeof take.mimeType === 'string' ? take.mimeType : 'audio/webm',
    bytes,
  }
}

/** The list is written last: until then the takes of an earlier save are the ones that count. Without takes the recording goes. */
export async function saveAudioTakes(meetingId: string, given: unknown): Promise<{ ok: true; path: string }> {
  const folder = meetingDir(meetingId)
  if (!folder) throw new Error('That meeting is not known.')
  const takes = Array.isArray(given) ? given.map(readTake) : []
  if (!takes.length) {
    await rm(folder, { recursive: true, force: true })
    return { ok: true, path: folder }
  }
  await mkdir(folder, { recursive: true })
  const listed: object[] = []
  for (const [at, take] of takes.entries()) {
    const file = takeName(take, at)
    await writeWhole(join(folder, file), take.bytes)
    listed.push({ file, speaker: take.speaker, offsetMs: take.offsetMs, mimeType: take.mimeType })
  }
  await writeList(folder, meetingId, listed)
  await removeGrown(folder)
  return { ok: true, path: folder }
}
const writeList = (folder: string, meetingId: string, takes: readonly object[]) =>
  writeWhole(join(folder, TAKES), JSON.stringify({ meetingId, savedAt: Date.now(), takes }))

/** Meetings that are being recorded now. */
const recorded = new Set<string>()
onDatabaseClose(() => recorded.clear())

/** A part that comes again, since its first answer got lost, takes its own place once more. */
export async function writeAt(file: string, bytes: Uint8Array, at: number): Promise<void> {
  const handle = await open(file, constants.O_RDWR | constants.O_CREAT, 0o600)
  try {
    const { size } = await handle.stat()
    const start = Math.min(size, Math.max(0, Math.trunc(at) || 0))
    for (let done = 0; done < bytes.length; ) done += (await handle.write(bytes, done, bytes.length - done, start + done)).bytesWritten
  } finally {
    await handle.close()
  }
}

/** Of a recording that goes on, until `finishAudio`. */
export async function addAudioParts(meetingId: string, given: unknown): Promise<void> {
  const folder = meetingDir(meetingId)
  if (!folder) throw new Error('That meeting is not known.')
  recorded.add(meetingId)
  await mkdir(folder, { recursive: true })
  const listed = new Map((await readTakes(folder)).map((take) => [take.file, take]))
  for (const value of Array.isArray(given) ? given : []) {
    const { bytes, ...take } = readTake(value)
    const { number, lengthMs, at } = value as Record<string, unknown>
    const file = `${GROWING}${String(Math.trunc(Number(number)) || 0).padStart(3, '0')}.webm`
    await writeAt(join(folder, file), bytes, Number(at))
    listed.set(file, { file, ...take, lengthMs: Number(lengthMs) || 0 })
  }
  await writeList(folder, meetingId, [...listed.values()])
}

/** The recording is over: its takes get their names and know their length, so that any player can move in them. */
export async function finishAudio(meetingId: string): Promise<void> {
  const folder = meetingDir(meetingId)
  if (!folder) throw new Error('That meeting is not known.')
  recorded.delete(meetingId)
  const takes = await readTakes(folder)
  const grown = takes.filter(({ file }) => file.startsWith(GROWING))
  if (!grown.length) return
  for (const take of grown) {
    const bytes = new Uint8Array(await readFile(join(folder, take.file)))
    const file = takeName(take, takes.indexOf(take))
    await writeWhole(join(folder, file), withLength(bytes, take.lengthMs))
    take.file = file
    take.lengthMs = 0
  }
  await writeList(folder, meetingId, takes)
  await removeGrown(folder)
}
async function removeGrown(folder: string): Promise<void> {
  const grown = ((await entriesOf(folder)) ?? []).filter((name) => name.startsWith(GROWING))
  await Promise.all(grown.map((name) => rm(join(folder, name), { force: true })))
}

/** What a crash has cut off is a recording like any other. */
export async function keepInterruptedAudio(): Promise<void> {
  for (const name of (await entriesOf(audioRoot())) ?? []) {
    const folder = meetingDir(name)
    if (!folder || recorded.has(name) || !(await entriesOf(folder))?.some((file) => file.startsWith(GROWING))) continue
    await finishAudio(name).catch((error: unknown) => console.warn('[meetings] an interrupted recording stays as it is:', error))
  }
}

const entriesOf = (folder: string): Promise<string[] | null> => readdir(folder).catch(() => null)

export async function audioInfo(meetingId: string): Promise<AudioInfo> {
  const path = meetingDir(meetingId) ?? ''
  const entries = path ? await entriesOf(path) : null
  const files = (entries ?? []).filter((name) => name !== KEEP && name !== TAKES)
  const sizes = await Promise.all(
    files.map((name) =>
      stat(join(path, name)).then(
        ({ size }) => size,
        () => 0,
      ),
    ),
  )
  const bytes = sizes.reduce((sum, size) => sum + size, 0)
  return { present: files.length > 0, files: files.length, bytes, kept: entries?.includes(KEEP) ?? false, path }
}

async function readList(folder: string): Promise<Record<string, unknown>> {
  const list = parseJson(await readFile(join(folder, TAKES), 'utf8').catch(() => ''))
  return isObject(list) ? list : {}
}

interface ListedTake extends Omit<AudioTake, 'bytes'> {
  file: string
  /** While it grows; later its file says so. */
  lengthMs: number
}
async function readTakes(folder: string): Promise<ListedTake[]> {
  const { takes } = await readList(folder)
  return (Array.isArray(takes) ? takes : []).filter(isObject).flatMap(({ file, speaker, offsetMs, mimeType, lengthMs }) =>
    typeof file === 'string' && file && !/[/\\]|\.\./.test(file)
      ? [
          {
            file,
            speaker: typeof speaker === 'string' ? speaker : 'Speaker',
            offsetMs: Number(offsetMs) || 0,
            mimeType: typeof mimeType === 'string' ? mimeType : 'audio/webm',
            lengthMs: Number(lengthMs) || 0,
          },
        ]
      : [],
  )
}

export async function loadAudioTakes(meetingId: string, at?: number): Promise<AudioTake[]> {
  const folder = meetingDir(meetingId)
  if (!folder) return []
  const listed = await readTakes(folder)
  try {
    return await Promise.all(
      (at === undefined ? listed : listed.slice(at, at + 1)).map(async ({ file, lengthMs, ...take }) => {
        const bytes = new Uint8Array(await readFile(join(folder, file)))
        return { ...take, bytes: lengthMs ? withLength(bytes, lengthMs) : bytes }
      }),
    )
  } catch {
    return []
  }
}

export async function setKeepAudio(meetingId: string, keep: boolean): Promise<boolean> {
  const folder = meetingDir(meetingId)
  if (!folder) return false
  try {
    if (keep) {
      await mkdir(folder, { recursive: true })
      await writeWhole(join(folder, KEEP), String(Date.now()))
    } else await rm(join(folder, KEEP), { force: true })
    return true
  } catch {
    return false
  }
}

export async function revealAudio(meetingId: string): Promise<boolean> {
  const folder = meetingDir(meetingId)
  if (!folder || !(await entriesOf(folder))) return false
  await platform().system.reveal(join(folder, TAKES))
  return true
}

export async function deleteAudioFor(meetingId: string): Promise<void> {
  const folder = meetingDir(meetingId)
  if (folder) await rm(folder, { recursive: true, force: true }).catch(() => {})
}

const RETENTION_FILE = 'meeting-audio-retention.json'
let retention: AudioRetention | null = null
onDatabaseClose(() => {
  retention = null
})
const isRetention = (value: unknown): value is AudioRetention => AUDIO_RETENTION.some((mode) => mode === value)

export function getAudioRetention(): AudioRetention {
  if (retention) return retention
  const file = readJsonFile(RETENTION_FILE)
  retention = isObject(file) && isRetention(file.mode) ? file.mode : '30'
  return retention
}

/** On disk first: the next start would delete recordings that somebody was told are kept. */
export function setAudioRetention(mode: unknown): void {
  if (!isRetention(mode)) throw new Error('Recordings cannot be kept for that long.')
  writeJsonFile(RETENTION_FILE, { mode, v: 1 })
  retention = mode
}

/** Days for a recording that nobody has written down yet, where none is kept: it is all there is of its meeting. */
const LEAST_DAYS = 30
const isWrittenDown = (meetingId: string) =>
  sql<[string], { done: number }>("SELECT transcript <> '' AS done FROM zv_meetings WHERE id = ?").get(meetingId)?.done !== 0

/** Removes the recordings whose time has passed; says how many. */
export async function sweepMeetingAudio(now = Date.now()): Promise<number> {
  const mode = getAudioRetention()
  if (mode === 'keep') return 0
  let removed = 0
  for (const name of (await entriesOf(audioRoot())) ?? []) {
    const folder = join(audioRoot(), name)
    try {
      const about = await stat(folder)
      if (!about.isDirectory() || (await entriesOf(folder))?.includes(KEEP)) continue
      const { savedAt } = await readList(folder)
      const saved = typeof savedAt === 'number' ? savedAt : about.mtimeMs
      const days = mode === '0' && !isWrittenDown(name) ? LEAST_DAYS : Number(mode)
      if (now - saved <= days * DAY) continue
      await rm(folder, { recursive: true })
      removed++
    } catch (error) {
      console.warn('[meetings] an old recording could not be removed:', error)
    }
  }
  return removed
}
