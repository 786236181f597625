// Accounts whose calendars are linked. Their tokens leave this file only as the header of a request, and lie sealed on the disk.
import { newId } from '../../shared/newId.ts'
import type { AccountProvider, ExternalAccount, RemoteCalendar } from '../../shared/records/calendar.ts'
import { isObject, type Result } from '../../shared/records/common.ts'
import { sql } from '../db/statements.ts'
import { readJsonFile, writeJsonFile } from '../db/userData.ts'
import { platform } from '../platform/contract.ts'
import { parseObject, reasonOf, request } from './http.ts'
import { isAccountProvider, providers } from './providers.ts'

// ── the user's own access at a provider ──────────────────────────────────────
const CONFIG_FILE = 'calendar-oauth.json'
const SEALED = 'sealed:'

export interface ProviderConfig {
  clientId: string
  clientSecret?: string
}
const NO_SEAL = 'OS-level encryption is unavailable on this machine, so OmbrixDesk will not store a calendar token.'

function readConfigs(): Record<string, unknown> {
  const file = readJsonFile(CONFIG_FILE)
  return isObject(file) ? file : {}
}

/** As it lies on the disk: the secret is sealed, unless an earlier release wrote it. */
function storedConfig(provider: AccountProvider): ProviderConfig | null {
  const entry = readConfigs()[provider]
  if (!isObject(entry) || typeof entry.clientId !== 'string' || !entry.clientId.trim()) return null
  const { clientId, clientSecret } = entry
  return { clientId: clientId.trim(), ...(typeof clientSecret === 'string' && clientSecret && { clientSecret }) }
}

export async function getProviderConfig(provider: AccountProvider): Promise<ProviderConfig | null> {
  const config = storedConfig(provider)
  if (!config?.clientSecret?.startsWith(SEALED)) return config
  const { clientId, clientSecret } = config
  const secret = await unseal(clientSecret.slice(SEALED.length))
  return secret ? { clientId, clientSecret: secret } : { clientId }
}

export function describeProviderConfig(provider: unknown): { configured: boolean; clientId: string; hasSecret: boolean } {
  const config = isAccountProvider(provider) ? storedConfig(provider) : null
  return { configured: config !== null, clientId: config?.clientId ?? '', hasSecret: Boolean(config?.clientSecret) }
}

/** Without a new secret the stored one stays; without a client id nothing does. */
export async function setProviderConfig(provider: AccountProvider, clientId: string, clientSecret?: string): Promise<Result> {
  const { [provider]: _, ...others } = readConfigs()
  const id = clientId.trim()
  let secret = storedConfig(provider)?.clientSecret
  if (clientSecret?.trim()) {
    const sealed = await seal(clientSecret.trim())
    if (!sealed) return { ok: false, error: 'OS-level encryption is unavailable on this machine, so the client secret was not saved.' }
    secret = SEALED + sealed
  }
  writeJsonFile(CONFIG_FILE, id ? { ...others, [provider]: { clientId: id, ...(secret && { clientSecret: secret }) } } : others)
  return { ok: true }
}

async function seal(text: string): Promise<string | null> {
  const { secrets } = platform()
  return (await secrets.available()) ? Buffer.from(await secrets.seal(text)).toString('base64') : null
}
async function unseal(text: string): Promise<string | null> {
  try {
    return await platform().secrets.open(Buffer.from(text, 'base64'))
  } catch {
    return null
  }
}

// ── tokens ───────────────────────────────────────────────────────────────────
export interface Tokens {
  accessToken: string
  refreshToken: string | null
  expiresAt: number
  email?: string
}
interface AccountRow extends ExternalAccount {
  cipher: string
}
const selectAccounts = (rest: string, ...args: string[]) =>
  sql<string[], AccountRow>(
    `SELECT id, provider, email, token_cipher AS cipher FROM external_accounts ${rest} ORDER BY created_at, rowid`,
  ).all(...args)

export const listAccounts = (): ExternalAccount[] => selectAccounts('').map(({ id, provider, email }) => ({ id, provider, email }))

/** Rejects when nothing can be sealed. Who signs in again takes over the account that is known, so that its calendars go on. */
export async function saveTokens(provider: AccountProvider, tokens: Tokens, accountId?: string): Promise<string> {
  const cipher = await seal(JSON.stringify(tokens))
  if (!cipher) throw new Error(NO_SEAL)
  const email = tokens.email ?? null
  const known = accountId ?? (email && selectAccounts('WHERE provider = ? AND email = ?', provider, email)[0]?.id)
  const now = Date.now()
  if (known) {
    sql('UPDATE external_accounts SET token_cipher = ?, email = ?, updated_at = ? WHERE id = ?').run(cipher, email, now, known)
    return known
  }
  const id = newId()
  sql('INSERT INTO external_accounts (id, provider, email, token_cipher, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?)').run(
    ...[id, provider, email, cipher, now, now],
  )
  return id
}

