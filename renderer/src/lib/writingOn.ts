// Whether somebody is writing at this moment: what comes late, such as a new thing that waits for its name, must not take their keyboard.
import { isFieldBegun, isOlderThan } from './earlyKeys.ts'
import { hasWords } from './widgetFrame/bodyHelpers.ts'

/** What goes on with a text. Enter and the keys of commands may be what the late thing was asked for with. */
const WRITING: ReadonlySet<string> = new Set(['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End', 'Backspace', 'Delete'])
const MODIFIERS: ReadonlySet<string> = new Set(['Shift', 'CapsLock'])
/** The innermost one is what was pressed: a link or a button may stand in a text. */
const PRESSED = 'a, button, input, textarea, select, [role="button"], [contenteditable]'

/** The last thing that the user did. */
let latest: MouseEvent | KeyboardEvent | null = null
/** The last thing that the pointer pressed. */
let latestDown: MouseEvent | null = null

export function followPresses(): () => void {
  const note = (event: MouseEvent | KeyboardEvent) => {
    if ('key' in event && MODIFIERS.has(event.key)) return
    // A letter that reaches its field late is no writing on after what was pressed since.
    if (!latest || !isOlderThan(event, latest)) latest = event
    if (!('key' in event)) latestDown = event
  }
  addEventListener('pointerdown', note, true)
  addEventListener('keydown', note, true)
  return () => {
    removeEventListener('pointerdown', note, true)
    removeEventListener('keydown', note, true)
    latest = null
    latestDown = null
  }
}

/** To be kept at a press that something takes its time after. */
export const latestPress = () => latest

/** They have just typed, or put the caret, in the field that has the keyboard: since the press that is given, if one is. */
export function isWritingOn(since?: ReturnType<typeof latestPress>): boolean {
  const { activeElement } = document
  // What was kept for the late thing was not written there, and the thing has to come for it.
  if (!latest || latest === since || latest.defaultPrevented || isFieldBegun()) return false
  if (!(latest.target instanceof Element) || !hasWords(activeElement)) return false
  if ('key' in latest) {
    const { key, ctrlKey, metaKey, altKey } = latest
    if (ctrlKey || metaKey || altKey || ([...key].length !== 1 && !WRITING.has(key))) return false
  }
  return latest.target.closest(PRESSED) === activeElement
}

/** For what any press beside it puts away. Call it with the press; what it returns says whether they do something else by now. */
export function watchLeaving(): () => boolean {
  const [press, down] = [latest, latestDown]
  return () => latestDown !== down || isWritingOn(press)
}
