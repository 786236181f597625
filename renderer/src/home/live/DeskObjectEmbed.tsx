// One object of a desk, as it lives there.
import { useEffect, useMemo, useState } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../../lib/api/index.ts'
import { keepDraft } from '../../lib/drafts.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { onWidgetChange } from '../../lib/stores/widgetChanges.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { InlineWidgetBody } from '../../lib/widgetFrame/InlineWidgetBody.tsx'
import { type Presentation, PresentationContext, usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { findWidgetKind, widgetName } from '../../lib/widgetKinds.ts'
import { openWidgetOnDesk } from '../actions/openWidget.ts'
import { EmbedEmptyState, EmbedLoading, LiveCard } from './EmbedEmptyState.tsx'
import styles from './live.module.css'
import { useAnswer } from './useAnswer.ts'

/** What a card shows can be worked on, except in a preview of the card. */
export function useEmbedded(): Presentation {
  const { editable } = usePresentation()
  return useMemo(() => ({ surface: 'embedded', display: 'object', editable }), [editable])
}

/** Changes made here, on another card or in another window. */
function useDeskObject(id: string | null): Widget | null | undefined {
  const open = useWidgetStore(({ widgets }) => widgets.find((widget) => widget.id === id))
  const stored = useAnswer(open ? null : id, (wanted) => api.widgets.get(wanted))
  const [changed, setChanged] = useState<{ id: string; widget: Widget | null } | null>(null)
  useEffect(() => {
    if (!id) return
    const take = (widget: Widget | null) => setChanged({ id, widget })
    const stop = onWidgetChange((widget, { type }) => widget.id === id && take(type === 'removed' ? null : widget))
    const stopOutside = api.widgets.onExternalChange(() => void api.widgets.get(id).then(take, () => {}))
    // It is seen here: taking something back need not open its desk.
    const forget = keepDraft(id, () => undefined)
    return () => {
      forget()
      stop()
      stopOutside()
    }
  }, [id])
  if (open) return open
  return changed && changed.id === id ? changed.widget : stored
}

export function DeskObjectHeader({ widget, deskId }: { widget: Widget; deskId: string | null }) {
  const entry = findWidgetKind(widget.kind)
  const desk = widget.taskId || deskId
  return (
    <header className={styles.head}>
      <SymbolIcon name={entry?.icon ?? 'widgets'} size={16} style={toneStyle(entry?.tone)} />
      <b>{widgetName(widget)}</b>
      <small>{entry?.label ?? widget.kind}</small>
      {desk && (
        <Button small tone="plain" data-tip="Open on its desk" onClick={() => openWidgetOnDesk(desk, widget.id)}>
          Open ↗
        </Button>
      )}
    </header>
  )
}

interface Props {
  deskId: string | null
  widgetId: string | null
  onChoose?: () => unknown
}

export function DeskObjectEmbed({ deskId, widgetId, onChoose }: Props) {
  const widget = useDeskObject(widgetId)
  const embedded = useEmbedded()
  if (!widgetId) {
    const hint = 'Pick an object from one of your desks.'
    return <EmbedEmptyState icon="widgets" title="No object chosen" hint={hint} action="Choose an object" onChoose={onChoose} />
  }
  if (widget === undefined) return <EmbedLoading />
  if (!widget) {
    const hint = 'It may have been deleted, or moved to a desk you cannot open.'
    return <EmbedEmptyState icon="link_off" title="Object unavailable" hint={hint} action="Choose another" onChoose={onChoose} />
  }
  return (
    <LiveCard>
      <DeskObjectHeader widget={widget} deskId={deskId} />
      <div className={styles.body}>
        <PresentationContext value={embedded}>
          <InlineWidgetBody widget={widget} />
        </PresentationContext>
      </div>
    </LiveCard>
  )
}
