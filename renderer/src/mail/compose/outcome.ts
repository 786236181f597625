// What the user is told of a message after it was sent, or was not.
import type { OutgoingMail, SendResult } from '../../../../shared/records/mail.ts'
import { showNotice } from '../../lib/notice/notices.ts'

export function tellRefused(answer: SendResult): void {
  if (!answer.ok || !answer.rejected?.length) return
  showNotice({ text: `The server refused ${answer.rejected.join(', ')}. Everybody else got the message.`, icon: 'warning' })
}

/** For a failure after its dialog was left: the message waits in Mail. */
export function tellNotSent({ to }: OutgoingMail, reason: string): void {
  showNotice({ text: `Your message to ${to.join(', ')} was not sent. ${reason} It is still in Mail.`, icon: 'error' })
}
