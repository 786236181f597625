// A mail that an agent has drafted stands in the notes of a task: the user reads it over there and sends it from Mail.
import type { OutgoingMail } from '../records/mail.ts'
import { splitAddresses } from './addresses.ts'

export const writeDraftedMail = ({ to, subject, text }: { to: string; subject: string; text: string }): string =>
  `To: ${to}\nSubject: ${subject}\n\n${text}`

/** Null for notes that are something else. */
export function readDraftedMail(notes: string): Pick<OutgoingMail, 'to' | 'subject' | 'text'> | null {
  const [whole, to = '', subject = ''] = /^To: (.+)\nSubject: (.*)\n\n/.exec(notes) ?? []
  return whole ? { to: splitAddresses(to), subject, text: notes.slice(whole.length) } : null
}
