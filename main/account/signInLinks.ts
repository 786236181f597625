// Signing in on the website: the browser opens its page, and a link with a token or a code comes back. Neither is ever logged.
import { createHash, randomBytes, randomUUID } from 'node:crypto'
import { type AuthHandoff, type AuthNotice, auth } from '../../bridge/families/auth.ts'
import { tellWindows } from '../calls/events.ts'
import { platform } from '../platform/contract.ts'
import { addressOnService } from './serviceAddress.ts'
import { askServiceJson } from './serviceRequests.ts'

const SIGN_IN_HOLDS_MS = 10 * 60_000

interface Begun {
  state: string
  verifier: string
  at: number
}
let begun: Begun | null = null
/** A state serves once. */
function takeBegun(state: string | null): Begun | null {
  if (!begun || Date.now() - begun.at > SIGN_IN_HOLDS_MS || begun.state !== state) return null
  const taken = begun
  begun = null
  return taken
}

export async function beginSignIn(): Promise<{ ok: true } | { ok: false; error: string }> {
  const page = addressOnService('/sign-in')
  if (!page) return { ok: false, error: 'No account service is set. Put its address into Settings › Account.' }
  const [state, verifier] = [randomBytes(16).toString('base64url'), randomBytes(64).toString('base64url')]
  page.searchParams.set('state', state)
  page.searchParams.set('challenge', createHash('sha256').update(verifier).digest('base64url'))
  begun = { state, verifier, at: Date.now() }
  const opened = await platform().system.openAddress(page.href)
  return opened.ok ? { ok: true } : { ok: false, error: `The browser could not be opened. ${opened.error}` }
}

// ── what waits until a page asks ─────────────────────────────────────────────
let isHeard = false
let pending: AuthHandoff | null = null
let notices: AuthNotice[] = []

export function takePendingSignIn(): AuthHandoff | null {
  const taken = pending
  pending = null
  isHeard = true
  return taken
}
export function takeSignInNotices(): AuthNotice[] {
  return notices.splice(0)
}

async function bringWindowsForward(): Promise<boolean> {
  const windows = platform().windows.all()
  for (const window of windows) await window.bringForward()
  return isHeard && windows.length > 0
}

async function deliver(handoff: AuthHandoff): Promise<void> {
  if (await bringWindowsForward()) tellWindows(auth.onIncomingToken, handoff)
  else pending = handoff
}
async function giveNotice(title: string, body: string): Promise<void> {
  const notice = { id: randomUUID(), title, body }
  if (await bringWindowsForward()) tellWindows(auth.onNotice, notice)
  else notices.push(notice)
}

// ── links ────────────────────────────────────────────────────────────────────
/** True when the link was one of a sign-in. */
export function takeSignInLink(link: URL): boolean {
  if (link.host !== 'auth') return false
  const { searchParams: values } = link
  const [token, code, state] = [values.get('token'), values.get('code'), values.get('state')]
  if (token) {
    const [email, handle] = [values.get('email') ?? '', values.get('handle') ?? '']
    const startedHere = takeBegun(state) !== null
    void deliver({ sessionToken: token, email, handle, origin: 'open-url', startedHere })
    return true
  }
  if (!code || !state) return false
  void redeem(code, state)
  return true
}

async function redeem(code: string, state: string): Promise<void> {
  const own = takeBegun(state)
  if (!own) {
    const body = 'It was not started from this computer, or it is older than 10 minutes. Sign in again.'
    return giveNotice('This sign-in link was not opened', body)
  }
  const { ok, json } = await askServiceJson('POST', '/auth/desktop', { code, codeVerifier: own.verifier })
  const token = json?.sessionToken
  if (!ok || typeof token !== 'string') return giveNotice('Sign-in did not finish', 'Check your connection, then sign in again.')
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  await deliver({ sessionToken: token, email: text(json?.email), handle: text(json?.handle), origin: 'open-url', startedHere: true })
}

/** For tests. */
export function forgetSignIns(): void {
  begun = null
  pending = null
  notices = []
  isHeard = false
}
