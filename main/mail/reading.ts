// Fetches whole messages and has them taken apart in a process of their own: a long newsletter would hold up the core.
import { asMailLine } from '../../shared/mail/headers.ts'
import type { MailAttachment, MailMessage, ParsedMail } from '../../shared/records/mail.ts'
import { readerProcess } from '../readerProcess.ts'

const PARSE_MS = 20_000
const ask = readerProcess('mail', 'Mail reader', PARSE_MS)

export const NO_SENDER = 'Unknown sender'
export const NO_SUBJECT = '(no subject)'

const DAY_MS = 86_400_000

/** When it was written. A letter without a date, or with one that lies ahead, counts from its arrival: it would stand above or below all others for good. */
export function timeOf(written: Date | number | string | undefined, arrived: Date | string | undefined): number {
  const own = written ? new Date(written).getTime() || 0 : 0
  const arrival = arrived ? new Date(arrived).getTime() || 0 : 0
  return arrival && (own <= 0 || own > arrival + DAY_MS) ? arrival : own
}

const isCalendar = (contentType: string) => /^(?:text\/calendar|application\/ics)\b/i.test(contentType)
/** A letter that was forwarded or came back as a whole. */
export const isLetter = ({ filename, contentType }: Pick<MailAttachment, 'filename' | 'contentType'>): boolean =>
  /^message\/rfc822\b/i.test(contentType) || /\.eml$/i.test(filename)
function nameOf({ filename, contentType }: ParsedMail['attachments'][number]): string {
  const name = asMailLine(filename)
  if (name) return name
  if (isCalendar(contentType)) return 'invite.ics'
  return isLetter({ filename, contentType }) ? 'message.eml' : 'attachment'
}

export async function parseMail(source: Uint8Array, withContent = false): Promise<ParsedMail> {
  const { mail, error } = await ask({ source, withContent })
  if (!mail) throw new Error(`This message could not be read: ${String(error)}.`)
  const parsed = mail as ParsedMail
  return {
    ...parsed,
    fromName: asMailLine(parsed.fromName) || parsed.fromAddress || NO_SENDER,
    subject: asMailLine(parsed.subject) || NO_SUBJECT,
    to: asMailLine(parsed.to).replace(/"([^"<>]*)" </g, '$1 <'),
    attachments: parsed.attachments.map((one) => ({ ...one, filename: nameOf(one) })),
  }
}

export function toMessage(uid: number, { inReplyTo: _, attachments, ...mail }: ParsedMail): MailMessage {
  return { uid, ...mail, attachments: attachments.map(({ filename, size, contentType }) => ({ filename, size, contentType })) }
}
