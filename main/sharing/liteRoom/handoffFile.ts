// The file in which the lite application describes a room. Everything in it is checked; what is not known is dropped.
import { constants } from 'node:fs'
import { lstat, open, realpath } from 'node:fs/promises'
import { join } from 'node:path'
import type { LiteCell } from '../../../bridge/families/liteRoom.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'

export const LITE_ROOM_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/
const LITE_ROOM_FORMAT = 'ombrixlite.room'
const LITE_ROOM_VERSION = 2
const LITE_ROOM_MAX_JSON_BYTES = 2 ** 20
export const LITE_ROOM_MAX_AGE_MS = 24 * 60 * 60_000
const LITE_ROOM_FUTURE_SKEW_MS = 5 * 60_000
const LITE_ROOM_MAX_LISTED = 2000
const LITE_ROOM_MAX_PAGES = 100

export interface CanvasPlace {
  x: number
  y: number
  w: number
  h: number
  z: number
}
interface Placed {
  desk: CanvasPlace | null
  workcentre: LiteCell | null
}
export interface LiteTile extends Placed {
  name: string
  size: number
  inCloud: boolean
  ombrixFile?: { family: 'widget' | 'document'; kind: string }
}
export interface LitePage extends Placed {
  url: string
  title: string | null
}
export interface LiteRoom {
  folder: string
  name: string
  view: 'desk' | 'workcentre' | 'list' | 'focus'
  cols: number | null
  tiles: LiteTile[]
  folders: string[]
  pages: LitePage[]
  more: { files: number; folders: number }
}
export type LiteRoomRefusal = 'missing' | 'unreadable' | 'format' | 'schema' | 'newer' | 'expired' | 'future'
export type ReadRoom = { ok: true; room: LiteRoom } | { ok: false; refusal: LiteRoomRefusal; detail?: string }

// ── its fields ───────────────────────────────────────────────────────────────

/** Names the field that is wrong. */
class Wrong extends Error {}
const demand: (holds: boolean, field: string) => asserts holds = (holds, field) => {
  if (!holds) throw new Wrong(field)
}
const isText = (value: unknown, least: number, most: number): value is string =>
  typeof value === 'string' && value.length >= least && value.length <= most
const isWhole = (value: unknown, least: number, most = Number.MAX_SAFE_INTEGER): value is number =>
  Number.isInteger(value) && (value as number) >= least && (value as number) <= most
const isWithin = (value: unknown, most: number): value is number => typeof value === 'number' && Math.abs(value) <= most
const isRoomName = (value: unknown): value is string => isText(value, 1, 255) && !/[/\0]/.test(value) && value !== '.' && value !== '..'
const KIND = /^[a-z-]{1,32}$/
const isKind = (value: unknown): value is string => typeof value === 'string' && KIND.test(value)

function deskOf(value: unknown, field: string): CanvasPlace | null {
  if (value === null) return null
  demand(isObject(value), field)
  const { x, y, w, h, z } = value
  const isPlace = isWithin(x, 1e7) && isWithin(y, 1e7) && isWithin(z, 1e7) && isWithin(w, 1e5) && isWithin(h, 1e5) && w > 0 && h > 0
  demand(isPlace, field)
  return { x, y, w, h, z }
}
function cellOf(value: unknown, field: string): LiteCell | null {
  if (value === null) return null
  demand(isObject(value), field)
  const { x, y, w, h, fixW, fixH } = value
  const isCell = isWhole(x, 0, 100_000) && isWhole(y, 0, 100_000) && isWhole(w, 1, 200) && isWhole(h, 1, 200)
  demand(isCell && [fixW, fixH].every((fixed) => fixed === undefined || typeof fixed === 'boolean'), field)
  return { x, y, w, h, ...(fixW === true && { fixW }), ...(fixH === true && { fixH }) }
}
const placesOf = ({ desk, workcentre }: Record<string, unknown>, field: string): Placed => ({
  desk: deskOf(desk, `${field}.desk`),
  workcentre: cellOf(workcentre, `${field}.workcentre`),
})

function listOf(value: unknown, most: number, field: string): Record<string, unknown>[] {
  demand(Array.isArray(value) && value.length <= most, field)
  value.forEach((entry, at) => {
    demand(isObject(entry), `${field}[${at}]`)
  })
  return value
}
function nameIn(entry: Record<string, unknown>, names: Set<string>, field: string): string {
  demand(isRoomName(entry.name) && !names.has(entry.name), `${field}.name`)
  demand(entry.relPath === entry.name, `${field}.relPath`)
  names.add(entry.name)
  return entry.name
}
function tileOf(entry: Record<string, unknown>, version: number, names: Set<string>, field: string): LiteTile {
  const name = nameIn(entry, names, field)
  const { kind, size, inCloud, ombrixFile } = entry
  demand(isKind(kind), `${field}.kind`)
  demand(isWhole(size, 0), `${field}.size`)
  demand(typeof inCloud === 'boolean', `${field}.inCloud`)
  const tile: LiteTile = { name, size, inCloud, ...placesOf(entry, field) }
  if (version < 2 || ombrixFile === undefined) return tile
  const isOwn = isObject(ombrixFile) && (ombrixFile.family === 'widget' || ombrixFile.family === 'document') && isKind(ombrixFile.kind)
  demand(isOwn, `${field}.ombrixFile`)
  return { ...tile, ombrixFile: ombrixFile as LiteTile['ombrixFile'] }
}
function pageOf(entry: Record<string, unknown>, field: string): LitePage {
  const { url, title } = entry
  demand(isText(url, 1, 8192) && /^https?:$/.test(URL.parse(url)?.protocol ?? ''), `${field}.url`)
  demand(title === null || isText(title, 0, 300), `${field}.title`)
  return { url, title, ...placesOf(entry, field) }
}

