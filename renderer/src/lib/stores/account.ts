// Who is signed in. The session's token stands here and in the core's sealed file, and nowhere else.
import type { LogInFields, RestoreFields, SignUpFields } from '../../../../shared/service/accounts.ts'
import { api } from '../api/index.ts'
import {
  type CloudAccount,
  fetchMe,
  logIn,
  logOut,
  type ProfileFields,
  type RestoreResult,
  rememberOfflineCheck,
  restoreAccount,
  type SignInResult,
  signUp,
  updateProfile,
} from '../cloud/account.ts'
import { cloudEndpoints, loadServiceAddress } from '../cloud/endpoints.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export type { CloudAccount } from '../cloud/account.ts'

interface AccountState {
  bootStatus: 'idle' | 'loading' | 'ready'
  sessionToken: string | null
  account: CloudAccount | null
  skippedAt: number | null
  anonymousAllowed: boolean
  cachedEmail: string | null
  /** This run was opened by the password that the computer remembers. */
  offlineSession: boolean
  /** The session ended while somebody works here. They go on; nothing may take the keys they are pressing. */
  ended: 'by the service' | 'with the account' | null
  init(): Promise<void>
  signup(fields: SignUpFields): Promise<SignInResult>
  login(fields: LogInFields): Promise<SignInResult>
  restore(fields: RestoreFields): Promise<RestoreResult>
  updateName(fields: ProfileFields): Promise<boolean>
  signOut(): Promise<void>
  setSkipped(skipped: boolean): Promise<void>
  signInOffline(email: string, password: string): Promise<'ok' | 'wrong' | 'none'>
  adoptHandoff(handoff: { sessionToken: string; email: string }): Promise<SignInResult>
  /** The service said that this session is over, or may have: asks it once more. */
  recheck(): Promise<void>
}

/** The sign-in page stands before the work. Without a service there is nothing to sign in to, and nobody is asked. */
export const isSignInAsked = (state: AccountState): boolean =>
  state.bootStatus === 'ready' &&
  !state.sessionToken &&
  !state.offlineSession &&
  state.skippedAt === null &&
  !state.anonymousAllowed &&
  state.ended === null &&
  cloudEndpoints.httpUrl !== ''

const FIRST_WAIT_MS = 3000
const LONGEST_WAIT_MS = 30_000
const MOST_RECHECKS = 11

const NO_KEYRING =
  'OS secure storage is unavailable, so the session cannot be saved securely on this device. Nothing was sent. Unlock or install the system keyring and try again.'

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

