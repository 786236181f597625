// Editors that stand on a desk have steps of their own, of which the desk's history knows nothing but when the last one was.
import { type UndoEntry, useUndoStore } from './undo.ts'

/** The steps of the desk right before and after it. */
interface Work {
  past: UndoEntry | undefined
  future: UndoEntry | undefined
}
/** By widget, the newest last. */
const work = new Map<string, Work>()

/** Something was done in the editor, or taken back there. */
export function noteWork(widgetId: string): void {
  const { past, future } = useUndoStore.getState()
  work.delete(widgetId)
  work.set(widgetId, { past: past.at(-1), future: future.at(-1) })
}

/** The editors in which something was done since the last step of the desk itself, the newest first. */
export function newestWork(intent: 'undo' | 'redo'): string[] {
  const { past, future } = useUndoStore.getState()
  const isNewest = ([, own]: [string, Work]) => own.past === past.at(-1) && (intent === 'undo' || own.future === future.at(-1))
  return [...work]
    .filter(isNewest)
    .map(([widgetId]) => widgetId)
    .reverse()
}
