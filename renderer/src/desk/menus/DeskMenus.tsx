// Answers the menus of web pages on the desk: they ask for the menu of the widget that shows them, and for what only the desk can do.
import { useEffect } from 'react'
import type { GuestMenuRequest } from '../../../../bridge/families/contextMenu.ts'
import { api } from '../../lib/api/index.ts'
import { widgetById } from '../../lib/stores/widgets.ts'
import { buildWidgetMenuContext } from './actions.ts'
import { showDeskMenu } from './openMenu.ts'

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

function showPageMenu({ x, y, selectionText = '', linkURL, srcURL, mediaType }: GuestMenuRequest) {
  const widget = widgetAt(x, y)
  if (!widget) return
  const payload = { linkURL, srcURL, mediaType }
  showDeskMenu(buildWidgetMenuContext(widget, { clientX: x, clientY: y }, { selectionText, granularity: 'browser-target', payload }))
}

export function DeskMenus() {
  useEffect(() => api.contextMenu.onWebviewContextMenu(showPageMenu), [])
  return null
}