export const useAccountStore = createWindowStore<AccountState>((set, get) => {
  const take = (sessionToken: string, account: CloudAccount) =>
    set({ sessionToken, account, skippedAt: null, cachedEmail: account.email, offlineSession: false, ended: null })

  async function forgetSession(token: string, ended: AccountState['ended'] = 'by the service') {
    if (get().sessionToken !== token) return
    // Whoever is closing the account knows why.
    set({ sessionToken: null, account: null, ended: get().ended ?? ended })
    await api.account.clearSession()
  }

  /** While the service cannot be reached the session stays; only its own "no" ends it. */
  async function recheckLater(token: string) {
    for (let round = 0; round < MOST_RECHECKS; round++) {
      await new Promise((done) => setTimeout(done, Math.min(LONGEST_WAIT_MS, FIRST_WAIT_MS * 2 ** round)))
      if (get().sessionToken !== token) return
      const me = await fetchMe(token)
      if (get().sessionToken !== token) return
      if (me.status === 'ok') return set({ account: me.account })
      if (me.status === 'unauthenticated') return forgetSession(token)
    }
  }

  /** Kept by the core first: what it refuses is no sign-in. */
  async function keep<Result extends { ok: boolean }>(result: Result, email: string, password: string | undefined) {
    if (!result.ok || !('sessionToken' in result)) return null
    const { sessionToken, account } = result as unknown as { sessionToken: string; account: CloudAccount }
    if (password) rememberOfflineCheck(account.email || email, password)
    try {
      await api.account.saveSession({ token: sessionToken, email: account.email })
    } catch (error) {
      void logOut(sessionToken)
      return messageOf(error)
    }
    take(sessionToken, account)
    return null
  }

  /** Asked before the service: it would make an account, or a session, that nobody can use here. */
  async function whyNotKept(): Promise<string | null> {
    const isPossible = await api.account.canSaveSession().catch(() => true)
    return isPossible === false ? NO_KEYRING : null
  }

  return {
    bootStatus: 'idle',
    sessionToken: null,
    account: null,
    skippedAt: null,
    anonymousAllowed: false,
    cachedEmail: null,
    offlineSession: false,
    ended: null,
    async init() {
      if (get().bootStatus !== 'idle') return
      set({ bootStatus: 'loading' })
      try {
        const [kept] = await Promise.all([api.account.load(), loadServiceAddress()])
        const { skippedAt, anonymousAllowed, cachedEmail, sessionToken: token } = kept
        set({ skippedAt, anonymousAllowed: anonymousAllowed === true, cachedEmail })
        if (token) {
          // The window opens meanwhile: its desks need no service.
          set({ sessionToken: token, bootStatus: 'ready' })
          const me = await fetchMe(token)
          if (me.status === 'unauthenticated') await forgetSession(token, null)
          else if (me.status === 'unreachable') void recheckLater(token)
          else if (me.status === 'ok' && get().sessionToken === token) set({ account: me.account })
        }
      } catch (error) {
        console.error('[accountStore.init] failed:', error)
      }
      set({ bootStatus: 'ready' })
    },
    async signup(fields) {
      const obstacle = await whyNotKept()
      if (obstacle) return { ok: false, error: obstacle, code: 'SERVER' }
      const result = await signUp(fields)
      const error = await keep(result, fields.email, fields.password)
      return error ? { ok: false, error, code: 'SERVER' } : result
    },
    async login(fields) {
      const obstacle = await whyNotKept()
      if (obstacle) return { ok: false, error: obstacle, code: 'SERVER' }
      const result = await logIn(fields)
      const error = await keep(result, fields.email, fields.password)
      return error ? { ok: false, error, code: 'SERVER' } : result
    },
    async restore(fields) {
      const obstacle = await whyNotKept()
      if (obstacle) return { ok: false, error: obstacle, message: obstacle, twoFactorRequired: false }
      const result = await restoreAccount(fields)
      const error = await keep(result, fields.email, fields.password)
      return error ? { ok: false, error, message: error, twoFactorRequired: false } : result
    },
    async updateName(fields) {
      const { sessionToken } = get()
      const account = sessionToken ? await updateProfile(sessionToken, fields) : null
      if (account && get().sessionToken === sessionToken) set({ account })
      return account !== null
    },
    async signOut() {
      const { sessionToken } = get()
      if (sessionToken) void logOut(sessionToken)
      await api.account.clearSession()
      set({ sessionToken: null, account: null, offlineSession: false, ended: null })
    },
    async setSkipped(skipped) {
      await api.account.setSkipped(skipped)
      set({ skippedAt: skipped ? Date.now() : null })
    },
    async signInOffline(email, password) {
      const known = await api.account.offlineSignInEmail().catch(() => null)
      if (!known || known !== email.trim().toLowerCase()) return 'none'
      if (!(await api.account.verifyOfflineSignIn(email, password).catch(() => false))) return 'wrong'
      set({ offlineSession: true, cachedEmail: email.trim() })
      return 'ok'
    },
    async adoptHandoff({ sessionToken, email }) {
      const me = await fetchMe(sessionToken)
      if (me.status !== 'ok') {
        const error =
          me.status === 'unreachable'
            ? 'Could not reach the server to finish signing in. Check your connection and try again.'
            : 'Sign-in link expired. Sign in again from the website.'
        return { ok: false, error, code: 'INVALID_CREDENTIALS' }
      }
      const { account } = me
      if (email && email.toLowerCase() !== account.email.toLowerCase()) console.warn('[accountStore.adoptHandoff] email hint mismatch')
      await api.account.saveSession({ token: sessionToken, email: account.email }).catch((error) => {
        console.warn('[accountStore.adoptHandoff] session not persisted (no secure storage):', messageOf(error))
      })
      take(sessionToken, account)
      return { ok: true, sessionToken, account }
    },
    async recheck() {
      const { sessionToken: token } = get()
      if (!token) return
      const me = await fetchMe(token)
      if (me.status === 'unauthenticated') await forgetSession(token)
      if (me.status === 'ok' && get().sessionToken === token) set({ account: me.account })
    },
  }
})
