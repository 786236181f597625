// A cited widget, table or message as it is now, with the way to where it lives.
import { type ReactNode, useEffect, useId, useState } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { openCitedSource } from '../../assistant/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { type PeekTarget, useSourcePeekStore } from '../../lib/services/sourcePeek.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { InlineWidgetBody } from '../../lib/widgetFrame/InlineWidgetBody.tsx'
import { type Presentation, PresentationContext } from '../../lib/widgetFrame/surroundings.ts'
import { findWidgetKind, givenTitle } from '../../lib/widgetKinds.ts'
import styles from './SourcePeek.module.css'

export default function SourcePeek() {
  const { target, label, close } = useSourcePeekStore()
  // Before any other handler: what lies below must not answer the same key.
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopImmediatePropagation()
      close()
    }
    addEventListener('keydown', onKey, true)
    return () => removeEventListener('keydown', onKey, true)
  }, [close])
  // What leads on from here would open beneath it.
  useEffect(() => useViewStore.subscribe(({ view }, before) => view !== before.view && close()), [close])
  if (!target) return null
  if (target.kind === 'widget') return <WidgetPeek key={target.widgetId} widgetId={target.widgetId} label={label} />
  return <MadePeek target={target} label={label} />
}

const sourceOf = (target: PeekTarget) => {
  if (target.kind === 'widget') return { kind: 'widget', id: target.widgetId } as const
  return target.kind === 'table' ? ({ kind: 'table', id: target.tableId } as const) : target
}

function Frame({ title, subtitle, target, children }: { title: string; subtitle: string; target: PeekTarget; children: ReactNode }) {
  const heading = useId()
  const { close } = useSourcePeekStore()
  const open = () => {
    close()
    void openCitedSource(sourceOf(target))
  }
  return (
    <ModalDialog labelledById={heading} onClose={close} z={300} className={styles.panel} testId="source-peek">
      <header className={styles.head}>
        <div>
          <h2 id={heading}>{title}</h2>
          <p>{subtitle}</p>
        </div>
        <Button icon="open_in_new" onClick={open}>
          Open where it lives
        </Button>
        <IconButton icon="close" label="Close" onClick={close} />
      </header>
      <div className={styles.body}>{children}</div>
    </ModalDialog>
  )
}

function WidgetPeek({ widgetId, label }: { widgetId: string; label: string | null }) {
  const [widget, setWidget] = useState<Widget | null | undefined>()
  useEffect(() => {
    let isCurrent = true
    const show = (found: Widget | null) => isCurrent && setWidget(found)
    api.widgets.get(widgetId).then(show, () => show(null))
    return () => {
      isCurrent = false
    }
  }, [widgetId])
  const target: PeekTarget = { kind: 'widget', widgetId }
  if (widget === undefined)
    return (
      <Frame title={label || 'Loading…'} subtitle="Opening" target={target}>
        <p className={styles.said}>Loading…</p>
      </Frame>
    )
  if (!widget)
    return (
      <Frame title={label || 'Not found'} subtitle="Reference" target={target}>
        <p className={styles.said}>This no longer exists, or has not loaded. It may have been deleted since it was cited.</p>
      </Frame>
    )
  const kind = findWidgetKind(widget.kind)?.label ?? 'Work widget'
  return (
    <Frame title={givenTitle(widget.title) || label || 'Work widget'} subtitle={`On a desk · ${kind}`} target={target}>
      <InlineWidgetBody widget={widget} />
    </Frame>
  )
}

/** There is no widget that could keep how a message is shown. */
const message: Presentation = { surface: 'embedded', display: 'object', editable: false }

/** Tables and messages have no widget of their own: one is made to look at them. */
function MadePeek({ target, label }: { target: Exclude<PeekTarget, { kind: 'widget' }>; label: string | null }) {
  const isMail = target.kind === 'email'
  const [kind, id, content] = isMail
    ? ['mail-thread', `peek-mail-${target.uid}`, JSON.stringify({ mode: 'one', uids: [target.uid], ...(label && { subject: label }) })]
    : ['table', `peek-table-${target.tableId}`, target.tableId]
  const title = label || (isMail ? 'Email' : 'Table')
  const file = {
    id,
    kind,
    title,
    content,
    color: null,
    titleSource: 'user',
    orgId: null,
    trashed: false,
    createdAt: 0,
    updatedAt: 0,
  } as const
  const widget: Widget = { ...widgetFromWidgetFile(file), id, syncGroupId: null }
  return (
    <Frame title={title} subtitle={isMail ? 'Message' : 'On a desk · Table'} target={target}>
      {isMail ? (
        <PresentationContext value={message}>
          <InlineWidgetBody key={id} widget={widget} />
        </PresentationContext>
      ) : (
        <InlineWidgetBody key={id} widget={widget} />
      )}
    </Frame>
  )
}
