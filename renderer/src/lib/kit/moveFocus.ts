// Arrow keys in a row or column of controls of which only one is a stop for the Tab key.
import type { KeyboardEvent } from 'react'

const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }

/** Moves the focus among the enabled elements that match; true when it did. */
export function moveFocus(event: KeyboardEvent<HTMLElement>, selector: string): boolean {
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>(selector)].filter(
    (item) => !item.matches(':disabled, [aria-disabled="true"]'),
  )
  const at = items.indexOf(document.activeElement as HTMLElement)
  const step = steps[event.key]
  // From elsewhere, such as the field above a list, up leads to the last one.
  const from = at < 0 && step === -1 ? 0 : at
  const next = step ? (from + step + items.length) % items.length : event.key === 'Home' ? 0 : event.key === 'End' ? items.length - 1 : -1
  if (event.ctrlKey || event.metaKey || event.altKey || next < 0 || !items[next]) return false
  event.preventDefault()
  items[next].focus()
  return true
}
