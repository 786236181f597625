import { api } from '../api/index.ts'
import { closeShortcuts, openShortcuts, useShortcutsOverlay } from './overlay.ts'

/** An editor that has commands of its own behind this key takes it first. */
export function openShortcutsByKey(): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    const held = api.platform === 'darwin' ? event.metaKey : event.ctrlKey
    if (!held || event.altKey || event.defaultPrevented || event.key !== '/') return
    event.preventDefault()
    if (useShortcutsOverlay.getState().open) closeShortcuts()
    else openShortcuts()
  }
  addEventListener('keydown', onKeyDown)
  return () => removeEventListener('keydown', onKeyDown)
}