export async function readTokens(accountId: string): Promise<{ provider: AccountProvider; tokens: Tokens } | null> {
  const [account] = selectAccounts('WHERE id = ?', accountId)
  const tokens = account && parseObject((await unseal(account.cipher)) ?? '')
  if (!tokens || typeof tokens.accessToken !== 'string') return null
  return { provider: account.provider, tokens: tokens as unknown as Tokens }
}

export type TokenAnswer = Result<{ token: string }>
const STILL_GOOD_MS = 60_000
const refreshing = new Map<string, Promise<TokenAnswer>>()

export async function accessTokenFor(accountId: string | null): Promise<TokenAnswer> {
  if (!accountId) return { ok: false, error: 'This calendar is not linked to an account.' }
  const running = refreshing.get(accountId)
  if (running) return running
  const stored = await readTokens(accountId)
  if (!stored) return { ok: false, error: 'The saved sign-in could not be read. Reconnect the account.' }
  if (stored.tokens.expiresAt - Date.now() > STILL_GOOD_MS) return { ok: true, token: stored.tokens.accessToken }
  // One at a time: the old refresh token may be worthless after its first use.
  const other = refreshing.get(accountId)
  if (other) return other
  const own = refresh(accountId, stored.provider, stored.tokens).finally(() => refreshing.delete(accountId))
  refreshing.set(accountId, own)
  return own
}

async function refresh(accountId: string, provider: AccountProvider, tokens: Tokens): Promise<TokenAnswer> {
  const { refreshToken } = tokens
  if (!refreshToken) return { ok: false, error: 'The sign-in has expired and no refresh token was given. Reconnect the account.' }
  const config = await getProviderConfig(provider)
  if (!config) return { ok: false, error: 'The client ID for this provider is no longer configured.' }
  const answer = await postForm(providers[provider].token, {
    ...clientOf(config),
    refresh_token: refreshToken,
    grant_type: 'refresh_token',
  })
  if (!answer.ok) return answer
  const fresh = readTokenAnswer(answer.body)
  if (!fresh) return { ok: false, error: 'The refresh returned no access token.' }
  await saveTokens(provider, { ...tokens, ...fresh, refreshToken: fresh.refreshToken ?? refreshToken }, accountId)
  return { ok: true, token: fresh.accessToken }
}

export const clientOf = ({ clientId, clientSecret }: ProviderConfig): Record<string, string> => ({
  client_id: clientId,
  ...(clientSecret && { client_secret: clientSecret }),
})

export function readTokenAnswer(body: Record<string, unknown>): Tokens | null {
  const { access_token: accessToken, refresh_token: refreshToken, expires_in: seconds } = body
  if (typeof accessToken !== 'string' || !accessToken) return null
  const expiresAt = Date.now() + (Number(seconds) || 3600) * 1000
  return { accessToken, refreshToken: typeof refreshToken === 'string' ? refreshToken : null, expiresAt }
}

export async function postForm(url: string, form: Record<string, string>): Promise<Result<{ body: Record<string, unknown> }>> {
  try {
    const { ok, status, text } = await request(url, { method: 'POST', body: new URLSearchParams(form) })
    const body = parseObject(text)
    if (!body) return { ok: false, error: `The provider returned something that was not JSON (${status}).` }
    if (ok) return { ok: true, body }
    const said = [body.error_description, body.error].find((one) => typeof one === 'string' && one)
    return { ok: false, error: said ? String(said) : `The provider refused the request (${status}).` }
  } catch (error) {
    return { ok: false, error: reasonOf(error) }
  }
}

// ── the calendars of an account ──────────────────────────────────────────────
const textOr = (value: unknown, otherwise: string) => (typeof value === 'string' && value ? value : otherwise)

function readRemoteCalendar(provider: AccountProvider, item: unknown): RemoteCalendar | [] {
  if (!isObject(item) || typeof item.id !== 'string') return []
  const { id } = item
  if (provider === 'google') {
    return { id, name: textOr(item.summary, id), color: textOr(item.backgroundColor, '') || null, primary: item.primary === true }
  }
  const colour = textOr(item.hexColor, '')
  return { id, name: textOr(item.name, id), color: colour && colour !== 'auto' ? colour : null, primary: item.isDefaultCalendar === true }
}

export async function listRemoteCalendars(accountId: string): Promise<Result<{ calendars: RemoteCalendar[] }>> {
  const [account] = selectAccounts('WHERE id = ?', accountId)
  if (!account) return { ok: false, error: 'That account is no longer connected.' }
  const access = await accessTokenFor(accountId)
  if (!access.ok) return access
  try {
    const { ok, status, text } = await request(providers[account.provider].calendars, {
      headers: { Authorization: `Bearer ${access.token}` },
    })
    if (!ok) return { ok: false, error: `The provider answered ${status}.` }
    const body = parseObject(text)
    const list = body?.items ?? body?.value
    return { ok: true, calendars: (Array.isArray(list) ? list : []).flatMap((item) => readRemoteCalendar(account.provider, item)) }
  } catch (error) {
    return { ok: false, error: reasonOf(error) }
  }
}
