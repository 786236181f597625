// A sign-in that was finished in the browser. One that this computer did not begin is never taken without asking.
import type { AuthHandoff } from '../../../bridge/families/auth.ts'
import { fetchMe, type SignInResult } from '../lib/cloud/account.ts'
import { askToConfirm, tell } from '../lib/prompt/prompts.ts'
import { askToVerify } from './verifyStore.ts'

export type LinkVerdict = 'adopted' | 'invalid' | 'unreachable' | 'declined'
type Adopt = (handoff: { sessionToken: string; email: string }) => Promise<SignInResult>

export interface LinkTools {
  getMe: typeof fetchMe
  alert: typeof tell
  confirm: typeof askToConfirm
}
const tools: LinkTools = { getMe: fetchMe, alert: tell, confirm: askToConfirm }

export async function adoptSignInLink(
  { sessionToken, email, startedHere }: AuthHandoff,
  adopt: Adopt,
  { getMe, alert, confirm } = tools,
): Promise<LinkVerdict> {
  if (startedHere) return finish({ sessionToken, email }, adopt, alert)
  const me = await getMe(sessionToken)
  if (me.status === 'unauthenticated') {
    await alert({ title: 'This sign-in link has expired', body: 'Sign in again from Ombrix or the website.' })
    return 'invalid'
  }
  if (me.status === 'unreachable') {
    await alert({ title: 'Could not check this sign-in link', body: 'Check your connection, then open the link again.' })
    return 'unreachable'
  }
  const isOwn = await confirm({
    title: `Sign in to Ombrix as ${me.account.email}?`,
    body: 'A sign-in link opened Ombrix. Only sign in if you just signed in to this account yourself.',
    confirmLabel: 'Sign in',
    cancelIsDefault: true,
  })
  return isOwn ? finish({ sessionToken, email: me.account.email }, adopt, alert) : 'declined'
}

async function finish(handoff: Parameters<Adopt>[0], adopt: Adopt, alert: LinkTools['alert']): Promise<LinkVerdict> {
  const result = await adopt(handoff)
  if (result.ok) {
    // Until then, what others share with this address does not arrive.
    if (result.account.emailVerified === false) askToVerify()
    return 'adopted'
  }
  await alert({ title: 'Sign-in did not finish', body: result.error })
  return 'unreachable'
}
