// Sends mail from the connected account. Where to is derived from the address that it is read at.
import { Readable } from 'node:stream'
import { createTransport } from 'nodemailer'
import type { OutgoingMail, SendResult } from '../../shared/records/mail.ts'
import { buildMeetingIcs } from '../calendar/invite.ts'
import type { MailConfig } from './account.ts'
import { fileSentCopy } from './sentCopies.ts'

type SMTPEnvelope = { from: string | false; to: string[] }

export interface SmtpEndpoint {
  host: string
  port: number
  /** Encrypted from the first byte; otherwise the upgrade is required. `unknown`: the port doesn't tell. */
  secure: boolean | 'unknown'
}

const under = (...domains: string[]) => new RegExp(`(^|\\.)(${domains.join('|').replaceAll('.', '\\.')})$`)
const PROVIDERS: readonly [host: RegExp, endpoint: SmtpEndpoint][] = [
  [under('gmail.com', 'googlemail.com'), { host: 'smtp.gmail.com', port: 465, secure: true }],
  [under('mail.me.com', 'me.com', 'icloud.com'), { host: 'smtp.mail.me.com', port: 587, secure: false }],
  [/(office365|outlook|hotmail|live)\.com$/, { host: 'smtp.office365.com', port: 587, secure: false }],
  [under('fastmail.com'), { host: 'smtp.fastmail.com', port: 465, secure: true }],
  [under('yahoo.com'), { host: 'smtp.mail.yahoo.com', port: 465, secure: true }],
]

/** The port on which the connection is encrypted from its first byte. */
const ENCRYPTED_PORT = 465
/** These are encrypted by an upgrade. */
const UPGRADED_PORTS = [25, 587]

export function deriveSmtp({
  host,
  sendingHost,
  sendingPort,
}: Pick<MailConfig, 'host'> & Partial<Pick<MailConfig, 'sendingHost' | 'sendingPort'>>): SmtpEndpoint {
  const { ZV_TEST_SMTP: given, ZV_TEST_USER_DATA: underTest } = process.env
  if (given && underTest) {
    const { hostname, port } = new URL(`smtp://${given}`)
    return { host: hostname, port: Number(port), secure: true }
  }
  if (sendingHost) {
    const port = sendingPort || ENCRYPTED_PORT
    return { host: sendingHost, port, secure: port === ENCRYPTED_PORT || (UPGRADED_PORTS.includes(port) ? false : 'unknown') }
  }
  const name = host.trim().toLowerCase()
  const known = PROVIDERS.find(([pattern]) => pattern.test(name))?.[1]
  return known ?? { host: /^imap(pro)?[.-]/.test(name) ? name.replace('imap', 'smtp') : `smtp.${name}`, port: 465, secure: true }
}

/** Shows the text as it was typed. */
export function textToHtml(text: string): string {
  const escaped = text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
  return `<div style="white-space:pre-wrap;font-family:sans-serif;font-size:14px">${escaped.replace(/\r?\n/g, '<br>')}</div>`
}

/** "Ann Lee <ann@example.org>" as the address alone. */
const addressOf = (recipient: string): string => /<([^<>]+)>\s*$/.exec(recipient)?.[1]?.trim() ?? recipient

/** The finished message with its envelope. */
async function compose({ email, user, name }: MailConfig, mail: OutgoingMail): Promise<{ envelope: SMTPEnvelope; raw: Buffer }> {
  const { to, cc, bcc, subject, text, inReplyTo, references, meeting } = mail
  const sender = email.trim() || user
  const calendarFile = meeting && buildMeetingIcs({ ...meeting, organizer: sender, guests: to.map(addressOf) }, Date.now())
  // The words are the user's: none of them may name a file or an address to be read.
  const composer = createTransport({
    streamTransport: true,
    buffer: true,
    newline: 'windows',
    disableFileAccess: true,
    disableUrlAccess: true,
  })
  const { envelope, message } = await composer.sendMail({
    from: name ? { name, address: sender } : sender,
    to,
    ...(cc.length && { cc }),
    ...(bcc.length && { bcc }),
    subject,
    text,
    html: textToHtml(text),
    ...(inReplyTo && { inReplyTo }),
    ...(references?.length && { references }),
    ...(calendarFile && { icalEvent: { method: meeting.cancelled ? 'CANCEL' : 'REQUEST', filename: 'invite.ics', content: calendarFile } }),
  })
  return { envelope, raw: message as Buffer }
}

