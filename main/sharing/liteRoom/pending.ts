// The room whose link has arrived, kept until a signed-in window takes it up. A newer link replaces it.
import { rmSync } from 'node:fs'
import { type LiteRoomPending, liteRoom } from '../../../bridge/families/liteRoom.ts'
import { isObject } from '../../../shared/records/common.ts'
import { tellWindows } from '../../calls/events.ts'
import { readJsonFile, userDataPath, writeJsonFile } from '../../db/userData.ts'
import { platform } from '../../platform/contract.ts'
import { LITE_ROOM_ID, LITE_ROOM_MAX_AGE_MS } from './handoffFile.ts'

const FILE = 'lite-room.json'
let pending: LiteRoomPending | null | undefined

function readPending(): LiteRoomPending | null {
  const file = readJsonFile(FILE)
  return isObject(file) && typeof file.id === 'string' && LITE_ROOM_ID.test(file.id) && typeof file.at === 'number'
    ? { id: file.id, at: file.at }
    : null
}

/** For the router: only a link with one id is one. */
export function takeLiteRoomLink(link: URL): boolean {
  const ids = link.searchParams.getAll('id')
  const [id = ''] = ids
  if (link.host !== 'lite-room' || ids.length !== 1 || !LITE_ROOM_ID.test(id)) return false
  pending = { id, at: Date.now() }
  try {
    writeJsonFile(FILE, pending)
  } catch (error) {
    console.error('[lite room] its link could not be noted:', error)
  }
  tellWindows(liteRoom.onIncoming, pending)
  for (const window of platform().windows.all()) void window.bringForward()
  return true
}

export function pendingLiteRoom(now = Date.now()): LiteRoomPending | null {
  if (pending === undefined) pending = readPending()
  if (pending && now - pending.at > LITE_ROOM_MAX_AGE_MS) clearLiteRoom()
  return pending ?? null
}

export function clearLiteRoom(id?: unknown): true {
  const held = pending === undefined ? readPending() : pending
  if (typeof id === 'string' && held?.id !== id) return true
  pending = null
  rmSync(userDataPath(FILE), { force: true })
  return true
}
