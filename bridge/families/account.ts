// The signed-in account on this device, online and offline.
import type { AccountState } from '../../shared/records/people.ts'
import { any, boolean, call, object, type Page, string } from '../family.ts'

export interface KeptAccount extends AccountState {
  /** Only test runs may go on without an account unasked. */
  anonymousAllowed: boolean
}
export type ExportSaved = { ok: true; path: string } | { ok: false; canceled: true } | { ok: false; canceled?: false; error: string }

export const account = {
  /** The address that a password was kept for. */
  offlineSignInEmail: call<() => string | null>(null),
  rememberOfflineSignIn: call<(email: string, password: string) => boolean>([string, string]),
  verifyOfflineSignIn: call<(email: string, password: string) => boolean>([string, string]),
  load: call<() => KeptAccount>(null),
  /** Without the system's keyring no session is kept: better known before an account is made. */
  canSaveSession: call<() => boolean>(null),
  saveSession: call<(session: { token: string; email?: string | null }) => void>([object]),
  clearSession: call<() => void>(null),
  setSkipped: call<(skipped: boolean) => void>([boolean]),
  /** Asks where to put a copy of what the service holds. */
  saveExport: call<(bytes: Uint8Array, fileName: string) => ExportSaved>([any, string], { large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly account: Page<typeof account>
  }
}
