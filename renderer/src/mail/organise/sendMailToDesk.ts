// Puts a message, or its whole conversation, on a desk.
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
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
    const kind = findWidgetKind('mail-thread')
    await api.widgets.create({
      taskId: deskId,
      kind: 'mail-thread',
      title: subject || 'Email',
      content: JSON.stringify(content),
      width: kind?.defaultWidth ?? 380,
      height: kind?.defaultHeight ?? 420,
    })
    const desk = useNodeStore.getState().nodes.find(({ id }) => id === deskId)
    showNotice(
      {
        text: `${mode === 'thread' ? 'Thread' : 'Email'} sent to ${desk?.title || 'the desk'}`,
        icon: 'mail',
        action: { label: 'Open', run: () => useViewStore.getState().goTask(deskId) },
      },
      8000,
    )
    const widgets = useWidgetStore.getState()
    if (widgets.deskId === deskId) await widgets.loadForTask(deskId, { refresh: true })
  } catch {
    showNotice({ text: 'Could not send that email to the desk.', icon: 'warning' }, 8000)
  }
}
