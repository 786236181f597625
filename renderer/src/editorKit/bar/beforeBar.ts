// Where the hand was before it came to the bar or the tools of an editor. What is pressed after them is not for one of their other controls.
import type { FocusEvent, KeyboardEvent } from 'react'

/** What opens below a control of the bar belongs to it, and a dialog is gone when the keyboard comes from there. */
const BESIDE_WORK = '[data-bar], [data-anchored-popover], [role="menu"], [aria-modal="true"]'
const SHELL = '[data-office-shell]'
let before: Element | null = null

export function rememberBeforeBar({ relatedTarget }: FocusEvent): void {
  if (relatedTarget && !relatedTarget.closest(BESIDE_WORK)) before = relatedTarget
}

/** For a field that takes the focus from there. */
export const placeBefore = (from: Element | null): Element | null => (from?.closest('[data-bar]') ? before : from)

/** Back to the work of the same editor, if the keyboard came from there. */
export function leaveBar(control: Element): boolean {
  if (!(before instanceof HTMLElement) || !control.closest(SHELL)?.contains(before)) return false
  before.focus({ preventScroll: true })
  return true
}

/** F6 leads from the work to the tabs of the bar, to the tools, and back: in lists and tables Tab belongs to the text. */
export function walkByF6(event: KeyboardEvent<HTMLElement>): boolean {
  const { key, shiftKey, ctrlKey, altKey, metaKey, target, currentTarget: shell } = event
  if (key !== 'F6' || ctrlKey || altKey || metaKey || event.defaultPrevented || !shell.contains(target as Element)) return false
  event.preventDefault()
  const bars = [...shell.querySelectorAll('[data-bar]')].filter((bar) => bar.closest(SHELL) === shell)
  const stops = [null, ...bars]
  const at = Math.max(
    0,
    stops.findIndex((bar) => bar?.contains(target as Element)),
  )
  const next = stops.at((at + (shiftKey ? -1 : 1)) % stops.length)
  if (next) next.querySelector<HTMLElement>('[tabindex="0"]')?.focus()
  else leaveBar(target as Element)
  return true
}
