// The draft of an answer: who gets it, and what it quotes.
import type { MailMessage } from '../../../../shared/records/mail.ts'
import type { ComposeDraft } from '../compose/keptDraft.ts'
import { fullMailDate } from '../dates.ts'

function withName(fromName: string, address: string): string {
  const name = fromName.replaceAll('"', '').trim()
  if (!name || name === address) return address
  return /[,;:<>@()]/.test(name) ? `"${name}" <${address}>` : `${name} <${address}>`
}

/** The end of a longer letter is left out: with all of it, what is written above could not be kept. */
const MOST_QUOTED = 100_000
function quote(text: string): string {
  const end = text.length > MOST_QUOTED ? text.lastIndexOf('\n', MOST_QUOTED) : text.length
  const lines = text.slice(0, end < 0 ? MOST_QUOTED : end).split('\n')
  return [...lines, ...(end < text.length ? ['…'] : [])].map((line) => `> ${line}`).join('\n')
}

/**
 * An answer to a message. To all means everybody but the user and those it goes to already. Whoever answers a letter of their own
 * writes on to those it went to.
 */
export function replyTo(message: MailMessage, all: boolean, own: string): ComposeDraft {
  const isOwn = (address: string) => address.toLowerCase() === own.toLowerCase()
  const written = isOwn(message.fromAddress) ? message.toAddresses.filter((address) => address && !isOwn(address)) : []
  const to = message.replyTo || message.fromAddress
  const taken = new Set([own, to, ...written].map((address) => address.toLowerCase()))
  const others = [...message.toAddresses, ...message.ccAddresses].filter((address) => {
    const key = address.toLowerCase()
    return address && !taken.has(key) && taken.add(key)
  })
  const sender = to ? [message.replyTo ? to : withName(message.fromName, to)] : []
  return {
    to: written.length ? written : sender,
    cc: all ? others : [],
    bcc: [],
    subject: /^re:/i.test(message.subject) ? message.subject : `Re: ${message.subject}`,
    text: `\n\nOn ${fullMailDate(message.date)}, ${message.fromName} <${message.fromAddress}> wrote:\n${quote(message.text)}\n`,
    inReplyTo: message.messageId ?? undefined,
    references: [...message.references, ...(message.messageId ? [message.messageId] : [])],
  }
}
