// Signing in with a browser: the application opens the page, and gets a code back that only it can use.
import { escapeHtml } from '../../shared/printing/escapeHtml.ts'
import { accountsOf } from '../accounts/accounts.ts'
import type { Service } from '../context.ts'
import type { Asked } from '../http.ts'
import { email } from '../input.ts'
import type { Reply } from '../reply.ts'
import { Refusal } from '../rights.ts'
import { hashToken, newToken } from '../secrets.ts'
import { messageReply, pageReply } from './frame.ts'
import { MARK } from './style.ts'

const LASTS = 5 * 60_000
const MOST = 10_000
const STATE = /^[\w-]{16,128}$/

interface Shown {
  state: string
  challenge: string
  address?: string
  wrong?: string
  needsCode?: boolean
}
function formReply(status: number, { state, challenge, address = '', wrong, needsCode }: Shown): Reply {
  const hidden = Object.entries({ state, challenge }).map(
    ([name, value]) => `<input type="hidden" name="${name}" value="${escapeHtml(value)}">`,
  )
  const code = needsCode
    ? '<label>Code from your authenticator, or a recovery code<input name="totp" inputmode="numeric" autocomplete="one-time-code" autofocus></label>'
    : ''
  const form = `<form method="post" action="/sign-in">${hidden.join('')}${wrong ? `<p class="wrong" role="alert">${escapeHtml(wrong)}</p>` : ''}
<label>Email<input type="email" name="email" autocomplete="username" required value="${escapeHtml(address)}"></label>
<label>Password<input type="password" name="password" autocomplete="current-password" required></label>${code}
<button class="button main">Sign in</button></form>`
  return pageReply(
    status,
    'Sign in to OmbrixDesk',
    `<div class="message">${MARK}<h1>Sign in to OmbrixDesk</h1><p>You go back to the application afterwards.</p>${form}</div>`,
  )
}
const notStarted = () =>
  messageReply(400, 'Start from OmbrixDesk', 'This page signs in the application that opened it. Choose “Sign in with the browser” there.')

export function showSignIn({ search }: Asked): Reply {
  const [state, challenge] = [search.get('state') ?? '', search.get('challenge') ?? '']
  return STATE.test(state) && STATE.test(challenge) ? formReply(200, { state, challenge }) : notStarted()
}

export async function takeSignIn(service: Service, { request, address }: Asked): Promise<Reply> {
  let text = ''
  for await (const part of request.iterator({ destroyOnReturn: false })) {
    text += part
    if (text.length > MOST) throw new Refusal(413, 'This is too large.')
  }
  const given = new URLSearchParams(text)
  const [state, challenge, typed] = ['state', 'challenge', 'email'].map((name) => given.get(name) ?? '') as [string, string, string]
  if (!STATE.test(state) || !STATE.test(challenge)) return notStarted()
  try {
    const totp = given.get('totp')?.trim()
    const { account } = await accountsOf(service).check(
      { email: email.read(typed, 'Email'), password: given.get('password') ?? '', ...(totp ? { totp } : {}) },
      address,
    )
    const code = newToken()
    await service.query('insert into sign_in_codes values ($1, $2, $3, $4)', [hashToken(code), account, challenge, Date.now() + LASTS])
    const back = `ombrix://auth?code=${code}&state=${encodeURIComponent(state)}`
    return pageReply(
      200,
      'You are signed in',
      `<div class="message">${MARK}<h1>You are signed in</h1><p>Go back to OmbrixDesk to go on. You can close this page then.</p><a class="button main" href="${escapeHtml(back)}">Open OmbrixDesk</a></div>`,
    )
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return formReply(error.status, { state, challenge, address: typed, wrong: error.message, needsCode: 'twoFactorRequired' in error.more })
  }
}
