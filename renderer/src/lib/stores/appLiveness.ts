// What the sidebar knows of each connected application: unread items, whether it is watched, and whether the user was signed out.
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../api/index.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../storeKit/stored.ts'

export type UnreadUnit = 'messages' | 'conversations' | 'unknown'
export interface AppUnreadCount {
  count: number
  at: number
  unit: UnreadUnit
}
export interface AppSignInState {
  everSignedIn: boolean
  signedOut: boolean
  since?: number
}
export type AppLiveness = 'live' | 'signed-out' | 'asleep'
export interface AppPage {
  url: string
  title: string
  hasPasswordField: boolean
}

interface Liveness {
  counts: Record<string, AppUnreadCount>
  status: Record<string, { liveness: AppLiveness }>
  signIn: Record<string, AppSignInState>
  /** A page title of the application, such as "(3) Inbox". */
  report(appId: string, pageTitle: string): void
  /** A count read from the page itself. It holds over what titles say, until it is released. */
  reportCount(appId: string, count: number, unit: UnreadUnit): void
  releaseMessageClaim(appId: string): void
  setLiveness(appId: string, liveness: AppLiveness, url?: string): void
  observeSignIn(appId: string, page: AppPage): void
  clear(appId: string): void
}

const most = 9999
const countsKey = 'zv.connectedApps.counts'
const signInKey = 'zv.connectedApps.signIn'

const signInTitle = /^(sign|log)[ -]?(in|on)\b|\b(sign|log) ?in (to|with|[-–—|·])|[-–—|·] ?(sign|log)[ -]?in$/i
const signInHost = /^(accounts?|login|signin|auth|sso|id|idp|identity)\.|\.(okta|auth0|onelogin)\.com$/i
const signInPath = /(^|\/)(log-?in|sign-?in|signon|sso|auth\/(login|signin)|session\/new|servicelogin)(\/|$)/i

const httpAddress = (text: string) => {
  const url = URL.canParse(text) ? new URL(text) : null
  return url && /^https?:$/.test(url.protocol) ? url : null
}

export function isSignInPage({ url, title, hasPasswordField }: AppPage): boolean {
  if (hasPasswordField || signInTitle.test(title.trim())) return true
  const address = httpAddress(url)
  if (!address) return false
  const route = address.hash.startsWith('#/') ? (address.hash.slice(1).split('?')[0] ?? '') : ''
  return signInHost.test(address.hostname) || signInPath.test(address.pathname) || signInPath.test(route)
}

export function nextSignInState(known: AppSignInState | undefined, page: AppPage, now: number) {
  const state: AppSignInState = known ?? { everSignedIn: false, signedOut: false }
  const same = { state, transition: null }
  if (!httpAddress(page.url)) return same
  const signedIn = state.everSignedIn && !state.signedOut
  if (isSignInPage(page)) {
    return signedIn ? { state: { everSignedIn: true, signedOut: true, since: now }, transition: 'signed-out' as const } : same
  }
  if (signedIn) return same
  return { state: { everSignedIn: true, signedOut: false }, transition: state.signedOut ? ('signed-in' as const) : null }
}

function readEntries<T>(key: string, read: (entry: Record<string, unknown>) => T | null): Record<string, T> {
  const stored = readStored(key)
  const entries = Object.entries(isObject(stored) ? stored : {}).flatMap(([id, entry]): [string, T][] => {
    const known = isObject(entry) ? read(entry) : null
    return known ? [[id, known]] : []
  })
  return Object.fromEntries(entries)
}

export const loadStoredAppCounts = () =>
  readEntries<AppUnreadCount>(countsKey, ({ count, at, unit }) => {
    if (typeof count !== 'number' || !(count > 0) || typeof at !== 'number') return null
    return { count: Math.min(most, count), at, unit: unit === 'messages' || unit === 'conversations' ? unit : 'unknown' }
  })

export const loadStoredSignInStates = () =>
  readEntries<AppSignInState>(signInKey, ({ everSignedIn, signedOut, since }) => {
    if (typeof everSignedIn !== 'boolean' || typeof signedOut !== 'boolean') return null
    return { everSignedIn, signedOut: everSignedIn && signedOut, ...(typeof since === 'number' && { since }) }
  })

/** "(12) Inbox", "Inbox (12)" or "12 unread": the number, 0 where the title has none. */
export function countInTitle(title: string): number {
  const found = /[([](\d{1,3}(?:,\d{3})+|\d+)\+?[)\]]/.exec(title) ?? /\b(\d+) (?:new|unread)\b/i.exec(title)
  return Number(found?.[1]?.replaceAll(',', '') ?? 0)
}

export const useAppLivenessStore = createWindowStore<Liveness>((set, get) => {
  const claimed = new Set<string>()
  const setCount = (appId: string, count: number, unit: UnreadUnit) => {
    const { [appId]: old, ...others } = get().counts
    const whole = Math.min(most, Math.trunc(count))
    if (!(whole > 0) && !old) return
    if (old && old.count === whole && old.unit === unit) return
    const counts = whole > 0 ? { ...others, [appId]: { count: whole, at: Date.now(), unit } } : others
    set({ counts })
    writeStored(countsKey, counts)
  }
  return {
    counts: loadStoredAppCounts(),
    status: {},
    signIn: loadStoredSignInStates(),
    report(appId, pageTitle) {
      if (!claimed.has(appId)) setCount(appId, countInTitle(pageTitle), 'unknown')
    },
    reportCount(appId, count, unit) {
      claimed.add(appId)
      setCount(appId, count, unit)
    },
    releaseMessageClaim: (appId) => void claimed.delete(appId),
    setLiveness(appId, liveness) {
      if (get().status[appId]?.liveness !== liveness) set({ status: { ...get().status, [appId]: { liveness } } })
    },
    observeSignIn(appId, page) {
      const known = get().signIn[appId]
      const { state, transition } = nextSignInState(known, page, Date.now())
      const signal = page.hasPasswordField ? 'password-field' : 'sign-in-page'
      if (transition === 'signed-out') api.sessions.reportSignedOut(appId, page.url, signal).catch(() => {})
      if (state === known || (!known && !state.everSignedIn)) return
      const signIn = { ...get().signIn, [appId]: state }
      set({ signIn })
      writeStored(signInKey, signIn)
    },
    clear: (appId) => setCount(appId, 0, 'unknown'),
  }
})
