// The living side of a page.
import { useState } from 'react'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { recordUndo } from '../../../lib/undo/undo.ts'
import { doneAsking, useAskingPage } from './asking.ts'
import type { LivingPageHeaderProps } from './LivingPageHeader.tsx'
import { useLiving } from './useLiving.ts'

const WORDS = { failed: 'Regeneration failed', skipped: 'No source material on the canvas yet.' }

export function useLivingPage(widget: Widget): { isLiving: boolean; isAsking: boolean; header: LivingPageHeaderProps } {
  const { id, livingQuery, livingPaused, livingGeneratedAt } = widget
  const living = useLiving(widget, WORDS)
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
      onCommitEdit() {
        const text = draft ?? ''
        close()
        void living.setQuery(text)
      },
      onCancelEdit: close,
      generatedAt: livingGeneratedAt,
      paused: livingPaused,
      busy: living.busy,
      error: living.error,
      onRegenerate: () => void living.regenerate(),
      onTogglePause: () => void living.togglePause(),
      async onConvertToManual() {
        living.dropAnswer()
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
