// The content of a chart or a figure. The widget is called by what it shows until the user gives it another name.
import { useRef } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { isPlaceholderWidgetFileTitle } from '../../../../shared/widgetFiles.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { mergeFields } from '../kit/mergeEdits.ts'
import { type DraftState, useDraft } from '../kit/useDraft.ts'

/** `nameOf` may be empty. */
export function useFigureDraft<T extends { title?: string }>(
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
    save(content, began) {
      const [next, before] = [read(content), read(began)]
      const [name, old] = [nameOf(next), nameOf(before)]
      // It may be shown in Files or at home, away from its desk.
      const title = (widgetById(widget.id) ?? newest.current).title.trim()
      const isOurs = !title || title === old || isPlaceholderWidgetFileTitle(title) || next.title !== before.title
      // In one write: a title that comes after the content is taken for one that was made from it.
      return useWidgetStore.getState().update(widget.id, name && name !== old && isOurs ? { content, title: name } : { content })
    },
  })
}
