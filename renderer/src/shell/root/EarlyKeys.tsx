// Stands in while an overlay loads. What is typed meanwhile belongs into it, not to the screen below.
import { useLayoutEffect } from 'react'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'

const FRAMES = 30

/** Collects what is typed; `handOver` gives it to the overlay, which takes the focus within a few frames. */
function collectKeys() {
  let typed = ''
  const onKey = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey } = event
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