/** A server that greets in plain words is encrypted by an upgrade. Some hang up on whoever speaks before they have greeted. */
const greetsPlainly = (error: unknown) =>
  /wrong version number|packet length too long|before secure TLS connection|ECONNRESET/i.test(String(error))

/** Not the server's own "no", nor a certificate or port that is wrong the next time too. */
function isBrokenLine(error: unknown): boolean {
  const { code, originalCode, responseCode } = (error ?? {}) as { code?: string; originalCode?: string; responseCode?: number }
  return (
    !responseCode &&
    !/CERT|SIGNATURE|SSL|TLS/.test(originalCode ?? '') &&
    ['ESOCKET', 'ECONNECTION', 'ETIMEDOUT', 'ECONNRESET', 'EDNS'].includes(code ?? '')
  )
}

type Message = Awaited<ReturnType<typeof compose>>

async function deliver({ user, password }: MailConfig, message: Message, endpoint: SmtpEndpoint, secure: boolean): Promise<string[]> {
  const transport = createTransport({
    ...{ host: endpoint.host, port: endpoint.port, secure },
    requireTLS: !secure,
    auth: { user, pass: password },
    connectionTimeout: 15_000,
    greetingTimeout: 12_000,
    socketTimeout: 30_000,
  })
  let isHandedOver = false
  // Read once the server has taken the sign-in.
  async function* words() {
    isHandedOver = true
    yield message.raw
  }
  try {
    const info = await transport.sendMail({ envelope: message.envelope, raw: Readable.from(words()) })
    return (info.rejected ?? []).map(String)
  } catch (error) {
    if (!isHandedOver && isBrokenLine(error)) Object.assign(error as object, { isUnreached: true })
    throw error
  } finally {
    transport.close()
  }
}

/** Answers the recipients that the server refused while it took the message. */
export async function sendMail(config: MailConfig, mail: OutgoingMail, endpoint = deriveSmtp(config)): Promise<{ rejected: string[] }> {
  const message = await compose(config, mail)
  const rejected = await deliver(config, message, endpoint, endpoint.secure !== false).catch((error: unknown) => {
    if (endpoint.secure !== 'unknown' || !greetsPlainly(error)) throw error
    return deliver(config, message, endpoint, false)
  })
  // These put what was sent into the folder themselves.
  if (!/(gmail|googlemail|office365|outlook|hotmail|live)\.com$/i.test(config.host.trim())) {
    await fileSentCopy(config, message.raw).catch((error) => console.error('[mail] the sent message has no copy:', error))
  }
  return { rejected }
}

export function explainSendError(error: unknown): string {
  const { code, responseCode, message } = (error ?? {}) as { code?: string; responseCode?: number; message?: string }
  const about = `${code ?? ''} ${message ?? ''}`
  if (code === 'EAUTH' || responseCode === 535 || /auth|credential|password|535/i.test(about))
    return 'The mail server rejected the login when sending. Gmail, iCloud and Fastmail need an app-specific password, not your normal one.'
  if (code === 'EENVELOPE' || /no recipients|envelope/i.test(about))
    return 'The server rejected the recipients. Check the To, Cc and Bcc addresses.'
  if (/ECONNECTION|ETIMEDOUT|ECONNREFUSED|timeout|ESOCKET| EDNS|EDNS|ENOTFOUND/i.test(about))
    return 'Could not reach the sending server. Check your connection and try again.'
  return message || 'Sending failed.'
}

/** No server has heard of the message yet. Any later failure may have come after it was taken. */
const isUnreached = (error: unknown) => (error as { isUnreached?: true } | null)?.isUnreached === true

export async function send(config: MailConfig, mail: OutgoingMail): Promise<SendResult> {
  if (!mail.to.length) return { ok: false, error: 'Add at least one recipient.' }
  try {
    const { rejected } = await sendMail(config, mail)
    return { ok: true, ...(rejected.length && { rejected }) }
  } catch (error) {
    console.warn(`[mail] sending failed: ${error instanceof Error ? error.message : error}`)
    return { ok: false, error: explainSendError(error), ...(isUnreached(error) && { isUnreached: true }) }
  }
}
