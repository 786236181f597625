import type { sessions } from '../../bridge/families/sessions.ts'
import { getKeepSignedInState, logConnectedAppSignedOut, setKeepSignedIn } from '../web/sessions/persistence.start.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof sessions> = {
  getKeepSignedIn: getKeepSignedInState,
  setKeepSignedIn,
  reportSignedOut: logConnectedAppSignedOut,
}
