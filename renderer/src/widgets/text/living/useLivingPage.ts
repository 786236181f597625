// The living side of a page.
import { useState } from 'react'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { flushDrafts } from '../../../lib/drafts.ts'
import { useWidgetStore, widgetById } from '../../../lib/stores/widgets.ts'
import { recordUndo } from '../../../lib/undo/undo.ts'
import { doneAsking, useAskingPage } from './asking.ts'
import type { LivingPageHeaderProps } from './LivingPageHeader.tsx'
import { dropAnswer } from './regenerate.ts'
import { useLiving } from './useLiving.ts'

export function useLivingPage(widget: Widget): { isLiving: boolean; isAsking: boolean; header: LivingPageHeaderProps } {
  const { id, content, livingQuery, livingPaused, livingGeneratedAt } = widget
  const living = useLiving(widget)
  const isAsking = useAskingPage((state) => state.widgetId === id)
  const [draft, setDraft] = useState<string | null>(null)
  const isEditing = draft !== null || isAsking
  const close = () => {
    setDraft(null)
    if (isAsking) doneAsking()
  }
  const update = (patch: Partial<Widget>) => useWidgetStore.getState().update(id, patch)
  return {
    isLiving: !!livingQuery,
    isAsking,
    header: {
      query: livingQuery ?? '',
      editingQuery: isEditing,
      queryDraft: draft ?? livingQuery ?? '',
      setQueryDraft: setDraft,
      onStartEdit: () => setDraft(livingQuery ?? ''),
      async onCommitEdit() {
        const text = (draft ?? '').trim()
        close()
        await flushDrafts(id)
        const written = widgetById(id)?.content ?? content
        await living.setQuery(text)
        // The first answer takes the place of what somebody has written here.
        if (livingQuery || !text || !written.trim()) return
        recordUndo({
          label: 'Make this a living page',
          undo: () => update({ livingQuery: null, content: written }),
          redo: () => update({ livingQuery: text }),
        })
      },
      onCancelEdit: close,
      generatedAt: livingGeneratedAt,
      paused: livingPaused,
      busy: living.busy,
      error: living.error,
      onRegenerate: () => void living.regenerate(),
      onTogglePause: () => void living.togglePause(),
      async onConvertToManual() {
        dropAnswer(id)
        close()
        if (!livingQuery) return
        await update({ livingQuery: null })
        recordUndo({
          label: 'Convert to manual page',
          undo: () => update({ livingQuery }),
          redo: () => update({ livingQuery: null }),
        })
      },
    },
  }
}
