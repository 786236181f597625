// Letters that wait a little before they go, so that an undo can still hold them back. The window sends them itself when their time
// has come; if it closes before, or the application ends, they go from here. After an end by force they go at the next start.
import { rmSync } from 'node:fs'
import { isObject } from '../../shared/records/common.ts'
import type { OutgoingMail } from '../../shared/records/mail.ts'
import { readJsonFile, userDataPath, writeJsonFile } from '../db/userData.ts'
import { platform } from '../platform/contract.ts'
import { getAccountKey } from './account.ts'

/** For the window, which is to be first. */
const GRACE_MS = 5000
const LONGEST_MS = 10 * 60_000

const FILE = 'held-letters.json'

interface Kept {
  account: string | null
  letter: OutgoingMail
}
interface Held {
  timer: NodeJS.Timeout
  send(): Promise<unknown>
}
const held = new Map<string, Held>()
let stopWaitingForQuit: (() => void) | null = null

type OnDisk = Record<string, Kept[]>
const readKept = (): OnDisk => {
  const file = readJsonFile(FILE)
  return isObject(file) ? (file as OnDisk) : {}
}
function keep(id: string, kept: Kept[]): void {
  try {
    const { [id]: before, ...all } = readKept()
    if (kept.length) all[id] = kept
    if (Object.keys(all).length) writeJsonFile(FILE, all)
    else if (before) rmSync(userDataPath(FILE), { force: true })
  } catch (error) {
    console.warn('[mail] held messages are not on the disk:', error)
  }
}

/** Takes the place of what was held under that id. */
export function holdLetters(id: string, ms: number, letters: readonly OutgoingMail[], send: () => Promise<unknown>): void {
  releaseLetters(id)
  const timer = setTimeout(() => void sendHeld(id), Math.min(Math.max(ms, 0), LONGEST_MS) + GRACE_MS)
  held.set(id, { timer, send })
  const account = getAccountKey()
  keep(
    id,
    letters.map((letter) => ({ account, letter })),
  )
  stopWaitingForQuit ??= platform().life.onQuit(() => Promise.all([...held.keys()].map(sendHeld)))
}

/** False when they have gone, or were never held. */
export function releaseLetters(id: string): boolean {
  clearTimeout(held.get(id)?.timer)
  const wasHeld = held.delete(id)
  if (wasHeld) keep(id, [])
  if (!held.size) {
    stopWaitingForQuit?.()
    stopWaitingForQuit = null
  }
  return wasHeld
}

async function sendHeld(id: string): Promise<void> {
  const letters = held.get(id)
  if (!letters || !releaseLetters(id)) return
  await letters.send().catch((error) => console.error('[mail] a held message could not be sent:', error))
}

const isOver = ({ meeting }: OutgoingMail) =>
  meeting !== undefined && !meeting.recurrence && meeting.startMs + meeting.durationMin * 60_000 < Date.now()

/** Those of a start that was ended by force. What cannot go now waits for the next one. */
export async function sendLeftLetters(send: (letter: OutgoingMail) => Promise<boolean>): Promise<void> {
  const account = getAccountKey()
  for (const [id, kept] of Object.entries(readKept())) {
    if (held.has(id)) continue
    const waiting: Kept[] = []
    for (const one of kept) if (one.account !== account || !(isOver(one.letter) || (await send(one.letter)))) waiting.push(one)
    keep(id, waiting)
  }
}
