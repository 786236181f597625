// Drawing a new wire: it starts at a widget and follows the pointer until another widget is pressed.
import { showNotice, useNoticeStore } from '../../../lib/notice/notices.ts'
import { useWidgetLinkStore } from '../../../lib/stores/wires.ts'
import { toDesk } from '../../canvas/surface.ts'
import { useWireState } from './wireState.ts'

let stopListening: (() => void) | null = null

export function startConnecting(widgetId: string): void {
  stopConnecting()
  useWireState.setState({ from: widgetId, drawn: null, selected: null })
  const hint = { text: 'Now press the work widget that it leads to. Escape calls it off.', icon: 'add_link' }
  showNotice(hint, 6000)
  const onPress = (event: PointerEvent) => {
    const target = event.target as Element
    const id = target.closest?.<HTMLElement>('[data-canvas-world] [data-widget-id]')?.dataset.widgetId
    stopConnecting()
    if (!id || id === widgetId || event.button !== 0) return
    event.preventDefault()
    event.stopPropagation()
    // The widget must not take the press for its own.
    addEventListener('click', (click) => click.stopPropagation(), { capture: true, once: true })
    const at = toDesk(event)
    const old = useWidgetLinkStore.getState().links.find((link) => link.sourceWidgetId === widgetId && link.targetWidgetId === id)
    useWireState.setState(old ? { selected: { id: old.id, at } } : { drawn: { source: widgetId, target: id, at } })
  }
  addEventListener('pointerdown', onPress, true)
  stopListening = () => {
    removeEventListener('pointerdown', onPress, true)
    useNoticeStore.getState().clear(hint)
  }
}

export const isConnecting = (): boolean => useWireState.getState().from !== null

/** True when there was one to leave. */
export function stopConnecting(): boolean {
  stopListening?.()
  stopListening = null
  if (!isConnecting()) return false
  useWireState.setState({ from: null })
  return true
}
