// For buttons beside the work: whoever presses one by the way goes on writing where they were. What such a button opens borrows the keyboard.
import type { MouseEvent } from 'react'

/** On a card, its fields take the keyboard all the same. */
export function keepFocus(event: MouseEvent): void {
  if (event.target instanceof Element && event.target.closest('button, input, textarea, select')?.matches('button')) event.preventDefault()
}
