import type { account } from '../../bridge/families/account.ts'
import { offlineSignInEmail, rememberOfflineSignIn, verifyOfflineSignIn } from '../account/offlineSignIn.ts'
import { saveExport } from '../account/saveExport.ts'
import { anonymousLaunchAllowed, canSaveSession, clearSession, loadAccountState, saveSession, setSkipped } from '../db/session.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof account> = {
  offlineSignInEmail,
  rememberOfflineSignIn,
  verifyOfflineSignIn,
  load: async () => ({ ...(await loadAccountState()), anonymousAllowed: anonymousLaunchAllowed() }),
  canSaveSession,
  async saveSession({ token, email }) {
    if (typeof token !== 'string' || !token) throw new Error('There is no session to keep.')
    await saveSession(token, typeof email === 'string' ? email : null)
  },
  clearSession,
  setSkipped,
  saveExport: (bytes, fileName) => saveExport(bytes instanceof Uint8Array ? bytes : new Uint8Array(), fileName),
}
