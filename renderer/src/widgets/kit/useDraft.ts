// The draft of a widget body, for everything that is typed or set in it. Never write `content` to the widget store beside it.
import { useEffect, useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { keepDraft } from '../../lib/drafts.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { type DraftForm, WidgetDraft } from './draft.ts'
import { mergeElements } from './mergeEdits.ts'

/**
 * For editors that keep their text themselves: `touch()` after each change, `watch()` to take in text from elsewhere.
 * `form` is read once for each widget: let its functions reach what changes through a ref.
 */
export function useWidgetDraft<T>(widget: Pick<Widget, 'id' | 'content'>, form: DraftForm<T>): WidgetDraft<T> {
  const { editable } = usePresentation()
  const { id, content } = widget
  // biome-ignore lint/correctness/useExhaustiveDependencies: content and form only begin the draft
  const draft = useMemo(() => new WidgetDraft(id, content, form), [id])
  draft.isEditable = editable
  useLayoutEffect(() => void draft.take(content), [draft, content])
  useEffect(() => {
    const forget = keepDraft(draft.widgetId, draft.flush)
    return () => {
      forget()
      void draft.flush()
    }
  }, [draft])
  return draft
}

export type DraftState<T> = readonly [value: T, change: (next: T | ((before: T) => T)) => void, flush: () => Promise<void>]

/** Any content: `[value, change, flush]`, like a state that saves itself. */
export function useDraft<T>(widget: Pick<Widget, 'id' | 'content'>, form: DraftForm<T>): DraftState<T> {
  const draft = useWidgetDraft(widget, form)
  const value = useSyncExternalStore(draft.watch, () => draft.value)
  // That hears of a change only once the effects of a new body have run, and its field would drop the first letters.
  const [, show] = useState<T>()
  useLayoutEffect(() => draft.watch(() => show(() => draft.value)), [draft])
  return [value, draft.set, draft.flush]
}

const asText = { read: (content: string) => content, write: (text: string) => text, hasSteps: true }
/** Content that is plain text. */
export const useTextDraft = (widget: Pick<Widget, 'id' | 'content'>, delay?: number): DraftState<string> =>
  useDraft(widget, delay === undefined ? asText : { ...asText, delay })

/** Content that is a JSON object, with lists to which others may add at the same time. `read` normalises any text into a whole value. */
export const useJsonDraft = <T extends object>(
  widget: Pick<Widget, 'id' | 'content'>,
  read: (content: string) => T,
  delay?: number,
): DraftState<T> => useDraft<T>(widget, { read, write: (value) => JSON.stringify(value), merge: mergeElements, delay })
