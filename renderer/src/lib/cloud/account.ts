// Everything the window asks the service about accounts. No call fails: each answer is one that a screen can show as it stands.
import { formatLongDay } from '../../../../shared/dates.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { accountErrorSentence } from '../../../../shared/service/accountErrors.ts'
import type { CloseFields, LogInFields, RestoreFields, SignUpFields } from '../../../../shared/service/accounts.ts'
import { dayText } from '../../../../shared/workItems/localTime.ts'
import { api } from '../api/index.ts'
import { accountFetch, type CloudAnswer, cloudRequest, errorTextOf } from './accountService.ts'
import { syncDeviceId } from './scopeKeys.ts'

/** The service's own record, kept whole. */
export interface CloudAccount {
  /**
   * Only `id` and `email` are checked, by `readAccount`. The fields below are typed as the service
   * is expected to send them, so their values reach the caller untested.
   */
  id: string
  email: string
  handle?: string
  firstName?: string | null
  lastName?: string | null
  name?: string
  emailVerified?: boolean
}
/**
 * `EMAIL_EXISTS` and `BAD_INPUT` come from `signUp`; `INVALID_CREDENTIALS`, `TWO_FACTOR` and
 * `ARCHIVED` from `logIn`; `SERVER` and `NETWORK` from both. Callers can branch on the code and
 * show `error` as it is.
 */
export type SignInCode = 'EMAIL_EXISTS' | 'BAD_INPUT' | 'INVALID_CREDENTIALS' | 'TWO_FACTOR' | 'ARCHIVED' | 'SERVER' | 'NETWORK'
/**
 * `archived` is filled only by `logIn`, together with `ARCHIVED`. A time of 0 in it means that the
 * service gave none.
 */
export type SignInResult =
  | { ok: true; sessionToken: string; account: CloudAccount }
  | { ok: false; error: string; code: SignInCode; archived?: { closedAt: number; eraseAt: number } }

const unreachable = (reason: string | undefined) => `Could not reach the server: ${reason ?? 'the connection failed'}.`
const notReached: (answer: CloudAnswer) => SignInResult = ({ reason }) => ({ ok: false, error: unreachable(reason), code: 'NETWORK' })
const number = (value: unknown) => (typeof value === 'number' ? value : 0)
const texts = (value: unknown): string[] => (Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [])

/**
 * Hands back the same object, not a copy, so fields this type does not name stay on it.
 */
export function readAccount(value: unknown): CloudAccount | null {
  return isObject(value) && typeof value.id === 'string' && typeof value.email === 'string' ? (value as unknown as CloudAccount) : null
}

/**
 * A sign-in needs a token and a readable account together. With a missing or empty token, or an
 * account without `id` or `email`, an answer of status 200 still ends as `SERVER`.
 */
function readSignedIn({ json }: CloudAnswer): SignInResult {
  const account = readAccount(json?.account)
  if (typeof json?.sessionToken === 'string' && json.sessionToken && account) return { ok: true, sessionToken: json.sessionToken, account }
  return { ok: false, error: 'Server returned an unexpected response.', code: 'SERVER' }
}

// ── signing up, in and out ───────────────────────────────────────────────────
export async function signUp(fields: SignUpFields): Promise<SignInResult> {
  // `deviceId` stands after the spread, so it wins over one that `fields` might carry.
  const answer = await cloudRequest('POST', '/accounts/signup', null, { ...fields, deviceId: syncDeviceId() })
  const { ok, status, json } = answer
  // Status 0 has to be sorted out first: further down it would count as `SERVER` and read "Signup
  // failed (0)."
  if (!status) return notReached(answer)
  // A successful status whose body is no JSON object has `json` null and falls through to the
  // `SERVER` refusal.
  if (ok && json) return readSignedIn(answer)
  const code = status === 409 ? 'EMAIL_EXISTS' : status === 400 ? 'BAD_INPUT' : 'SERVER'
  return { ok: false, error: errorTextOf(json) ?? `Signup failed (${status}).`, code }
}

