// For buttons beside the work: whoever presses one by the way goes on writing where they were. What such a button opens borrows the keyboard.
import type { MouseEvent } from 'react'

/** On a card, its fields take the keyboard all the same. And what it has opened is a part of it to React, but not to the keyboard. */
export function keepFocus(event: MouseEvent): void {
  const { currentTarget, target } = event
  if (!(target instanceof Element) || !currentTarget.contains(target)) return
  if (target.closest('button, input, textarea, select')?.matches('button')) event.preventDefault()
}
