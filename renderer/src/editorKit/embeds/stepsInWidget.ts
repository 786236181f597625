// Whoever was last in a widget that is shown in a document takes back what was done in it, also once its field has gone.
import { type UndoEntry, useUndoStore } from '../../lib/undo/undo.ts'
import { undoKeyIntent } from '../../lib/undo/undoKeys.ts'
import { hasNothingToUndo } from '../../lib/undo/untouched.ts'
import { fieldAround, hasWords } from '../../lib/widgetFrame/bodyHelpers.ts'

let visited: { embed: Element; newest: UndoEntry | undefined } | null = null

/** Returns what ends it. */
export function followVisits(embed: Element): () => void {
  const onGo = ({ target }: Event) => {
    const isInside = target instanceof Node && embed.contains(target)
    if (isInside && visited?.embed !== embed) visited = { embed, newest: useUndoStore.getState().past.at(-1) }
    else if (!isInside && visited?.embed === embed) visited = null
  }
  addEventListener('focusin', onGo)
  addEventListener('pointerdown', onGo, true)
  return () => {
    if (visited?.embed === embed) visited = null
    removeEventListener('focusin', onGo)
    removeEventListener('pointerdown', onGo, true)
  }
}

/** True when the key meant the widget. Where nothing was done in it since it was entered, it means the document. */
export function undoInWidget(event: KeyboardEvent): boolean {
  const intent = undoKeyIntent(event)
  const { target } = event
  if (!intent || !visited || (target !== document.body && !visited.embed.contains(target as Node))) return false
  // The widget may stand in the middle of a text: its buttons and cells are no words of that one.
  const isWriting = hasWords(target) && !fieldAround(target as Element)?.contains(visited.embed)
  if (isWriting && !hasNothingToUndo(target)) return false
  const { past, future } = useUndoStore.getState()
  if (intent === 'undo' ? past.at(-1) === visited.newest : !future.length) return false
  event.preventDefault()
  void useUndoStore.getState()[intent]()
  return true
}
