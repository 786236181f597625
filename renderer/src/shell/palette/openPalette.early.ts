import { closeCommandPalette, openCommandPalette, useCommandPalette } from '../../lib/services/commandPalette.ts'

const isItsKey = ({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent) =>
  key.toLowerCase() === 'k' && (ctrlKey || metaKey) && !altKey && !shiftKey

/** Many fields keep all keys from the editor or desk that they stand in. This one is for neither. A dialog may keep it. */
function letThrough(event: KeyboardEvent) {
  const isInDialog = event.target instanceof Element && event.target.closest('[role="dialog"]')
  if (isItsKey(event) && !isInDialog) event.stopPropagation = () => {}
}

/** An editor that has a command of its own behind this key takes it first. */
export function openPaletteByKey(): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    if (!isItsKey(event) || event.defaultPrevented) return
    event.preventDefault()
    if (useCommandPalette.getState().open) closeCommandPalette()
    else openCommandPalette()
  }
  addEventListener('keydown', letThrough, true)
  addEventListener('keydown', onKeyDown)
  addEventListener('zv:open-command-palette', openCommandPalette)
  return () => {
    removeEventListener('keydown', letThrough, true)
    removeEventListener('keydown', onKeyDown)
    removeEventListener('zv:open-command-palette', openCommandPalette)
  }
}