export async function logIn(fields: LogInFields): Promise<SignInResult> {
  const answer = await cloudRequest('POST', '/accounts/login', null, { ...fields, deviceId: syncDeviceId() })
  const { ok, status, json } = answer
  if (!status) return notReached(answer)
  // Comes before the general refusals, because a plain 403 would end as `SERVER` and lose the
  // times that a restore screen needs.
  if (status === 403 && json?.code === 'account_archived') {
    const times = isObject(json.archived) ? json.archived : {}
    const archived = { closedAt: number(times.closedAt), eraseAt: number(times.eraseAt) }
    // Without a usable `eraseAt` the time is 0 and the sentence leaves the day out, rather than
    // naming one in 1970.
    const until = archived.eraseAt > 0 ? ` until ${formatLongDay(archived.eraseAt)}` : ''
    return { ok: false, error: `This account is closed. You can restore it${until}, with its data.`, code: 'ARCHIVED', archived }
  }
  if (ok && json) return readSignedIn(answer)
  // Successful answers with a body have returned above, so this sees refusals. It stands before
  // the 401 test: a 401 that asks for the second factor must not be reported as a wrong password.
  if (json?.twoFactorRequired) {
    const said = typeof json.error === 'string' && json.error ? json.error : 'Enter your authentication code.'
    return { ok: false, error: said, code: 'TWO_FACTOR' }
  }
  const wrong = status === 401
  const otherwise = wrong
    ? 'Invalid email or password.'
    : `The server could not sign you in (error ${status}). Please try again in a moment.`
  // The service's sentence is preferred for the text, but the code depends on the status alone:
  // 401 is `INVALID_CREDENTIALS`, 500 is `SERVER`, whatever the body says.
  return { ok: false, error: errorTextOf(json) ?? otherwise, code: wrong ? 'INVALID_CREDENTIALS' : 'SERVER' }
}

export async function logOut(token: string): Promise<void> {
  // The answer is dropped, and `cloudRequest` never rejects, so this resolves even when the
  // service was not reached.
  await cloudRequest('POST', '/accounts/logout', token, {})
}

export type CurrentAccount = { status: 'ok'; account: CloudAccount } | { status: 'unauthenticated' } | { status: 'unreachable' }
/**
 * Keeps a session that the service rejects apart from a service that gives no usable answer. 401,
 * 403 or a body with `ok: false` mean `unauthenticated`; status 0, a 500 or a malformed account
 * mean `unreachable`, which says nothing about the session.
 */
export async function fetchMe(token: string): Promise<CurrentAccount> {
  const { ok, status, json } = await cloudRequest('GET', '/accounts/me', token)
  if (status === 401 || status === 403) return { status: 'unauthenticated' }
  if (!ok) return { status: 'unreachable' }
  const account = json?.ok === true ? readAccount(json.account) : null
  if (account) return { status: 'ok', account }
  return { status: json?.ok === false ? 'unauthenticated' : 'unreachable' }
}

/**
 * Null and absent differ: null is sent as a value, while a field that is absent or undefined does
 * not appear in the JSON at all.
 */
export type ProfileFields = Partial<Record<'firstName' | 'lastName', string | null>>
/**
 * Null covers every failure alike: no connection, a refusal, or an answer without a readable
 * account.
 */
export async function updateProfile(token: string, fields: ProfileFields): Promise<CloudAccount | null> {
  const { json } = await cloudRequest('POST', '/accounts/profile', token, fields)
  return json?.ok === true ? readAccount(json.account) : null
}

/** Best effort: it blocks no sign-in. */
export function rememberOfflineCheck(email: string, password: string): void {
  api.account.rememberOfflineSignIn(email, password).catch(() => {})
}

// ── the second factor ────────────────────────────────────────────────────────
type Refusal = { ok: false; error: string }
/**
 * With status 0 there is no body to quote, so the reason of the failed connection is used.
 * Otherwise the service's sentence comes first and `otherwise` fills in.
 */
const refused = ({ status, json, reason }: CloudAnswer, otherwise: string): Refusal => ({
  ok: false,
  error: status ? (errorTextOf(json) ?? otherwise) : unreachable(reason),
})

/**
 * Both flags are false when the request fails, so false also covers "not known".
 */
export async function twoFactorStatus(token: string): Promise<{ enabled: boolean; pending: boolean }> {
  const { ok, json } = await cloudRequest('GET', '/account/2fa', token)
  const known = ok && json?.ok === true
  return { enabled: known && json.enabled === true, pending: known && json.pending === true }
}

export async function startTwoFactorSetup(token: string): Promise<{ ok: true; secret: string; otpauthUrl: string } | Refusal> {
  const answer = await cloudRequest('POST', '/account/2fa/setup', token, {})
  // `json` is null when nothing readable came back; the empty object lets both names be undefined
  // instead of throwing.
  const { secret, otpauthUrl } = answer.json ?? {}
  if (answer.ok && typeof secret === 'string' && typeof otpauthUrl === 'string') return { ok: true, secret, otpauthUrl }
  return refused(answer, 'Could not start setup.')
}

