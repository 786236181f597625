// A live site on the desk, with its address in the header.
import { useEffect, useRef } from 'react'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { addBesideWidget } from '../../desk/index.ts'
import { api } from '../../lib/api/index.ts'
import { registerDeskWebview, unregisterDeskWebview } from '../../lib/guests/deskWebviews.ts'
import type { GuestPane } from '../../lib/guests/panes.ts'
import { learnSiteNotifications } from '../../lib/guests/siteNotifications.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { AgentButton, AgentRunPanel, BrowserBar, isDriven, SiteSlot, useAgentPage, useBrowser } from '../../web/index.ts'
import { attachToConnectedApp } from './attachToApp.ts'
import { useHeldPage } from './useHeldPage.ts'
import styles from './web.module.css'

export default function BrowserWidget({ widget, inline }: WidgetBodyProps) {
  const { id, content, taskId, sourceAppId } = widget
  const { editable } = usePresentation()
  const address = toHttpUrl(content)?.href ?? ''
  const held = useHeldPage(taskId, address)
  const src = held.state === 'free' ? address : ''
  /** The title that the site gave it: one that the user has written stays. */
  const given = useRef(widget.title)
  const put = (patch: { content?: string; title?: string }) => void useWidgetStore.getState().update(id, patch, { record: false })
  const guest = useRef<number | null>(null)
  const { wcId, askOpen, setAskOpen, take } = useAgentPage(`desk-${id}`, () => showOnDesk(taskId, id), { waits: true })

  const browser = useBrowser({
    surfaceId: id,
    src,
    partition: sourceAppId ? `persist:connectedapp-${sourceAppId}` : 'persist:webview-default',
    taskId,
    onNav({ url, title }) {
      learnSiteNotifications(url)
      const now = widgetById(id)
      if (!now || !editable) return
      held.allow(url)
      if (/^https?:/i.test(url) && url !== now.content) put({ content: url })
      if (title && title !== now.title && (!now.title.trim() || now.title === given.current)) {
        given.current = title
        put({ title })
      }
    },
    async onPane(pane: GuestPane | null) {
      take(pane)
      if (!pane) {
        guest.current = null
        return unregisterDeskWebview(id)
      }
      guest.current = await pane.id
      registerDeskWebview(guest.current, id, pane.element)
    },
  })
  const loadHere = useRef(browser.load)
  loadHere.current = browser.load
  useEffect(
    () =>
      api.webview.onLinkClicked(({ sourceWebContentsId, url }) => {
        if (sourceWebContentsId !== guest.current || !/^https?:/i.test(url)) return
        // Ombrix goes on in the page that it was given.
        if (isDriven(sourceWebContentsId)) return void loadHere.current(url)
        void addBesideWidget({ sourceWidgetId: id, kind: 'webview', content: url })
      }),
    [id],
  )

  const begin = (wanted: string) => {
    held.allow(wanted)
    put({ content: wanted })
  }
  const bar = src ? browser : { ...browser, load: begin, address: '' }
  return (
    <WidgetBodyFrame
      widget={widget}
      inline={inline}
      flush
      header={
        <>
          <SymbolIcon name="public" size={16} style={toneStyle('sky')} />
          <BrowserBar
            browser={bar}
            showTitle
            autoFocus={!src && editable && Date.now() - widget.createdAt < 10_000}
            engines={editable ? 'compact' : undefined}
          >
            {src && !sourceAppId && editable && (
              <IconButton small icon="add_to_home_screen" label="Add to apps" onClick={() => void attachToConnectedApp(id)} />
            )}
            {src && editable && <AgentButton open={askOpen} onToggle={setAskOpen} testId="webview-agent" icon="travel_explore" />}
          </BrowserBar>
        </>
      }
    >
      {src ? (
        <div className={styles.site}>
          <SiteSlot browser={browser} />
          <AgentRunPanel wcId={wcId} askOpen={askOpen} onCloseAsk={() => setAskOpen(false)} />
        </div>
      ) : address ? (
        held.state === 'held' && (
          <div className={styles.empty}>
            <p>{new URL(address).host} is in your own network. Others can change this desk, so it was not opened by itself.</p>
            <Button small onClick={() => held.allow()}>
              Open it
            </Button>
          </div>
        )
      ) : (
        <p className={styles.empty}>
          {content.trim() ? 'This work widget points at an address the browser cannot open.' : 'No address set.'}
        </p>
      )}
    </WidgetBodyFrame>
  )
}

async function showOnDesk(deskId: string, widgetId: string): Promise<void> {
  await useViewStore.getState().goTask(deskId)
  useWidgetStore.getState().setActive(widgetId)
}
