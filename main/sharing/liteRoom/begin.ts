// Reads a room that was sent, asks the user, and brings it in. Each room is asked about once in a run of the application.
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import type { LiteRoomResult } from '../../../bridge/families/liteRoom.ts'
import { userDataDir } from '../../db/userData.ts'
import { type AppWindow, platform } from '../../platform/contract.ts'
import { LITE_ROOM_ID, readLiteRoomHandoff } from './handoffFile.ts'
import { importLiteRoom } from './importRoom.ts'
import { clearLiteRoom } from './pending.ts'
import { planLiteRoom } from './plan.ts'
import { LITE_ROOM_REFUSED, liteRoomNothing, liteRoomQuestion, type Question } from './words.ts'

const beingAsked = new Set<string>()
const asked = new Set<string>()

function liteDataDir(): string {
  const { ZV_TEST_LITE_DATA, ZV_TEST_USER_DATA } = process.env
  if (!platform().host.packaged && ZV_TEST_USER_DATA && ZV_TEST_LITE_DATA) return ZV_TEST_LITE_DATA
  return join(dirname(userDataDir()), 'OmbrixLite')
}

export type Ask = (question: Question) => Promise<boolean>
export const askWithDialog =
  (window: AppWindow | null): Ask =>
  async ({ message, detail, buttons }) =>
    (await platform().dialogs.ask({
      title: 'Ombrix',
      text: message,
      detail,
      buttons,
      normal: 0,
      cancel: 1,
      over: window?.gone ? null : window,
    })) === 0

const stop = (why: string, message: string): LiteRoomResult => ({ ok: false, stop: why, message })

export interface BeginOptions {
  liteData?: string
  now?: number
  home?: string
  maxBytes?: number
  ombrixFileMaxBytes?: number
}
export async function beginLiteRoom(id: string, ask: Ask, options: BeginOptions = {}): Promise<LiteRoomResult> {
  const { liteData = liteDataDir(), now = Date.now(), home = homedir(), ...limits } = options
  if (!LITE_ROOM_ID.test(id)) return stop('missing', LITE_ROOM_REFUSED.missing)
  if (beingAsked.has(id)) return stop('busy', '')
  if (asked.has(id)) {
    clearLiteRoom(id)
    return stop('done', 'That room from OmbrixLite has already been brought in.')
  }
  beingAsked.add(id)
  try {
    const read = await readLiteRoomHandoff(liteData, id, now)
    if (!read.ok) {
      clearLiteRoom(id)
      return stop(read.refusal, LITE_ROOM_REFUSED[read.refusal])
    }
    const plan = planLiteRoom(read.room)
    if (!plan.bring.length && !plan.pages.length) {
      clearLiteRoom(id)
      return stop('empty', liteRoomNothing(plan))
    }
    const isWanted = await ask(liteRoomQuestion(plan, home))
    clearLiteRoom(id)
    asked.add(id)
    return isWanted ? await importLiteRoom(plan, { home, ...limits }) : stop('declined', `Nothing was brought in from “${plan.room.name}”.`)
  } finally {
    beingAsked.delete(id)
  }
}
