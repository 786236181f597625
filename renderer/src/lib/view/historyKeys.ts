// Back and forward by keys and by the side buttons of a mouse, for the whole window.
import { api } from '../api/index.ts'
import { leaveField } from '../kit/leaveField.ts'
import { useViewStore } from './viewStore.ts'

/** Where letters and arrow keys belong to the text. */
export function isTextEntry(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false
  if (target.isContentEditable || target instanceof HTMLTextAreaElement || target instanceof HTMLSelectElement) return true
  return target instanceof HTMLInputElement && !/^(button|checkbox|color|file|image|radio|range|reset|submit)$/.test(target.type)
}

const onMac = api.platform === 'darwin'
export const historyKeys = onMac ? { back: '⌘←', forward: '⌘→' } : { back: 'Alt+←', forward: 'Alt+→' }

export function listenForHistoryKeys(): () => void {
  const step = (event: Event, direction: 'back' | 'forward') => {
    event.preventDefault()
    // The pointer may still lie over the field that was written in.
    leaveField(document.body)
    useViewStore.getState()[direction]()
  }
  const onKey = (event: KeyboardEvent) => {
    // Elsewhere than on a Mac the system often takes the meta key with an arrow for itself.
    const held = event.metaKey ? !event.altKey : event.altKey && !onMac
    if (!held || event.ctrlKey || event.shiftKey || event.defaultPrevented || isTextEntry(event.target)) return
    if (event.key === 'ArrowLeft') step(event, 'back')
    if (event.key === 'ArrowRight') step(event, 'forward')
  }
  const onButton = (event: MouseEvent) => {
    if (event.button === 3) step(event, 'back')
    if (event.button === 4) step(event, 'forward')
  }
  addEventListener('keydown', onKey)
  addEventListener('mouseup', onButton)
  return () => {
    removeEventListener('keydown', onKey)
    removeEventListener('mouseup', onButton)
  }
}
