// Signing in by a link from the browser.
import { call, event, type Page } from '../family.ts'

export const auth = {
  getPending: call(null, { channel: 'auth:get-pending' }),
  beginSignIn: call(null, { channel: 'auth:begin-sign-in' }),
  takeNotices: call(null, { channel: 'auth:take-notices' }),
  onNotice: event('auth:notice'),
  onIncomingToken: event('auth:incoming-token'),
}

declare module '../api.ts' {
  interface Api {
    readonly auth: Page<typeof auth>
  }
}
