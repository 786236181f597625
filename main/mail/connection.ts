// The one warm connection to the mail server. It saves a sign-in for each call and closes after a minute without one.
import { ImapFlow } from 'imapflow'
import type { MailConfig } from './account.ts'

const IDLE_MS = 60_000
/** After sleep or a change of network the line is dead and nobody was told: one that was silent that long is asked first. */
const SILENT_MS = 5000
const ANSWER_MS = 4000
const GREETING_MS = 12_000
const SOCKET_MS = 30_000

const isLoopback = (host: string): boolean => /^(localhost|127(\.\d+){3}|::1|\[::1\])$/i.test(host)

export function createClient({ host, port, secure, user, password }: MailConfig): ImapFlow {
  return new ImapFlow({
    host,
    port,
    secure,
    // Otherwise a server that does not offer encryption would be sent the password in clear.
    doSTARTTLS: secure ? undefined : !isLoopback(host),
    auth: { user, pass: password },
    logger: false,
    greetingTimeout: GREETING_MS,
    connectionTimeout: GREETING_MS,
    socketTimeout: SOCKET_MS,
  })
}

interface Warm {
  key: string
  client: ImapFlow
  connected: Promise<void>
  users: number
  usedAt: number
  timer: NodeJS.Timeout | null
}
let warm: Warm | null = null

const keyOf = ({ host, port, secure, user }: MailConfig): string => [host, port, secure ? 's' : 'p', user].join(':')

function drop(connection: Warm): void {
  if (connection.timer) clearTimeout(connection.timer)
  if (warm === connection) warm = null
  connection.client.logout().catch(() => connection.client.close())
}

function open(config: MailConfig): Warm {
  if (warm) drop(warm)
  const client = createClient(config)
  // A changed password would otherwise read "Command failed".
  const connected = client.connect().catch((error: Error) => {
    const reason = explainMailFailure(error)
    // These settings have worked before, so they are not what to check.
    error.message = reason === NOT_FOUND || reason === NOT_REACHED ? NO_ANSWER : reason
    throw error
  })
  const connection: Warm = { key: keyOf(config), client, connected, users: 0, usedAt: Date.now(), timer: null }
  const forget = () => {
    if (warm === connection) warm = null
  }
  client.on('close', forget)
  client.on('error', forget)
  connection.connected.catch(forget)
  warm = connection
  return connection
}

async function stillAnswers({ client, users, usedAt }: Warm): Promise<boolean> {
  if (users || Date.now() - usedAt < SILENT_MS) return true
  let late: NodeJS.Timeout | undefined
  const tooLate = new Promise<false>((done) => {
    late = setTimeout(done, ANSWER_MS, false)
  })
  const answer = client.noop().then(
    () => !client.isClosed,
    () => false,
  )
  return Promise.race([answer, tooLate]).finally(() => clearTimeout(late))
}

async function connectionFor(config: MailConfig): Promise<Warm> {
  const known = warm?.key === keyOf(config) && !warm.client.isClosed ? warm : null
  if (!known) return open(config)
  if (known.timer) clearTimeout(known.timer)
  known.timer = null
  if (await stillAnswers(known)) return known
  known.client.close()
  // Somebody else may have found it dead as well, and opened the next one.
  return warm && warm !== known && warm.key === known.key ? warm : open(config)
}

/** Runs with a signed-in client that others may use at the same time. */
export async function withMailServer<T>(config: MailConfig, run: (client: ImapFlow) => Promise<T>): Promise<T> {
  const connection = await connectionFor(config)
  if (connection.timer) clearTimeout(connection.timer)
  connection.timer = null
  connection.users++
  try {
    await connection.connected
    const answer = await run(connection.client).catch((error) => {
      throw connection.client.isClosed ? new Error(NO_ANSWER, { cause: error }) : error
    })
    // Some commands answer as if there were nothing when the line breaks under them.
    if (connection.client.isClosed) throw new Error(NO_ANSWER)
    return answer
  } finally {
    connection.users--
    connection.usedAt = Date.now()
    if (!connection.users && warm === connection) connection.timer = setTimeout(() => drop(connection), IDLE_MS).unref()
  }
}

/** Another account, or none: the next call signs in anew. */
export function resetConnection(): void {
  if (warm) drop(warm)
}

const NO_ANSWER = 'The mail server does not answer.'
const NOT_FOUND = 'Could not find that mail server. Check the IMAP host.'
const NOT_REACHED = 'Could not reach that mail server. Check the host, the port, and the SSL/TLS setting.'

const said = (value: unknown): string => (typeof value === 'string' ? value : '')

/** A sentence for whoever is setting up an account. Codes are certain; words are read only where there is none. */
export function explainMailFailure(error: unknown): string {
  const { authenticationFailed, code, responseText, serverResponseCode, message } = (error ?? {}) as Record<string, unknown>
  const about = [responseText, serverResponseCode, code, message].map(said).filter(Boolean).join(' ')
  const by = said(code) || about
  const rejected =
    'Login was rejected. Check the username and password. Gmail, iCloud and Fastmail need an app-specific password, not your normal one.'
  if (authenticationFailed) return rejected
  if (/ENOTFOUND|EAI_AGAIN|getaddrinfo/i.test(by)) return NOT_FOUND
  if (/ECONNREFUSED|ETIMEDOUT|ETIMEOUT|timeout|greeting|EHOSTUNREACH|ENETUNREACH|ECONNRESET|WRONG_VERSION_NUMBER/i.test(by))
    return NOT_REACHED
  if (/self.signed|certificate|cert|tls|ssl|UNABLE_TO_VERIFY/i.test(by)) return 'The server’s TLS certificate could not be verified.'
  if (!code && /auth|credential|login|invalid|password/i.test(about)) return rejected
  return about || 'The mail server could not be reached.'
}

/** Signs in and out on a connection of its own. */
export async function testConnection(config: MailConfig): Promise<{ ok: true } | { ok: false; error: string }> {
  const client = createClient(config)
  client.on('error', () => {})
  try {
    await client.connect()
    await client.logout()
    return { ok: true }
  } catch (error) {
    client.close()
    return { ok: false, error: explainMailFailure(error) }
  }
}
