import { closeCommandPalette, openCommandPalette, useCommandPalette } from '../../lib/services/commandPalette.ts'

/** An editor that has a command of its own behind this key takes it first. */
export function openPaletteByKey(): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey, shiftKey, defaultPrevented } = event
    if (key.toLowerCase() !== 'k' || !(ctrlKey || metaKey) || altKey || shiftKey || defaultPrevented) return
    event.preventDefault()
    if (useCommandPalette.getState().open) closeCommandPalette()
    else openCommandPalette()
  }
  addEventListener('keydown', onKeyDown)
  addEventListener('zv:open-command-palette', openCommandPalette)
  return () => {
    removeEventListener('keydown', onKeyDown)
    removeEventListener('zv:open-command-palette', openCommandPalette)
  }
}
