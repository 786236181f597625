// Letters that wait a little before they go, so that an undo can still hold them back. The window sends them itself when their time
// has come; if it closes before, or the application ends, they go from here. Each is on the disk until it has gone: what an end by force
// or a missing line kept here goes later.
import { rmSync } from 'node:fs'
import { roomOfUid } from '../../shared/meetings/room.ts'
import { isObject } from '../../shared/records/common.ts'
import type { OutgoingMail, SendResult } from '../../shared/records/mail.ts'
import type { BlockMeeting } from '../../shared/records/timeBlock.ts'
import { getActiveOrgId } from '../db/session.ts'
import { sqlValue } from '../db/statements.ts'
import { readJsonFile, userDataPath, writeJsonFile } from '../db/userData.ts'
import { platform } from '../platform/contract.ts'
import { postNotification } from '../workItems/notifications.ts'
import { outcomeOf } from './sendOnce.ts'

/** For the window, which is to be first. */
const GRACE_MS = 5000
const LONGEST_MS = 10 * 60_000

const FILE = 'held-letters.json'

type Letter = OutgoingMail & { id: string }
interface Kept {
  /** Each organisation has a mailbox of its own, and the user may have gone to another one. */
  orgId: string
  letter: Letter
}
/** From the mailbox of that organisation. */
export type SendFrom = (letter: OutgoingMail, orgId: string) => Promise<SendResult>
interface Held {
  timer: NodeJS.Timeout
  kept: readonly Kept[]
  send: SendFrom
}
const held = new Map<string, Held>()
let stopWaitingForQuit: (() => void) | null = null

type OnDisk = Record<string, Kept[]>
const readKept = (): OnDisk => {
  const file = readJsonFile(FILE)
  return isObject(file) ? (file as OnDisk) : {}
}
function keep(id: string, kept: readonly Kept[]): void {
  try {
    const { [id]: before, ...all } = readKept()
    if (kept.length) all[id] = [...kept]
    if (Object.keys(all).length) writeJsonFile(FILE, all)
    else if (before) rmSync(userDataPath(FILE), { force: true })
  } catch (error) {
    console.warn('[mail] held messages are not on the disk:', error)
  }
}

/** Takes the place of what was held under that id. */
export function holdLetters(id: string, ms: number, letters: readonly OutgoingMail[], send: SendFrom): void {
  const orgId = held.get(id)?.kept[0]?.orgId ?? getActiveOrgId()
  releaseLetters(id)
  const kept = letters.map((letter, at) => ({ orgId, letter: { ...letter, id: letter.id ?? `${id} ${at}` } }))
  const timer = setTimeout(() => void sendHeld(id), Math.min(Math.max(ms, 0), LONGEST_MS) + GRACE_MS)
  held.set(id, { timer, kept, send })
  keep(id, kept)
  stopWaitingForQuit ??= platform().life.onQuit(() => Promise.all([...held.keys()].map(sendHeld)))
}

/** False when they have gone, or were never held. `isToSend`: the window sends them now, and each stays on the disk until it has gone. */
export function releaseLetters(id: string, isToSend = false): boolean {
  clearTimeout(held.get(id)?.timer)
  const wasHeld = held.delete(id)
  // Also what waits for a line or a mailbox since its time has come.
  if (!isToSend) keep(id, [])
  if (!held.size) {
    stopWaitingForQuit?.()
    stopWaitingForQuit = null
  }
  return wasHeld
}

/** The organisation from whose mailbox the letter goes; undefined when nobody keeps it. */
export const orgOfKept = (letterId: string | undefined): string | undefined =>
  Object.values(readKept())
    .flat()
    .find(({ letter }) => letter.id === letterId)?.orgId

/** It has gone, or never will. */
export function forgetLetter(letterId: string): void {
  for (const [id, kept] of Object.entries(readKept())) {
    const others = kept.filter(({ letter }) => letter.id !== letterId)
    if (others.length < kept.length) keep(id, others)
  }
}

async function sendHeld(id: string): Promise<void> {
  const letters = held.get(id)
  if (!letters || !releaseLetters(id, true)) return
  await Promise.all(letters.kept.map((one) => sendKept(one, letters.send)))
}

async function sendKept({ letter, orgId }: Kept, send: SendFrom): Promise<void> {
  const answer = await send(letter, orgId).catch((error) => ({ ok: false as const, error: String(error) }))
  if (!answer.ok && 'isUnreached' in answer) return
  forgetLetter(letter.id)
  if (!answer.ok) tell(letter, 'was not sent', answer.error)
}

const isOver = ({ meeting }: OutgoingMail) =>
  meeting !== undefined && !meeting.recurrence && meeting.startMs + meeting.durationMin * 60_000 < Date.now()

/** While the letter waited, the user may have moved the meeting, called it off, ended its series, or taken this guest off. */
function hasChanged({ meeting, to }: OutgoingMail): boolean {
  const roomId = meeting && roomOfUid(meeting.uid)
  if (!roomId) return false
  const find = sqlValue<[string, number, number, string | null], string>(
    `SELECT meeting_json FROM time_blocks WHERE trashed_at IS NULL AND meeting_json ->> '$.roomId' = ? AND start_ms = ? AND duration_min = ?
     AND recurrence IS ?`,
  )
  const found = find.get(roomId, meeting.startMs, meeting.durationMin, meeting.recurrence ?? null)
  if (!found) return true
  const { invitees, location, joinUrl } = JSON.parse(found) as BlockMeeting
  return (location || joinUrl || '') !== (meeting.location ?? '') || !invitees.some((guest) => guest.trim().toLowerCase() === to[0])
}

/** Nobody looks at a window that could say so. */
function tell({ id, to, subject }: Letter, what: string, why: string): void {
  const title = `“${subject}” to ${to.join(', ')} ${what}`
  postNotification({
    queue: 'mail',
    title,
    body: why,
    trigger: 'mail-not-sent',
    layer: 'interruptive',
    critical: true,
    dedupeKey: `mail:${id}`,
  })
}

/** What an end by force or a missing line has left. What cannot go now either waits on. */
export async function sendLeftLetters(send: SendFrom): Promise<void> {
  for (const [id, kept] of Object.entries(readKept())) {
    if (held.has(id)) continue
    for (const one of kept) {
      const { letter } = one
      const outcome = await outcomeOf(letter.id)
      if (outcome === null && !isOver(letter) && !hasChanged(letter)) {
        await sendKept(one, send)
        continue
      }
      forgetLetter(letter.id)
      if (outcome === 'begun')
        tell(letter, 'may not have gone', 'OmbrixDesk ended while it was being sent. Check your sent mail before you send it again.')
    }
  }
}
