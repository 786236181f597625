// Stands in while an overlay loads. What is typed meanwhile belongs into it, not to the screen below.
import { useLayoutEffect } from 'react'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'

const FRAMES = 30
const ESCAPE = { key: 'Escape', code: 'Escape', bubbles: true, cancelable: true }

/** Collects what is typed; `handOver` gives it to the overlay, which takes the focus within a few frames. */
function collectKeys() {
  let typed = ''
  let isCalledOff = false
  const onKey = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey } = event
    if (key === 'Escape') {
      event.preventDefault()
      event.stopImmediatePropagation()
      isCalledOff = true
      // What is typed from here on belongs to the screen again.
      return removeEventListener('keydown', onKey, true)
    }
    if (ctrlKey || metaKey || altKey || ([...key].length !== 1 && key !== 'Enter')) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (key !== 'Enter') typed += key
  }
  addEventListener('keydown', onKey, true)
  return function handOver(frames = FRAMES) {
    const isThere = document.activeElement?.closest('[data-overlay], [role="dialog"]')
    if (!isThere && frames) return void requestAnimationFrame(() => handOver(frames - 1))
    removeEventListener('keydown', onKey, true)
    if (isCalledOff) {
      if (isThere) document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', ESCAPE))
      return
    }
    // An overlay that did not take the focus leaves the words to the field they were typed in.
    if (typed && (isThere || isEditableTarget(document.activeElement))) document.execCommand('insertText', false, typed)
  }
}

export function EarlyKeys() {
  useLayoutEffect(() => {
    const handOver = collectKeys()
    return () => void requestAnimationFrame(() => handOver())
  }, [])
  return null
}
