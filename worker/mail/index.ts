// Takes raw messages apart for the core, one after another. They come from strangers: one that takes too long is ended with
// this process.
import { type AddressObject, type ParsedMail as SimpleMail, simpleParser } from 'mailparser'
import { decodeText } from '../../shared/decodeText.ts'
import { repairLine } from '../../shared/mail/headers.ts'
import type { MailRequest, ParsedMail } from '../../shared/records/mail.ts'
import { plainText } from './plainText.ts'

const IDLE_MS = 60_000

const listOf = (value: AddressObject | AddressObject[] | undefined): AddressObject[] =>
  Array.isArray(value) ? value : value ? [value] : []
const addressesOf = (value: AddressObject | AddressObject[] | undefined): string[] => [
  ...new Set(listOf(value).flatMap((list) => list.value.flatMap(({ address }) => (address ? [address.toLowerCase()] : [])))),
]
/** Everything above the first empty line. */
function headersOf(source: Uint8Array): string {
  const bytes = Buffer.from(source.buffer, source.byteOffset, source.byteLength)
  const ends = ['\r\n\r\n', '\n\n'].map((gap) => bytes.indexOf(gap)).filter((at) => at >= 0)
  return decodeText(bytes.subarray(0, Math.min(...ends, bytes.length)))
}
// Text is made from the HTML here, cut to a length that ends; the parser's own way has no such limit.
const HOW = { skipTextToHtml: true, skipHtmlToText: true }
/** Some programs write bare bytes and don't say in which encoding. What is no UTF-8 comes from an older one. */
async function read(source: Uint8Array): Promise<SimpleMail> {
  const mail = await simpleParser(Buffer.from(source), HOW)
  const isGarbled = (words: string | false | undefined) => typeof words === 'string' && words.includes('\ufffd')
  if (!isGarbled(mail.text) && !isGarbled(mail.html)) return mail
  const older = await simpleParser(Buffer.from(source), { ...HOW, defaultTextCharset: 'windows-1252' })
  return { ...mail, text: isGarbled(mail.text) ? older.text : mail.text, html: isGarbled(mail.html) ? older.html : mail.html }
}

async function parse({ source, withContent }: MailRequest): Promise<ParsedMail> {
  const mail = await read(source)
  const [sender] = mail.from?.value ?? []
  const headers = headersOf(source)
  const html = typeof mail.html === 'string' && mail.html ? mail.html : null
  return {
    fromName: repairLine(sender?.name ?? '', headers, 'from') || sender?.address || '',
    fromAddress: sender?.address ?? '',
    to: listOf(mail.to)
      .map(({ text }) => text)
      .join(', '),
    subject: repairLine(mail.subject ?? '', headers, 'subject'),
    date: mail.date?.getTime() || 0,
    text: mail.text?.trim() ? mail.text : html ? plainText(html) : '',
    html,
    messageId: mail.messageId ?? null,
    inReplyTo: mail.inReplyTo ?? null,
    references: [mail.references ?? []].flat(),
    toAddresses: addressesOf(mail.to),
    ccAddresses: addressesOf(mail.cc),
    replyTo: mail.replyTo?.value[0]?.address ?? null,
    attachments: mail.attachments.map(({ filename, size, contentType, content }) => ({
      filename: filename ?? '',
      size: size ?? 0,
      contentType: contentType || 'application/octet-stream',
      ...(withContent && { content: new Uint8Array(content ?? []) }),
    })),
  }
}

const armed = () => setTimeout(() => process.exit(0), IDLE_MS)
let idle = armed()
process.on('disconnect', () => process.exit(0))
process.on('message', async (request: MailRequest) => {
  clearTimeout(idle)
  try {
    process.send?.({ id: request.id, mail: await parse(request) })
  } catch (error) {
    process.send?.({ id: request.id, error: error instanceof Error ? error.message : String(error) })
  }
  idle = armed()
})
