// "Select all" in what lies over the work: outside a field the browser would mark the words of the whole window.
import type { KeyboardEvent } from 'react'
import { isEditableTarget } from '../widgetFrame/bodyHelpers.ts'

export function markAllWithin(event: KeyboardEvent<HTMLElement>): void {
  const { key, ctrlKey, metaKey, shiftKey, altKey, target, currentTarget } = event
  if (key.toLowerCase() !== 'a' || !(ctrlKey || metaKey) || shiftKey || altKey) return
  // Also of a dialog opened from here, which has marked its own.
  if (event.defaultPrevented || !currentTarget.contains(target as Node) || isEditableTarget(target)) return
  event.preventDefault()
  getSelection()?.selectAllChildren(currentTarget)
}
