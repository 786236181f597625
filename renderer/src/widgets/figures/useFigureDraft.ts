// The content of a chart or a figure. The widget is called by what it shows until the user gives it another name.
import { useRef } from 'react'
import type { Widget, WidgetPatch } from '../../../../shared/records/widget.ts'
import { isPlaceholderWidgetFileTitle } from '../../../../shared/widgetFiles.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { recentStep, recordUndo } from '../../lib/undo/undo.ts'
import { mergeFields } from '../kit/mergeEdits.ts'
import { type DraftState, useDraft } from '../kit/useDraft.ts'

interface Figures {
  title?: string
  /** The one whose settings are open: no step of its own, and none to come back to. */
  editingCell?: number | null
}

/** `nameOf` may be empty. */
export function useFigureDraft<T extends Figures>(
  widget: Widget,
  read: (content: string) => T,
  nameOf: (content: T) => string | undefined = ({ title }) => title?.trim(),
): DraftState<T> {
  const newest = useRef(widget)
  newest.current = widget
  return useDraft<T>(widget, {
    read,
    write: (value) => JSON.stringify(value),
    merge: mergeFields,
    async save(content, began) {
      // Not of the newest widget: a body that goes on with another one saves for the old one first.
      const { id, kind } = widget
      const [next, before] = [read(content), read(began)]
      // A condition may end in a blank while it is being typed.
      const [name, old] = [nameOf(next)?.trim(), nameOf(before)?.trim()]
      // It may be shown in Files or at home, away from its desk.
      const stored = (widgetById(id) ?? newest.current).title
      const title = stored.trim()
      const isOurs = !title || title === old || isPlaceholderWidgetFileTitle(title) || next.title !== before.title
      const isNamed = !!name && name !== old && isOurs
      // In one write: a title that comes after the content is taken for one that was made from it.
      const put = (text: string, named: string | undefined) => {
        const patch: WidgetPatch = isNamed ? { content: text, title: named } : { content: text }
        return useWidgetStore.getState().update(id, patch, { record: false })
      }
      await put(content, name)
      const back = JSON.stringify({ ...before, editingCell: next.editingCell })
      if (back === JSON.stringify(next)) return
      recordUndo({
        label: kind === 'chart' ? 'Change chart' : 'Change figures',
        step: recentStep(`figures ${id}`),
        undo: () => put(back, stored),
        redo: () => put(content, name),
      })
    },
  })
}
