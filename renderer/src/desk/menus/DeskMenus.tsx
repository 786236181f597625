// Menus that no frame opens: those of web pages on the desk, and those that the menu key asks for.
import { useEffect } from 'react'
import type { GuestMenuRequest } from '../../../../bridge/families/contextMenu.ts'
import { api } from '../../lib/api/index.ts'
import { deskWebviewByGuest } from '../../lib/guests/deskWebviews.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { canvasBox, toDesk } from '../canvas/surface.ts'
import { frameElement } from '../frame/frameElements.ts'
import { frameMenuHooks, insertTargetOf, selectionAround } from '../frame/frameMenu.ts'
import { buildWidgetMenuContext } from './actions.ts'
import { openCanvasMenu, openSelectionMenu, openWidgetMenu, showDeskMenu } from './openMenu.ts'

const WEB = '[data-web-for]'

/** The widget whose page stands under a point of the window. */
function widgetAt(x: number, y: number) {
  const pages = [...document.querySelectorAll<HTMLElement>(WEB)]
  const page = pages.find((one) => {
    const box = one.getBoundingClientRect()
    return x >= box.left && x <= box.right && y >= box.top && y <= box.bottom
  })
  return widgetById(page?.dataset.webFor ?? '')
}

function showPageMenu({ webContentsId, x, y, selectionText = '', linkURL, srcURL, mediaType }: GuestMenuRequest) {
  const widget = widgetById(deskWebviewByGuest(webContentsId)?.widgetId ?? '') ?? widgetAt(x, y)
  if (!widget) return
  const payload = { linkURL, srcURL, mediaType }
  showDeskMenu(buildWidgetMenuContext(widget, { clientX: x, clientY: y }, { selectionText, granularity: 'browser-target', payload }))
}

/**
 * The menu key belongs to what has the keyboard: with nothing focused, that is the active widget or the desk itself.
 * The browser then names whatever stands in the window's corner, and no button.
 */
function onMenuKey(event: MouseEvent) {
  if (event.button >= 0 || (document.activeElement && document.activeElement !== document.body)) return
  event.preventDefault()
  event.stopPropagation()
  const { activeWidgetId, selectedIds } = useWidgetStore.getState()
  const id = activeWidgetId ?? selectedIds.find(frameElement) ?? ''
  const widget = widgetById(id)
  const box = frameElement(id)?.getBoundingClientRect()
  if (widget && box) {
    const at = { clientX: Math.max(0, box.left) + 40, clientY: Math.max(0, box.top) + 40 }
    const selected = selectionAround(widget.id)
    return selected ? openSelectionMenu(selected, at) : openWidgetMenu(widget, at, frameMenuHooks(widget, insertTargetOf(widget.id)))
  }
  const { left, top, width, height } = canvasBox()
  const at = { clientX: left + width / 2, clientY: top + height / 3 }
  if (width) openCanvasMenu({ ...at, ...toDesk(at) })
}

export function DeskMenus() {
  useEffect(() => api.contextMenu.onWebviewContextMenu(showPageMenu), [])
  useEffect(() => {
    addEventListener('contextmenu', onMenuKey, true)
    return () => removeEventListener('contextmenu', onMenuKey, true)
  }, [])
  return null
}
