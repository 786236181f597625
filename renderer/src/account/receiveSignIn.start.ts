import type { AuthHandoff, AuthNotice } from '../../../bridge/families/auth.ts'
import { api } from '../lib/api/index.ts'
import { tell } from '../lib/prompt/prompts.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { adoptSignInLink } from './signInLink.ts'

/** First the subscription, then the call for what waited, so that nothing falls between. */
export async function receiveSignIn(): Promise<void> {
  const take = (handoff: AuthHandoff) => void adoptSignInLink(handoff, useAccountStore.getState().adoptHandoff)
  const say = ({ title, body }: AuthNotice) => void tell({ title, body })
  api.auth.onIncomingToken(take)
  api.auth.onNotice(say)
  const pending = await api.auth.getPending()
  if (pending) take(pending)
  for (const notice of await api.auth.takeNotices()) say(notice)
}
