// Enter in the search field above a list takes what was found first.
import type { KeyboardEvent } from 'react'

/** The list is made of buttons, in the same parent as the field. Before anything is sought nothing counts as found. */
export function takeFirst(event: KeyboardEvent<HTMLInputElement>): void {
  const field = event.currentTarget
  if (event.key !== 'Enter' || event.repeat || event.nativeEvent.isComposing || !field.value.trim()) return
  event.preventDefault()
  field.parentElement?.querySelector<HTMLElement>(':scope > input ~ * button:not([role], :disabled)')?.click()
}
