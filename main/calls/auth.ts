import type { auth } from '../../bridge/families/auth.ts'
import { beginSignIn, takePendingSignIn, takeSignInNotices } from '../account/signInLinks.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof auth> = { getPending: takePendingSignIn, beginSignIn, takeNotices: takeSignInNotices }
