import { closeCommandPalette, openCommandPalette, useCommandPalette } from '../../lib/services/commandPalette.ts'

/** An editor that has a command of its own behind this key takes it first. */
export function openPaletteByKey(): () => void {
  // Loaded once the window has painted, so that the first press shows it at once.
  globalThis.requestIdleCallback?.(() => void import('./PaletteOverlay.tsx'), { timeout: 2000 })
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
