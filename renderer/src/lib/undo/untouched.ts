// Whether the undo keys have something to do in the field that has the keyboard.
import { docTypeOfKind, isWritten } from '../widgetFrame/bodyHelpers.ts'
import { type UndoEntry, useUndoStore } from './undo.ts'
import { undoKeyIntent } from './undoKeys.ts'

const wordsIn = (target: EventTarget) =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement ? target.value : undefined
const newestStep = () => useUndoStore.getState().past.at(-1)

/** What a field held when it was last typed in, and the newest step by then. */
const typed = new WeakMap<EventTarget, { words: string | undefined; step: UndoEntry | undefined }>()
/** A step has given them other words since, or emptied them for the next ones. */
const renewed = new WeakSet<EventTarget>()
export function noteTyped({ target }: Event) {
  if (!target) return
  typed.set(target, { words: wordsIn(target), step: newestStep() })
  renewed.delete(target)
}

function isRenewed(field: EventTarget): boolean {
  const last = typed.get(field)
  // What was only sent away, such as a message, is no step.
  if (last && wordsIn(field) !== last.words && last.step !== newestStep()) renewed.add(field)
  return renewed.has(field)
}

/** The editors of documents have steps of their own, also for what is named in them. */
const isInEditor = (place: Element) => docTypeOfKind(place.closest<HTMLElement>('[data-widget-kind]')?.dataset.widgetKind ?? '') !== null

/**
 * Nothing was typed here since the newest step: there the keys mean that one. In a widget also where nothing was ever typed: most often it is
 * the adding of that very widget, or of the idea or box whose first name the field holds.
 */
export function hasNothingToUndo(target: EventTarget | null): boolean {
  if (!target || !isWritten(target)) return false
  const place = target as Element
  if (place.closest('[role="grid"], [role="dialog"]') || isInEditor(place)) return false
  return isRenewed(target) || (!typed.has(target) && place.closest('[data-widget-id], [data-widget-body]') !== null)
}

/** For fields that keep their keys to themselves: this one is meant for the steps around them. */
export const isUndoAround = (event: KeyboardEvent): boolean => undoKeyIntent(event) !== null && hasNothingToUndo(event.target)
