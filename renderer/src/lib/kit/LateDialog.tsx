// A dialog whose code is loaded when it first opens. What is typed meanwhile belongs into it, not to the screen below.
import { type ReactNode, Suspense, useLayoutEffect } from 'react'
import { giveKeys, isLeaving, keepKeys } from '../earlyKeys.ts'
import { hasWords, isEditableTarget } from '../widgetFrame/bodyHelpers.ts'
import { tabStops } from './tabStops.ts'

const FRAMES = 30
const ESCAPE = { key: 'Escape', code: 'Escape', bubbles: true, cancelable: true }
const nextFrame = () => new Promise((done) => requestAnimationFrame(done))
/** How many overlays are on their way. */
let loading = 0
/** Overlays take the focus within a few frames of being drawn. */
async function waitWhile(isLacking: () => boolean): Promise<void> {
  for (let frames = 0; frames < FRAMES && isLacking(); frames = loading ? 0 : frames + 1) await nextFrame()
}
/** As the browser does at a Tab that is pressed. */
function goToNext({ shiftKey }: KeyboardEvent): void {
  const from = document.activeElement as HTMLElement
  const stops = tabStops(from.closest('[role="dialog"]') ?? document.body)
  stops[stops.indexOf(from) + (shiftKey ? -1 : 1)]?.focus()
}
const isInOverlay = (at = document.activeElement) => Boolean(at?.closest('[data-overlay], [role="dialog"]'))

/** Collects what is typed; `handOver` gives it to the overlay. */
function collectKeys() {
  const before = document.activeElement
  /** Letters, and each Enter and Tab as it was pressed: with Ctrl it may mean something else. */
  const typed: (string | KeyboardEvent)[] = []
  let isCalledOff = false
  let isReplaying = false
  // What is typed from here on belongs to the screen again.
  const callOff = () => {
    isCalledOff = true
    removeEventListener('keydown', onKey, true)
  }
  /** Whoever goes to a text instead writes there. The second press of a double click may meet one that a menu has just bared. */
  const onPress = ({ target, detail }: MouseEvent) => {
    if (detail < 2 && hasWords(target) && !typed.length && !isInOverlay() && !isInOverlay(target as Element)) callOff()
  }
  const onKey = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey } = event
    // What was chosen in it, by keys that came ahead, may have a field of its own: these are for that.
    if (isReplaying || isLeaving()) return
    if (key === 'Escape') {
      event.preventDefault()
      event.stopImmediatePropagation()
      return callOff()
    }
    const isModified = ctrlKey || metaKey || altKey
    const leadsOn = key === 'Enter' || (key === 'Tab' && !isModified)
    if (!leadsOn && (isModified || [...key].length !== 1)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    // The key that has opened the overlay may still be held.
    if (!leadsOn) typed.push(key)
    else if (!event.repeat) typed.push(event)
  }
  /** Signs that come by other ways than a plain key: AltGr, an input method, a panel of emoji. */
  const onInput = (event: InputEvent) => {
    if (isReplaying || isLeaving() || isCalledOff || event.inputType !== 'insertText' || !event.data) return
    event.preventDefault()
    event.stopImmediatePropagation()
    typed.push(event.data)
  }
  addEventListener('keydown', onKey, true)
  addEventListener('beforeinput', onInput, true)
  addEventListener('mousedown', onPress, true)

  /** Up to the next Enter or Tab. */
  function insertWords() {
    const end = typed.findIndex((one) => typeof one !== 'string')
    const words = typed.splice(0, end < 0 ? typed.length : end).join('')
    // Behind a button that has the focus, the caret is still in the text below.
    if (!words || !isEditableTarget(document.activeElement)) return
    isReplaying = true
    document.execCommand('insertText', false, words)
    isReplaying = false
  }
  const restAsKeys = () =>
    typed
      .splice(0)
      .map((one) => new KeyboardEvent('keydown', typeof one === 'string' ? { key: one, bubbles: true, cancelable: true } : one))
  const stop = () => {
    removeEventListener('keydown', onKey, true)
    removeEventListener('beforeinput', onInput, true)
    removeEventListener('mousedown', onPress, true)
  }
  return async function handOver() {
    // One that opens over another dialog does not have the focus yet when that has it.
    await waitWhile(() => !isInOverlay() || document.activeElement === before)
    // An overlay that did not take the focus leaves the words to the field they were typed in.
    if (!isCalledOff && !isInOverlay() && isEditableTarget(document.activeElement)) insertWords()
    const wasOpen = isInOverlay()
    while (!isCalledOff && isInOverlay() && typed.length) {
      insertWords()
      const pressed = typed.shift() as KeyboardEvent | undefined
      if (!pressed) break
      // What was found for the words is chosen only once it is shown. It may open the next overlay, for which the rest is meant.
      await nextFrame()
      const field = document.activeElement
      isReplaying = true
      const isUnused = field?.dispatchEvent(new KeyboardEvent('keydown', pressed))
      isReplaying = false
      // The browser does this only for keys that were pressed.
      if (isUnused && pressed.key === 'Tab') goToNext(pressed)
      else if (isUnused && field instanceof HTMLInputElement) field.form?.requestSubmit()
      // It makes something with a field of its own. The rest waits for that, as all that is typed from here on.
      if (isLeaving()) {
        stop()
        for (const event of restAsKeys()) document.activeElement?.dispatchEvent(event)
        return
      }
      await waitWhile(() => !isCalledOff && typed.length > 0 && (document.activeElement === field || !isInOverlay()))
    }
    stop()
    if (isCalledOff && isInOverlay()) document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', ESCAPE))
    if (isCalledOff || !wasOpen || isInOverlay() || !isEditableTarget(document.activeElement)) return
    // One of the keys has closed it, and whoever was writing behind it went on there. Many press Enter twice.
    const rest = restAsKeys()
    while (rest[0]?.key === 'Enter') rest.shift()
    if (rest.length) await giveKeys(keepKeys(true, rest), () => {})
  }
}

export function EarlyKeys() {
  useLayoutEffect(() => {
    const handOver = collectKeys()
    loading++
    return () => {
      loading--
      requestAnimationFrame(() => void handOver())
    }
  }, [])
  return null
}

export const LateDialog = ({ children }: { children: ReactNode }) => <Suspense fallback={<EarlyKeys />}>{children}</Suspense>
