// Signing in by a link from the browser.
import { call, event, type Page } from '../family.ts'

export interface AuthHandoff {
  sessionToken: string
  email: string
  handle: string
  origin: 'open-url' | 'second-instance'
  /** This installation began the sign-in: nobody need be asked. */
  startedHere: boolean
}
export interface AuthNotice {
  id: string
  title: string
  body: string
}

export const auth = {
  getPending: call<() => AuthHandoff | null>(null, { channel: 'auth:get-pending' }),
  beginSignIn: call<() => { ok: true } | { ok: false; error: string }>(null, { channel: 'auth:begin-sign-in' }),
  takeNotices: call<() => AuthNotice[]>(null, { channel: 'auth:take-notices' }),
  onNotice: event<[notice: AuthNotice]>('auth:notice'),
  onIncomingToken: event<[handoff: AuthHandoff]>('auth:incoming-token'),
}

declare module '../api.ts' {
  interface Api {
    readonly auth: Page<typeof auth>
  }
}
