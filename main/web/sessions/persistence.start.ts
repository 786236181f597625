// Keeps connected applications signed in between launches, and what sites have set safe from a hard stop.
import { setTimeout as wait } from 'node:timers/promises'
import { isObject } from '../../../shared/records/common.ts'
import { getKeepAppsSignedIn, setKeepAppsSignedIn } from '../../db/settings.ts'
import { readJsonFile, userDataPath, writeFileWhole } from '../../db/userData.ts'
import { type Guest, platform, type Session } from '../../platform/contract.ts'
import { onNewGuest } from '../../window/guests.ts'
import { connectedAppIdOf, type Kept, planKeeping, planRelease } from './keeping.ts'

const FILE = 'session-persistence.json'
const EVERY_MS = 60_000
const SETTLE_MS = 1500
const QUIT_MS = 1500
/** A site whose cookies are refused would fill the log. */
const MOST_TOLD = 5
let refused = 0

interface Stored {
  counts: Record<string, { lastCount: number; at: number }>
  kept: Kept
}
function readStored(): Stored {
  const file = readJsonFile(FILE)
  const entries = (name: string) => (isObject(file) && isObject(file[name]) ? Object.entries(file[name]) : [])
  const isCount = (value: unknown) => isObject(value) && typeof value.lastCount === 'number' && typeof value.at === 'number'
  return {
    counts: Object.fromEntries(entries('counts').filter(([, value]) => isCount(value))) as Stored['counts'],
    kept: Object.fromEntries(entries('kept').filter(([, value]) => typeof value === 'number')) as Kept,
  }
}

let stored: Stored | null = null
/** At the end of the previous launch, and when each application was first seen in this one. */
let previous: Stored['counts'] = {}
const first = new Map<string, number>()
const open = new Map<Session, Set<Guest>>()
const saved = new Map<string, string>()
const state = (): Stored => {
  stored ??= readStored()
  return stored
}

function save(): void {
  try {
    writeFileWhole(userDataPath(FILE), JSON.stringify({ v: 1, ...state() }))
  } catch (error) {
    console.error(`[session] could not save ${FILE}:`, error)
  }
}

async function keepSession(session: Session): Promise<void> {
  const { name } = session
  let cookies = await session.cookies()
  if (connectedAppIdOf(name)) {
    if (!first.has(name)) first.set(name, cookies.length)
    if (getKeepAppsSignedIn()) {
      const { extend, kept } = planKeeping(name, cookies, state().kept, Date.now() / 1000)
      state().kept = kept
      // At once, before the site can have changed what was read.
      await Promise.all(
        extend.map((cookie) =>
          session.setCookie(cookie).catch((error: unknown) => {
            if (refused++ < MOST_TOLD) console.warn(`[session] could not keep a session cookie (${cookie.name}):`, error)
          }),
        ),
      )
      if (extend.length) cookies = await session.cookies()
    }
    state().counts[name] = { lastCount: cookies.length, at: Date.now() }
  }
  // Reading is cheap; sealing and writing the same again is not.
  const now = JSON.stringify(cookies)
  if (saved.get(name) === now) return
  await session.flush()
  saved.set(name, now)
  if (connectedAppIdOf(name)) save()
}

let running: Promise<unknown> | null = null
/** Only sessions with an open page: for any other one a page would have to be made, and nothing changes there. */
function keepAll(): Promise<unknown> {
  running ??= Promise.all(
    [...open.keys()].map((session) =>
      keepSession(session).catch((error: unknown) => console.warn(`[session] flush failed for ${session.name}:`, error)),
    ),
  ).finally(() => {
    running = null
  })
  return running
}

let settling: ReturnType<typeof setTimeout> | undefined
function keepSoon(): void {
  clearTimeout(settling)
  settling = setTimeout(() => void keepAll(), SETTLE_MS)
  settling.unref()
}

export function startSessionPersistence(): () => void {
  stored = null
  previous = { ...state().counts }
  const { life } = platform()
  const followed = new Set<Session>()
  const windows = new Set<Guest['window']>()
  const endGuests = onNewGuest((guest) => {
    const { session, window } = guest
    if (!session.kept) return
    const pages = open.get(session) ?? new Set()
    open.set(session, pages.add(guest))
    guest.onGone(() => {
      pages.delete(guest)
      if (!pages.size) open.delete(session)
    })
    if (!followed.has(session)) session.onCookie(keepSoon)
    followed.add(session)
    if (windows.has(window)) return
    windows.add(window)
    window.on('blur', keepSoon)
    window.on('hide', keepSoon)
  })
  const timer = setInterval(() => void keepAll(), EVERY_MS).unref()
  const end = () => {
    clearInterval(timer)
    clearTimeout(settling)
    endGuests()
  }
  life.onQuit(async () => {
    end()
    if (open.size) await Promise.race([keepAll(), wait(QUIT_MS, undefined, { ref: false })])
  })
  return end
}

export const getKeepSignedInState = () => ({ keep: getKeepAppsSignedIn() })

export async function setKeepSignedIn(keep: boolean): Promise<{ keep: boolean }> {
  setKeepAppsSignedIn(keep)
  if (keep) {
    await keepAll()
    return { keep }
  }
  const { kept } = state()
  state().kept = {}
  for (const name of new Set(Object.keys(kept).map((key) => key.split('\t')[0] ?? ''))) {
    const session = platform().guests.session(name)
    const cookies = await session.cookies().catch(() => [])
    for (const cookie of planRelease(name, cookies, kept)) await session.setCookie(cookie).catch(() => {})
  }
  save()
  return { keep }
}

function urlForLog(address: string): string {
  if (!URL.canParse(address)) return '(unparseable url)'
  const { protocol, origin, pathname } = new URL(address)
  if (!/^https?:$/.test(protocol)) return protocol
  return origin + (pathname.length > 80 ? `${pathname.slice(0, 80)}…` : pathname)
}

function cookieDropVerdict(before: number | undefined, now: number | undefined): string {
  if (before === undefined) return 'no count from a previous launch'
  if (now === undefined) return `last launch ended with ${before}, this launch not counted yet`
  return `cookie count ${now < before ? 'DROPPED' : 'did not drop'} since last launch (${before} -> ${now})`
}

/** One line that tells whether cookies were lost; never what they hold. */
export async function logConnectedAppSignedOut(appId: string, address: string, signal: string): Promise<void> {
  const id = appId.replace(/[^\da-z-]/gi, '').slice(0, 64)
  if (!id) return
  const name = `persist:connectedapp-${id}`
  const session = [...open.keys()].find((one) => one.name === name)
  const count = await session?.cookies().then(
    ({ length }) => length,
    () => undefined,
  )
  const why = signal.replace(/[^a-z-]/gi, '').slice(0, 24) || 'unknown'
  const verdict = cookieDropVerdict(previous[name]?.lastCount, first.get(name))
  console.log(
    `[session] connected app ${id} looks signed out at ${urlForLog(address)} (signal: ${why}); keep-signed-in ${getKeepAppsSignedIn() ? 'on' : 'off'}; cookies now ${count ?? 'unknown'}; ${verdict}`,
  )
}
