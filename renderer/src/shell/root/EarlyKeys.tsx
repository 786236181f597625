// Stands in while an overlay loads. What is typed meanwhile belongs into it, not to the screen below.
import { useLayoutEffect } from 'react'

/** The overlay takes the focus within a few frames. */
function handOver(text: string, frames: number) {
  const focused = document.activeElement
  if (focused?.closest('[data-overlay], [role="dialog"]')) document.execCommand('insertText', false, text)
  else if (frames) requestAnimationFrame(() => handOver(text, frames - 1))
}

export function EarlyKeys() {
  useLayoutEffect(() => {
    let typed = ''
    const onKey = (event: KeyboardEvent) => {
      const { key, ctrlKey, metaKey, altKey } = event
      if (ctrlKey || metaKey || altKey || ([...key].length !== 1 && key !== 'Enter')) return
      event.preventDefault()
      event.stopImmediatePropagation()
      if (key !== 'Enter') typed += key
    }
    addEventListener('keydown', onKey, true)
    return () => {
      removeEventListener('keydown', onKey, true)
      if (typed) requestAnimationFrame(() => handOver(typed, 30))
    }
  }, [])
  return null
}
