// Fields on a canvas keep their keys to themselves, so that no letter becomes a command. The window's own keys work from there all the same.
import { api } from '../api/index.ts'
import { isEditableTarget } from '../widgetFrame/bodyHelpers.ts'

/** Palette, settings, list of keys, new chat: with Ctrl or Command alone. */
const WINDOW_KEYS = /^[k,/o]$/i

export function takeKeysFromFields(): () => void {
  let awaited: KeyboardEvent | null = null
  const onBegin = (event: KeyboardEvent) => {
    const held = api.platform === 'darwin' ? event.metaKey : event.ctrlKey
    if (!held || event.altKey || event.shiftKey || !WINDOW_KEYS.test(event.key) || !isEditableTarget(event.target)) return
    awaited = event
    setTimeout(() => {
      // It has come through, or the field has a use of its own for it.
      if (awaited !== event || event.defaultPrevented) return
      awaited = null
      // Not at the body: editors take what comes there for their own field, and it would go round for ever.
      document.documentElement.dispatchEvent(new KeyboardEvent('keydown', event))
    })
  }
  const onArrival = (event: KeyboardEvent) => {
    if (awaited === event) awaited = null
  }
  addEventListener('keydown', onBegin, true)
  addEventListener('keydown', onArrival)
  return () => {
    removeEventListener('keydown', onBegin, true)
    removeEventListener('keydown', onArrival)
  }
}