export async function enableTwoFactor(token: string, code: string): Promise<{ ok: true; recoveryCodes: string[] } | Refusal> {
  const answer = await cloudRequest('POST', '/account/2fa/enable', token, { code })
  // Entries that are not strings are dropped, but the list itself must be there: an empty list
  // still counts as switched on, a missing one as a refusal.
  if (answer.ok && Array.isArray(answer.json?.recoveryCodes)) return { ok: true, recoveryCodes: texts(answer.json.recoveryCodes) }
  return refused(answer, 'That code is not valid.')
}

export async function disableTwoFactor(token: string, code: string): Promise<{ ok: true } | Refusal> {
  const answer = await cloudRequest('POST', '/account/2fa/disable', token, { code })
  return answer.ok && answer.json?.ok === true ? { ok: true } : refused(answer, 'That code is not valid.')
}

// ── the address ──────────────────────────────────────────────────────────────
export type CodeResult = { ok: true } | (Refusal & { network?: true })
/**
 * More lenient than the calls above: a successful status counts unless the body says `ok: false`,
 * so an empty body is a success. `network` is set only for status 0. A 500 without a message and
 * the failure "That code did not work" gives "That code did not work (500)."
 */
function readCodeResult({ ok, status, json, reason }: CloudAnswer, failure: string): CodeResult {
  if (!status) return { ok: false, error: unreachable(reason), network: true }
  if (ok && json?.ok !== false) return { ok: true }
  const said = typeof json?.message === 'string' && json.message ? json.message : null
  return { ok: false, error: said ?? (status === 429 ? 'Too many attempts. Wait a minute and try again.' : `${failure} (${status}).`) }
}

export async function verifyEmail(token: string, code: string): Promise<CodeResult> {
  return readCodeResult(await cloudRequest('POST', '/auth/verify-email', token, { code }), 'That code did not work')
}

export async function resendVerificationCode(token: string): Promise<CodeResult> {
  const answer = await cloudRequest('POST', '/auth/resend-verification', token, {})
  // Only a 404 leads to the second path. Other answers, a lost connection included, are final, so
  // no second code is requested after a success or a 429.
  if (answer.status !== 404) return readCodeResult(answer, 'Could not send a new code')
  return readCodeResult(await cloudRequest('POST', '/auth/verify-email/resend', token, {}), 'Could not send a new code')
}

// ── what waits for the account ───────────────────────────────────────────────
const MOST_PROMPT_LENGTH = 500
export async function pendingBuildPrompt(token: string): Promise<string | null> {
  const { status, json } = await cloudRequest('GET', '/account/pending-build', token)
  // Trimmed before it is cut, so leading blanks do not use up the 500 characters. A prompt of
  // blanks alone becomes empty and is returned as null.
  const prompt = status === 200 && typeof json?.prompt === 'string' ? json.prompt.trim().slice(0, MOST_PROMPT_LENGTH) : ''
  return prompt || null
}

// ── closing, exporting, restoring ────────────────────────────────────────────
export const supportAddress: string | undefined = import.meta.env.VITE_SUPPORT_EMAIL || undefined

/**
 * The code is tried first, since it is more exact than the status. Only when it has no sentence of
 * its own do 429 and 404 get theirs, and the rest the general one.
 */
export function accountErrorMessage(code: unknown, status: number): string {
  const known = typeof code === 'string' ? accountErrorSentence(code, supportAddress) : null
  if (known) return known
  if (status === 429) return 'Too many attempts. Wait 15 minutes, then try again.'
  const ask = `Try again, or ${supportAddress ? `email ${supportAddress}` : 'ask the people who run your account service'}.`
  if (status === 404) return `This is not available on OmbrixDesk's server yet. Nothing was changed. ${ask}`
  return `Something went wrong. Nothing was changed. ${ask}`
}

/**
 * `error` is the code for branching, `message` the sentence for the screen.
 */
interface AccountRefusal {
  ok: false
  error: string
  message: string
}
/**
 * Makes a code for every failure: the service's own, or `http_503` for a 503 without one, or
 * `network` for status 0. Unlike `refused`, it does not show the text of the answer but looks up a
 * sentence for the code.
 */
function refusedAccount({ status, json }: CloudAnswer): AccountRefusal {
  const error = status ? (typeof json?.error === 'string' ? json.error : `http_${status}`) : 'network'
  return { ok: false, error, message: accountErrorMessage(error, status) }
}

