// What the user is told of a message after it was sent, or was not.
import type { OutgoingMail, SendResult } from '../../../../shared/records/mail.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useMailStore } from '../store/mailStore.ts'

export function tellRefused(answer: SendResult): void {
  if (!answer.ok || !answer.rejected?.length) return
  showNotice({ text: `The server refused ${answer.rejected.join(', ')}. Everybody else got the message.`, icon: 'warning' })
}

/** For a failure after its dialog was left: the message waits in Mail. */
export function tellNotSent(mail: OutgoingMail, reason: string): void {
  const { composing, startCompose } = useMailStore.getState()
  const { subject, text, inReplyTo, references } = mail
  const [to, cc, bcc] = [mail.to, mail.cc, mail.bcc].map((list) => list.join(', ')) as [string, string, string]
  if (!composing) startCompose({ subject, inReplyTo, references, written: { to, cc, bcc, subject, text } })
  showNotice({ text: `Your message to ${to} was not sent. ${reason} It is still in Mail.`, icon: 'error' })
}
