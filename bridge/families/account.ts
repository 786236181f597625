// The signed-in account on this device, online and offline.
import { any, boolean, call, object, type Page, string } from '../family.ts'

export const account = {
  offlineSignInEmail: call(null),
  rememberOfflineSignIn: call([string, string]),
  verifyOfflineSignIn: call([string, string]),
  load: call(null),
  saveSession: call([object]),
  clearSession: call(null),
  setSkipped: call([boolean]),
  saveExport: call([any, string], { large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly account: Page<typeof account>
  }
}
