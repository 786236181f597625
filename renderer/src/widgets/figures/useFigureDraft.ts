// The content of a chart or a figure, with the widget called by the title in it.
import type { Widget } from '../../../../shared/records/widget.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { mergeFields } from '../kit/mergeEdits.ts'
import { type DraftState, useDraft } from '../kit/useDraft.ts'

export function useFigureDraft<T extends { title?: string }>(widget: Widget, read: (content: string) => T): DraftState<T> {
  return useDraft<T>(widget, {
    read,
    write: (value) => JSON.stringify(value),
    merge: mergeFields,
    save(content) {
      const { title = '' } = read(content)
      const isRenamed = title !== (read(widgetById(widget.id)?.content ?? '').title ?? '')
      // In one write: a title that comes after the content is taken for one that was made from it.
      return useWidgetStore.getState().update(widget.id, isRenamed ? { content, title: title.trim() } : { content })
    },
  })
}
