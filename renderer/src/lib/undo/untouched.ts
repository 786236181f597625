// Whether the undo keys have something to do in the field that has the keyboard.
import { isWritten } from '../widgetFrame/bodyHelpers.ts'

const wordsIn = (target: EventTarget) =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement ? target.value : undefined
/** What a field held when it was last typed in. */
const typed = new WeakMap<EventTarget, string | undefined>()
export const noteTyped = ({ target }: Event) => void (target && typed.set(target, wordsIn(target)))

/**
 * In a widget, and nothing was ever typed here, or the field was emptied for the next line. There the keys mean the newest step of all: most
 * often the adding of that line, of that very widget, or of the idea or box whose first name the field holds.
 */
export function hasNothingToUndo(target: EventTarget | null): boolean {
  if (!target || !isWritten(target)) return false
  const isFresh = !typed.has(target) || (wordsIn(target) === '' && typed.get(target) !== '')
  const place = target as Element
  return isFresh && place.closest('[data-widget-id], [data-widget-body]') !== null && !place.closest('[role="grid"], [role="dialog"]')
}
