// A desk that somebody chose in a browser to take along: the link is kept until a signed-in window fetches the desk.
import { rmSync } from 'node:fs'
import { type DeskHandoffPending, deskHandoff } from '../../bridge/families/deskHandoff.ts'
import { isObject } from '../../shared/records/common.ts'
import { tellWindows } from '../calls/events.ts'
import { readJsonFile, userDataPath, writeJsonFile } from '../db/userData.ts'
import { platform } from '../platform/contract.ts'

const FILE = 'desk-handoff.json'
const DESK_HANDOFF_ID = /^[\w-]{16,128}$/
export const PENDING_HANDOFF_MAX_AGE_MS = 30 * 24 * 60 * 60_000

/** Undefined until the file was read. */
let pending: DeskHandoffPending | null | undefined

function readPending(): DeskHandoffPending | null {
  try {
    const file = readJsonFile(FILE)
    if (!isObject(file) || typeof file.id !== 'string' || !DESK_HANDOFF_ID.test(file.id) || typeof file.at !== 'number') return null
    return { id: file.id, at: file.at }
  } catch {
    return null
  }
}

export function parseDeskHandoffLink(link: URL): string | null {
  const id = link.searchParams.get('handoff')
  return link.host === 'desk' && id !== null && DESK_HANDOFF_ID.test(id) ? id : null
}

export function receiveDeskHandoff(id: string): void {
  pending = { id, at: Date.now() }
  try {
    writeJsonFile(FILE, pending)
  } catch (error) {
    console.error('[sharing] the desk to fetch could not be noted:', error)
  }
  tellWindows(deskHandoff.onIncoming, pending)
  for (const window of platform().windows.all()) void window.bringForward()
}

export function takeDeskHandoffLink(link: URL): boolean {
  const id = parseDeskHandoffLink(link)
  if (id) receiveDeskHandoff(id)
  return id !== null
}

export function pendingDeskHandoff(): DeskHandoffPending | null {
  if (pending === undefined) pending = readPending()
  if (pending && Date.now() - pending.at > PENDING_HANDOFF_MAX_AGE_MS) clearDeskHandoff()
  return pending ?? null
}

/** With an id: only when it is that one. */
export function clearDeskHandoff(id?: unknown): true {
  const held = pending === undefined ? readPending() : pending
  if (typeof id === 'string' && held?.id !== id) return true
  pending = null
  rmSync(userDataPath(FILE), { force: true })
  return true
}