const VIEWS = ['desk', 'workcentre', 'list', 'focus'] as const
function readRoom(raw: Record<string, unknown>, version: number): LiteRoom {
  const { app, folder, name, cols, more } = raw
  demand(isText(app, 0, 100), 'app')
  const parts = isText(folder, 2, 4096) && folder.startsWith('/') && !folder.includes('\0') ? folder.slice(1).split('/') : []
  demand(parts.length > 0 && parts.every((part) => part && part !== '.' && part !== '..'), 'folder')
  demand(isRoomName(name) && name === parts.at(-1), 'name')
  const view = VIEWS.find((one) => one === raw.view)
  demand(view !== undefined, 'view')
  demand(cols === null || isWhole(cols, 1, 48), 'cols')
  const tiles = listOf(raw.tiles, LITE_ROOM_MAX_LISTED, 'tiles')
  const folders = listOf(raw.folders, LITE_ROOM_MAX_LISTED, 'folders')
  const pages = listOf(raw.pages, LITE_ROOM_MAX_PAGES, 'pages')
  demand(isObject(more) && isWhole(more.files, 0) && isWhole(more.folders, 0), 'more')
  const names = new Set<string>()
  return {
    folder: folder as string,
    name,
    view,
    cols,
    tiles: tiles.map((entry, at) => tileOf(entry, version, names, `tiles[${at}]`)),
    folders: folders.map((entry, at) => nameIn(entry, names, `folders[${at}]`)),
    pages: pages.map((entry, at) => pageOf(entry, `pages[${at}]`)),
    more: { files: more.files, folders: more.folders },
  }
}

export function parseLiteRoom(raw: unknown, now = Date.now()): ReadRoom {
  const refuse = (refusal: LiteRoomRefusal, detail = ''): ReadRoom => ({ ok: false, refusal, detail })
  if (!isObject(raw) || raw.format !== LITE_ROOM_FORMAT) return refuse('format', 'format')
  const { version, createdAt } = raw
  if (!isWhole(version, 1)) return refuse('schema', 'version')
  if (version > LITE_ROOM_VERSION) return refuse('newer', 'version')
  const at = isText(createdAt, 1, 40) ? Date.parse(createdAt) : Number.NaN
  if (Number.isNaN(at)) return refuse('schema', 'createdAt')
  if (at - now > LITE_ROOM_FUTURE_SKEW_MS) return refuse('future', 'createdAt')
  if (now - at > LITE_ROOM_MAX_AGE_MS) return refuse('expired', 'createdAt')
  try {
    return { ok: true, room: readRoom(raw, version) }
  } catch (error) {
    if (error instanceof Wrong) return refuse('schema', error.message)
    throw error
  }
}

// ── the file ─────────────────────────────────────────────────────────────────

/** No link is followed on the way: the file is the one that the lite application wrote. */
export async function readLiteRoomHandoff(liteData: string, id: string, now = Date.now()): Promise<ReadRoom> {
  if (!LITE_ROOM_ID.test(id)) return { ok: false, refusal: 'missing' }
  const path = join(liteData, 'handoff', `${id}.json`)
  let text: string
  try {
    const [folder, real] = await Promise.all([realpath(liteData), realpath(path)])
    const state = await lstat(path)
    if (real !== join(folder, 'handoff', `${id}.json`) || !state.isFile() || state.size > LITE_ROOM_MAX_JSON_BYTES)
      return { ok: false, refusal: 'unreadable' }
    const file = await open(path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0))
    try {
      const opened = await file.stat()
      const buffer = Buffer.alloc(LITE_ROOM_MAX_JSON_BYTES + 1)
      let length = 0
      for (let read = -1; read !== 0 && length < buffer.length; length += read)
        read = (await file.read(buffer, length, buffer.length - length)).bytesRead
      if (!opened.isFile() || length > LITE_ROOM_MAX_JSON_BYTES) return { ok: false, refusal: 'unreadable' }
      text = buffer.toString('utf8', 0, length)
    } finally {
      await file.close()
    }
  } catch (error) {
    return { ok: false, refusal: (error as NodeJS.ErrnoException).code === 'ENOENT' ? 'missing' : 'unreadable' }
  }
  const raw = parseJson(text, undefined)
  return raw === undefined ? { ok: false, refusal: 'schema', detail: 'no JSON' } : parseLiteRoom(raw, now)
}