export async function requestCloseCode(token: string): Promise<{ ok: true } | AccountRefusal> {
  const answer = await cloudRequest('POST', '/accounts/me/close/email-code', token, {})
  return answer.ok && answer.json?.ok === true ? { ok: true } : refusedAccount(answer)
}

export interface ClosedAccount {
  ok: true
  closedAt: number
  eraseAt: number
  notRestorable: string[]
  held: string[]
}
/**
 * The type keeps `confirm` out of `proof`, because this function supplies the word itself. A
 * caller has to get the person's consent before calling.
 */
export async function closeAccount(token: string, proof: Omit<CloseFields, 'confirm'>): Promise<ClosedAccount | AccountRefusal> {
  const answer = await cloudRequest('POST', '/accounts/me/close', token, { confirm: 'CLOSE', ...proof })
  const { ok, json } = answer
  // The body must confirm the closing and name the day of erasure. `eraseAt` has no substitute
  // here, while a missing `closedAt` is replaced by this computer's clock.
  if (!ok || json?.ok !== true || json.closed !== true || typeof json.eraseAt !== 'number') return refusedAccount(answer)
  const closedAt = typeof json.closedAt === 'number' ? json.closedAt : Date.now()
  return { ok: true, closedAt, eraseAt: json.eraseAt, notRestorable: texts(json.notRestorable), held: texts(json.held) }
}

/**
 * Ten minutes, in place of the 30 seconds that `accountFetch` allows by default. The signal covers
 * reading the body too, so a download that is still running then ends in the `catch`.
 */
const EXPORT_WAIT_MS = 10 * 60_000
export async function exportAccountData(
  token: string,
): Promise<{ ok: true; bytes: Uint8Array; fileName: string } | { ok: false; message: string }> {
  // `accountFetch` is used directly because the answer is bytes, which `cloudRequest` would try to
  // read as JSON. It can reject, so the `try` keeps this function from failing.
  try {
    const headers = { authorization: `Bearer ${token}` }
    const response = await accountFetch('/accounts/me/export', { headers, signal: AbortSignal.timeout(EXPORT_WAIT_MS) })
    // Status alone is not enough: a successful answer of another type would otherwise be saved as
    // an archive.
    if (response.ok && response.headers.get('content-type')?.includes('application/zip')) {
      const given = /filename="([^"]*)"/.exec(response.headers.get('content-disposition') ?? '')?.[1] ?? ''
      // Only letters, digits, dots, underscores and hyphens stay, so no path separator gets into
      // the name: `my data/1.zip` becomes `mydata1.zip`. If the header has no quoted name, or
      // nothing of it is left, the name is made from today's date.
      const fileName = given.replace(/[^A-Za-z0-9._-]/g, '') || `ombrixdesk-data-${dayText(new Date())}.zip`
      return { ok: true, bytes: new Uint8Array(await response.arrayBuffer()), fileName }
    }
    const json: unknown = await response.json().catch(() => null)
    return { ok: false, message: accountErrorMessage(isObject(json) ? json.error : null, response.status) }
  } catch {
    return { ok: false, message: accountErrorMessage('network', 0) }
  }
}

/**
 * `message` is meant for the screen in both cases. The sentence for success stays conditional, so
 * it does not tell whether the address has a closed account.
 */
export async function requestRestoreCode(email: string): Promise<{ ok: boolean; message: string }> {
  const answer = await cloudRequest('POST', '/accounts/restore/email-code', null, { email })
  if (!answer.ok || answer.json?.ok === false) return { ok: false, message: refusedAccount(answer).message }
  return { ok: true, message: 'If this address has a closed account, we have emailed it a code. It works for 15 minutes.' }
}

export type RestoreResult =
  { ok: true; sessionToken: string; account: CloudAccount; notRestored: string[] } | (AccountRefusal & { twoFactorRequired: boolean })
export async function restoreAccount(fields: RestoreFields): Promise<RestoreResult> {
  const answer = await cloudRequest('POST', '/accounts/restore', null, { ...fields, deviceId: syncDeviceId() })
  const { ok, json } = answer
  // A restore also signs in, so it has to pass `readSignedIn` as well. If the token or the account
  // is missing, `signedIn.ok` is false and the result is a refusal.
  const signedIn = ok && json?.ok === true && json.restored === true ? readSignedIn(answer) : null
  if (signedIn?.ok) return { ...signedIn, notRestored: texts(json?.notRestored) }
  // The flag is set on every refusal, so a screen can ask for the second factor without knowing
  // the error codes.
  return { ...refusedAccount(answer), twoFactorRequired: json?.twoFactorRequired === true }
}
