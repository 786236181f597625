// The content of a chart or a figure. The widget is called by what it shows until the user gives it another name.
import { useRef } from 'react'
import { mergeBodies } from '../../../../shared/liveDocuments/mergeBodies.ts'
import { parseJson } from '../../../../shared/records/common.ts'
import type { Widget, WidgetPatch } from '../../../../shared/records/widget.ts'
import { isPlaceholderWidgetFileTitle } from '../../../../shared/widgetFiles.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { recentStep } from '../../lib/undo/undo.ts'
import { type ContentStep, recordContentStep } from '../kit/contentStep.ts'
import { mergeElements } from '../kit/mergeEdits.ts'
import { type DraftState, useDraft } from '../kit/useDraft.ts'

interface Figures {
  title?: string
  /** The one whose settings are open: no step of its own, and none to come back to. */
  editingCell?: number | null
}

interface Edit extends ContentStep {
  step: symbol
  /** What the widget was called before, and what this has named it. */
  titles: [before: string, after: string | undefined]
}
/** What others have set since stays, also where it is the very same setting. */
function mergeStep(from: string, to: string, now: string): string {
  const before = parseJson(from)
  return JSON.stringify(mergeBodies(before, parseJson(now, before), parseJson(to)))
}

/** `nameOf` may be empty. */
export function useFigureDraft<T extends Figures>(
  widget: Widget,
  read: (content: string) => T,
  nameOf: (content: T) => string | undefined = ({ title }) => title?.trim(),
): DraftState<T> {
  const newest = useRef(widget)
  newest.current = widget
  const edit = useRef<Edit>(null)
  return useDraft<T>(widget, {
    read,
    write: (value) => JSON.stringify(value),
    merge: mergeElements,
    async save(content, began) {
      // Not of the newest widget: a body that goes on with another one saves for the old one first.
      const { id, kind } = widget
      const [next, before] = [read(content), read(began)]
      // A condition may end in a blank while it is being typed.
      const [name, old] = [nameOf(next)?.trim(), nameOf(before)?.trim()]
      // It may be shown in Files or at home, away from its desk.
      const titleNow = () => (widgetById(id) ?? newest.current).title
      const stored = titleNow()
      const title = stored.trim()
      const isOurs = !title || title === old || isPlaceholderWidgetFileTitle(title) || next.title !== before.title
      const given = name && name !== old && isOurs ? name : undefined
      // In one write: a title that comes after the content is taken for one that was made from it.
      const put = (text: string, named: string | undefined) => {
        const patch: WidgetPatch = named === undefined ? { content: text } : { content: text, title: named }
        return useWidgetStore.getState().update(id, patch, { record: false })
      }
      await put(content, given)
      const back = JSON.stringify({ ...before, editingCell: next.editingCell })
      if (back === JSON.stringify(next)) return
      const step = recentStep(`figures ${id}`)
      const last = edit.current
      if (last?.step === step && last.after === began) {
        last.after = content
        last.titles[1] = given ?? last.titles[1]
        return
      }
      const titles: Edit['titles'] = [stored, given]
      edit.current = {
        widgetId: id,
        label: kind === 'chart' ? 'Change chart' : 'Change figures',
        before: back,
        after: content,
        merge: mergeStep,
        save(text) {
          const [was, named] = titles
          if (named === undefined) return put(text, undefined)
          const now = titleNow()
          // A name that somebody has given it since stays.
          if (now === named) return put(text, was)
          return put(text, now === was ? named : undefined)
        },
        step,
        titles,
      }
      recordContentStep(edit.current)
    },
  })
}
