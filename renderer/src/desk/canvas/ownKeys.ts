// Whether the keyboard is the desk's own. It is not while somebody is in a field, at a button they have walked to, or in the middle of a
// sentence whose field has just gone from under their hands: what comes then are words, and must not add or remove anything.

import { isLetter } from '../../lib/earlyKeys.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { isWritten } from '../../lib/widgetFrame/bodyHelpers.ts'

/** After this pause a letter is no longer the next one of a word. */
const MOMENT_MS = 2000
let wroteAt = Number.NEGATIVE_INFINITY
/** When something was last chosen in a dialog. */
let choseAt = Number.NEGATIVE_INFINITY
/** A press leaves the focus on the button that was pressed by the way; the Tab key goes there on purpose. */
let hasWalked = false

const isWithin = (event: KeyboardEvent) => event.timeStamp - wroteAt < MOMENT_MS

function followKey(event: KeyboardEvent) {
  if (event.key === 'Tab') hasWalked = true
  if (!isWritten(event.target)) return
  const isInLine = (event.target as Element).matches('input')
  // What is typed into the palette, say, prolongs a sentence that it came in the middle of, but begins none.
  if ((event.target as Element).closest('[role="dialog"]')) {
    wroteAt = isWithin(event) ? event.timeStamp : wroteAt
    if (event.key === 'Enter') choseAt = event.timeStamp
  } else if (event.key === 'Escape' || (event.key === 'Enter' && isInLine)) wroteAt = Number.NEGATIVE_INFINITY
  else if (isLetter(event)) wroteAt = event.timeStamp
}

/** Whoever has gone to another desk by what they chose there begins anew. */
const followDesk = ({ activeTaskId }: { activeTaskId: string | null }, before: { activeTaskId: string | null }) => {
  if (activeTaskId !== before.activeTaskId && performance.now() - choseAt < MOMENT_MS) wroteAt = Number.NEGATIVE_INFINITY
}

function followPress() {
  hasWalked = false
  wroteAt = Number.NEGATIVE_INFINITY
}

/** A menu or panel gives the keyboard back to where it was; a ticked task may go, and the keyboard with it. */
const BY_THE_WAY = 'button:is([aria-haspopup], [aria-expanded]), input[type="checkbox"]'
/** Whoever presses these in the widget they work in goes on there. A table has its own ways, and its open cell is done then. */
function keepPlace(event: MouseEvent) {
  const pressed = event.target instanceof Element && event.target.closest(BY_THE_WAY)
  const place = document.activeElement
  const isOwn = pressed && place?.closest('[data-widget-id]')?.contains(pressed)
  if (isOwn && !place?.matches('button, a, [data-cell-editor] *') && !pressed.closest('[role="grid"]')) event.preventDefault()
}

/** Returns what ends it. */
export function followWriting(): () => void {
  addEventListener('keydown', followKey, true)
  addEventListener('pointerdown', followPress, true)
  addEventListener('mousedown', keepPlace, true)
  const stopDesk = useNodeStore.subscribe(followDesk)
  return () => {
    stopDesk()
    removeEventListener('mousedown', keepPlace, true)
    removeEventListener('keydown', followKey, true)
    removeEventListener('pointerdown', followPress, true)
  }
}

/** True for whatever goes on with a sentence, as long as it goes on. */
export function isInSentence(event: KeyboardEvent): boolean {
  if (!isWithin(event)) return false
  wroteAt = event.timeStamp
  return true
}

/** At something that the Tab key has led to. */
export const isWalkedTo = (target: EventTarget | null): boolean => hasWalked && target instanceof Element && target !== document.body
