// Mail on a desk: what of the inbox concerns it, and single conversations.

import { parseMailThreadContent } from '../../../../shared/widgetContent/mailThread.ts'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'

const ThreadPreview: WidgetKindBody['preview'] = ({ widget }) => {
  const { subject, fromName } = parseMailThreadContent(widget.content)
  return (
    <p>
      {subject ?? 'Email'}
      {fromName && <small> · {fromName}</small>}
    </p>
  )
}

export const kinds: WidgetKindBody[] = [
  { kind: 'inbox', load: () => import('./MailFilterWidget.tsx') },
  { kind: 'mail-thread', load: () => import('./MailThreadWidget.tsx'), preview: ThreadPreview, inline: 'full' },
]
