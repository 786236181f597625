// A browser that slides in over the right of the window, for links that somebody else opened: the screen below stays as it is.
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { chooseNewWidgetSpot } from '../../lib/deskGeometry/newWidget.ts'
import type { GuestPane } from '../../lib/guests/panes.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWebPanel } from '../../lib/stores/webPanel.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { AgentButton } from '../agent/AgentButton.tsx'
import { AgentRunPanel } from '../agent/AgentRunPanel.tsx'
import { stopRunsOn, useAgentPage } from '../agent/useAgentPage.ts'
import { handOver } from '../layer/webLayer.ts'
import { BrowserView } from '../view/BrowserView.tsx'
import styles from './panel.module.css'

/** As that of the browsers on desks. */
const SESSION = 'persist:webview-default'

export default function WebSidePanel() {
  const { url, expanded, close, toggleExpanded } = useWebPanel()
  const address = toHttpUrl(url)?.href ?? ''
  const deskId = useNodeStore((state) => state.activeTaskId)
  const panel = useRef<HTMLElement>(null)
  const shown = useRef({ url: address, title: '' })
  const page = useRef<GuestPane | null>(null)
  const place = useMainArea(expanded)
  const { wcId, askOpen, setAskOpen, take } = useAgentPage('web-panel', () => {})
  // The page ends with the panel.
  useEffect(() => () => stopRunsOn(wcId), [wcId])

  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      // Whoever writes calls off what they write, and not the page.
      if (
        event.key !== 'Escape' ||
        event.defaultPrevented ||
        isEditableTarget(event.target) ||
        document.querySelector('[aria-modal="true"], [role="menu"]')
      )
        return
      event.preventDefault()
      if (useWebPanel.getState().expanded) toggleExpanded()
      else close()
    }
    addEventListener('keydown', onKey)
    return () => removeEventListener('keydown', onKey)
  }, [close, toggleExpanded])

  // Whoever goes elsewhere wants to see that place, which lies below.
  useEffect(
    () =>
      useViewStore.subscribe(({ view }, before) => {
        if (view !== before.view && useWebPanel.getState().expanded) toggleExpanded()
      }),
    [toggleExpanded],
  )

  async function sendToDesk() {
    if (!deskId) return
    const { url: content, title } = shown.current
    const kind = findWidgetKind('webview')
    const size = { width: kind?.defaultWidth ?? 560, height: kind?.defaultHeight ?? 400 }
    await useViewStore.getState().goTask(deskId)
    const spot = chooseNewWidgetSpot(size.width, size.height, 'webview')
    const name = title || new URL(content).hostname.replace(/^www\./, '')
    // The page itself goes there, with all that was done in it.
    if (page.current) handOver(page.current, content, SESSION)
    const made = await useWidgetStore.getState().create({ taskId: deskId, kind: 'webview', title: name, content, ...spot, ...size })
    useWidgetStore.getState().setActive(made.id)
    close()
  }
  if (!address) return null
  return (
    <aside ref={panel} className={join(styles.panel, expanded && styles.whole)} style={place} data-testid="web-panel" aria-label="Web">
      <BrowserView
        surfaceId="web-panel"
        src={address}
        partition={SESSION}
        linkClicks="navigate"
        showTitle={expanded}
        onNav={(navigation) => {
          shown.current = navigation
        }}
        onPane={(pane) => {
          page.current = pane
          take(pane)
        }}
        controls={
          <>
            <AgentButton open={askOpen} onToggle={setAskOpen} testId="web-panel-agent" />
            {deskId && (
              <IconButton
                small
                icon="desk"
                label="Send this page to your desk"
                data-testid="web-panel-send-to-desk"
                onClick={() => void sendToDesk()}
              />
            )}
            <IconButton
              small
              icon={expanded ? 'fullscreen_exit' : 'fullscreen'}
              label={expanded ? 'Back to the side panel (Esc)' : 'Full screen'}
              data-testid="web-panel-expand"
              onClick={toggleExpanded}
            />
            <IconButton small icon="close" label="Close" data-testid="web-panel-close" onClick={close} />
          </>
        }
      />
      <AgentRunPanel wcId={wcId} askOpen={askOpen} onCloseAsk={() => setAskOpen(false)} />
    </aside>
  )
}

type Place = { top: number; left: number; width: number; height: number } | { right: number }
const LEAST = 320
/** It may lie over the screen. */
const SIDEBAR = '[data-testid="desk-sidebar"], [data-testid="desk-sidebar-collapsed"]'
const BESIDE_SIDEBAR = 6
const WITHIN_MAIN = 6

/** Where the screen is, beside the sidebar, or where it ends: the assistant may stand there. It is measured when one of them changes. */
function useMainArea(expanded: boolean): Place | undefined {
  const [place, setPlace] = useState<Place>()
  useLayoutEffect(() => {
    const main = document.querySelector('main')
    if (!main) return setPlace(undefined)
    const sidebar = document.querySelector(SIDEBAR)
    const measure = () => {
      const { left, top, right, width, height } = main.getBoundingClientRect()
      const scale = width / main.offsetWidth || 1
      if (!expanded) return setPlace({ right: (innerWidth - right) / scale + WITHIN_MAIN })
      const beside = sidebar?.getBoundingClientRect().width ? sidebar.getBoundingClientRect().right + BESIDE_SIDEBAR : left
      const from = Math.min(Math.max(left, beside), right - LEAST)
      setPlace({ top: top / scale, left: from / scale, width: (right - from) / scale, height: height / scale })
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(main)
    if (sidebar) observer.observe(sidebar)
    return () => observer.disconnect()
  }, [expanded])
  return place
}
