// Links an account: the provider's page opens in the user's browser, and its answer comes back to a door on this computer that
// is open only for that.
import { createHash, randomBytes } from 'node:crypto'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { AccountProvider } from '../../shared/records/calendar.ts'
import type { Result } from '../../shared/records/common.ts'
import { platform } from '../platform/contract.ts'
import { clientOf, getProviderConfig, postForm, readTokenAnswer, saveTokens } from './accounts.ts'
import { parseObject, reasonOf, request } from './http.ts'
import { isAccountProvider, providers } from './providers.ts'

const WAIT_MS = 300_000
const CLOSE_MS = 500

const pageOf = (connected: boolean) => `<!doctype html><html lang="en"><meta charset="utf-8"><title>OmbrixDesk</title>
<style>body{display:grid;place-content:center;min-height:90vh;margin:0;font:16px/1.5 system-ui,sans-serif;text-align:center;color-scheme:light dark}</style>
<h1>${connected ? 'Calendar connected' : 'Connection cancelled'}</h1><p>You can close this tab and go back to OmbrixDesk.</p></html>`

function listen(): Promise<Server> {
  return new Promise((ready, fail) => {
    const server = createServer()
    server.on('error', fail).listen(0, '127.0.0.1', () => ready(server))
  })
}

/** What the provider's redirect carries. Everything else that knocks, such as the browser asking for an icon, is sent away. */
function waitForRedirect(server: Server, state: string, ms: number): Promise<Result<{ code: string }>> {
  return new Promise((done) => {
    const late = setTimeout(() => {
      server.close()
      server.closeAllConnections()
      done({ ok: false, error: 'Sign-in timed out after five minutes.' })
    }, ms)
    server.on('request', (asked, answer) => {
      const query = new URLSearchParams(asked.url?.split('?')[1])
      const [code, error] = [query.get('code'), query.get('error')]
      if (!code && !error) {
        answer.writeHead(404).end()
        return
      }
      const connected = !error && code !== null && query.get('state') === state
      answer.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', Connection: 'close' }).end(pageOf(connected))
      clearTimeout(late)
      setTimeout(() => {
        server.close()
        server.closeAllConnections()
      }, CLOSE_MS).unref()
      if (connected) done({ ok: true, code })
      else done({ ok: false, error: error ? `The provider returned: ${error}` : 'No authorisation code came back.' })
    })
  })
}

async function fetchEmail(provider: AccountProvider, token: string): Promise<string | undefined> {
  try {
    const { text } = await request(providers[provider].whoami, { headers: { Authorization: `Bearer ${token}` } })
    const body = parseObject(text)
    const found = [body?.email, body?.mail, body?.userPrincipalName].find((one) => typeof one === 'string' && one)
    return found ? String(found) : undefined
  } catch {
    // Nobody needs to know whose it is to read a calendar.
    return undefined
  }
}

export async function connectCalendarAccount(
  provider: AccountProvider,
  wait = WAIT_MS,
): Promise<Result<{ accountId: string; email: string | null }>> {
  if (!isAccountProvider(provider)) return { ok: false, error: 'That provider is not known.' }
  const { name, authorise, token, scopes, extra } = providers[provider]
  const config = await getProviderConfig(provider)
  if (!config) return { ok: false, error: `No ${name} client ID is configured yet.` }
  const verifier = randomBytes(64).toString('base64url')
  const state = randomBytes(16).toString('base64url')
  try {
    const server = await listen()
    const redirect = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    const query = new URLSearchParams({
      client_id: config.clientId,
      redirect_uri: redirect,
      response_type: 'code',
      scope: scopes.join(' '),
      code_challenge: createHash('sha256').update(verifier).digest('base64url'),
      code_challenge_method: 'S256',
      state,
      ...extra,
    })
    const arrival = waitForRedirect(server, state, wait)
    const opened = await platform().system.openAddress(`${authorise}?${query}`)
    if (!opened.ok) {
      server.close()
      return opened
    }
    const redirected = await arrival
    if (!redirected.ok) return redirected
    const form = { code: redirected.code, code_verifier: verifier, grant_type: 'authorization_code', redirect_uri: redirect }
    const answer = await postForm(token, { ...clientOf(config), ...form })
    if (!answer.ok) return answer
    const tokens = readTokenAnswer(answer.body)
    if (!tokens) return { ok: false, error: 'No access token came back.' }
    const email = await fetchEmail(provider, tokens.accessToken)
    return { ok: true, accountId: await saveTokens(provider, { ...tokens, ...(email && { email }) }), email: email ?? null }
  } catch (error) {
    return { ok: false, error: reasonOf(error) || 'Could not open a local port for the sign-in redirect.' }
  }
}
