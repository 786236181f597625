// Puts a message, or its whole conversation, on a desk.
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { putOnDesk, tellPutOnDesk } from '../../lib/services/putOnDesk.ts'
import { useMailStore } from '../store/mailStore.ts'

export type MailPart = 'one' | 'thread'

export async function sendMailToDesk(deskId: string, mode: MailPart): Promise<void> {
  const { open } = useMailStore.getState()
  if (!open) return
  try {
    const account = await api.mail.getAccount().catch(() => null)
    const { uid, messageId, subject, fromName, fromAddress } = open
    const content = {
      mode,
      uids: [uid],
      rootMessageId: messageId,
      ...(account?.configured && { accountKey: account.user.trim().toLowerCase() }),
      subject: subject || '(no subject)',
      fromName: fromName || fromAddress,
    }
    const widget = await putOnDesk(deskId, { kind: 'mail-thread', title: subject || 'Email', content: JSON.stringify(content) })
    tellPutOnDesk(widget, `${mode === 'thread' ? 'Thread' : 'Email'} sent to`, 'mail')
  } catch {
    showNotice({ text: 'Could not send that email to the desk.', icon: 'warning' }, 8000)
  }
}
