import type { KeyboardEvent } from 'react'

/** Whoever has typed what to find goes on typing what takes its place. The buttons between the two fields lie on the way back. */
export function tabToReplacement(event: KeyboardEvent): boolean {
  if (event.key !== 'Tab' || event.shiftKey || !(event.target instanceof Element)) return false
  const [find, replacement] = event.target.closest('search, section')?.querySelectorAll<HTMLInputElement>('input.zv-field') ?? []
  if (event.target !== find || !replacement) return false
  event.preventDefault()
  replacement.focus()
  return true
}
