import type { sessions } from '../../bridge/families/sessions.ts'
import { platform } from '../platform/contract.ts'
import { getKeepSignedInState, logConnectedAppSignedOut, setKeepSignedIn } from '../web/sessions/persistence.start.ts'
import { takeSignInAlong } from '../web/sessions/takeAlong.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof sessions> = {
  getKeepSignedIn: getKeepSignedInState,
  setKeepSignedIn,
  forget: (appId) => platform().guests.session(`persist:connectedapp-${appId}`).flush(),
  takeAlong: takeSignInAlong,
  reportSignedOut: logConnectedAppSignedOut,
}
