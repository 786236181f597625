// Which files of a room can come in.
import type { LeftOut } from '../../../bridge/families/liteRoom.ts'
import { counted } from '../../../shared/counted.ts'
import type { LitePage, LiteRoom, LiteTile } from './handoffFile.ts'

export const LITE_ROOM_MAX_FILES = 200
export const LITE_ROOM_MAX_TOTAL_BYTES = 2 ** 30

export type WhyLeftOut = 'in-cloud' | 'folder' | 'count' | 'size' | 'unlisted' | 'gone' | 'not-a-file' | 'outside' | 'denied' | 'unreadable'
export interface Left extends LeftOut {
  why: WhyLeftOut
}
export interface LiteRoomPlan {
  room: LiteRoom
  bring: LiteTile[]
  bytes: number
  pages: LitePage[]
  leftOut: Left[]
}

export function planLiteRoom(
  room: LiteRoom,
  { files = LITE_ROOM_MAX_FILES, bytes: mostBytes = LITE_ROOM_MAX_TOTAL_BYTES } = {},
): LiteRoomPlan {
  const bring: LiteTile[] = []
  const leftOut: Left[] = []
  let bytes = 0
  for (const tile of room.tiles) {
    const why = tile.inCloud ? 'in-cloud' : bring.length >= files ? 'count' : bytes + tile.size > mostBytes ? 'size' : null
    if (why) {
      leftOut.push({ name: tile.name, why })
      continue
    }
    bring.push(tile)
    bytes += tile.size
  }
  for (const name of room.folders) leftOut.push({ name, why: 'folder' })
  if (room.more.files) leftOut.push({ name: counted(room.more.files, 'more file'), why: 'unlisted' })
  if (room.more.folders) leftOut.push({ name: counted(room.more.folders, 'more folder'), why: 'unlisted' })
  return { room, bring, bytes, pages: room.pages, leftOut }
}
