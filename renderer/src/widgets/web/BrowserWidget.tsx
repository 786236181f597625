// A live site on the desk, with its address in the header.
import { useEffect, useRef } from 'react'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { WAITS_TO_BE_OPENED } from '../../../../shared/webAddress/waitingPage.ts'
import { activateWidget, addBesideWidget } from '../../desk/index.ts'
import { api } from '../../lib/api/index.ts'
import { registerDeskWebview, unregisterDeskWebview } from '../../lib/guests/deskWebviews.ts'
import type { GuestPane } from '../../lib/guests/panes.ts'
import { learnSiteNotifications } from '../../lib/guests/siteNotifications.ts'
import { SiteIcon } from '../../lib/icons/SiteIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { canOthersChange } from '../../lib/services/othersOnDesk.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { AgentButton, AgentRunPanel, BrowserBar, isDriven, SiteSlot, useAgentPage, useBrowser } from '../../web/index.ts'
import { RenameField } from '../text/RenameField.tsx'
import { useHeldPage } from './useHeldPage.ts'
import styles from './web.module.css'

/**
 * The title that the site itself gave last, kept in the record as tables keep their view there: a name that its user has written is another
 * one, and stays, also in a copy and on other computers.
 */
function siteTitleOf({ layout }: Widget): string | null {
  const stored = parseJson(layout ?? '')
  return isObject(stored) && typeof stored.siteTitle === 'string' ? stored.siteTitle : null
}

export default function BrowserWidget({ widget, inline }: WidgetBodyProps) {
  const { id, content, taskId, sourceAppId } = widget
  const { editable } = usePresentation()
  const address = toHttpUrl(content)?.href ?? ''
  const held = useHeldPage(taskId, address)
  const isFromAgent = widget.mode === WAITS_TO_BE_OPENED
  const src = held.state === 'free' && !isFromAgent ? address : ''
  /** Of a widget that has not noted a title yet: it came with this one. */
  const first = useRef(widget.title)
  const put = (patch: { content?: string; title?: string; layout?: string; mode?: null }) =>
    void useWidgetStore.getState().update(id, patch, { record: false })
  const guest = useRef<number | null>(null)
  const { wcId, askOpen, setAskOpen, take } = useAgentPage(`desk-${id}`, () => showOnDesk(taskId, id), { waits: true })

  const browser = useBrowser({
    surfaceId: id,
    src,
    partition: sourceAppId ? `persist:connectedapp-${sourceAppId}` : 'persist:webview-default',
    taskId,
    staysOutside: canOthersChange(taskId),
    onNav({ url, title, isPassing }) {
      if (isPassing) return
      learnSiteNotifications(url)
      const now = widgetById(id)
      if (!now || !editable) return
      held.allow(url)
      if (/^https?:/i.test(url) && url !== now.content) put({ content: url })
      if (!title) return
      const given = siteTitleOf(now)
      const isNamed = !!now.title.trim() && now.title !== (given ?? first.current) && now.title !== title
      if (isNamed ? given !== null : given === title && now.title === title) return
      put({ ...(!isNamed && { title }), layout: JSON.stringify({ siteTitle: title }) })
    },
    async onPane(pane: GuestPane | null) {
      take(pane)
      if (!pane) {
        guest.current = null
        return unregisterDeskWebview(id)
      }
      const opened = await pane.id
      guest.current = opened
      registerDeskWebview(opened, id, pane.element)
      pane.onHeld(async (inner) => {
        // The address waits in its place, as one does that was put here.
        await useWidgetStore.getState().update(id, { content: inner }, { record: false })
        pane.element.remove()
      })
      pane.on('pressed', () => {
        if (guest.current === opened && !isDriven(opened)) void activateWidget(id)
      })
    },
  })
  const loadHere = useRef(browser.load)
  loadHere.current = browser.load
  useEffect(
    () =>
      api.webview.onLinkClicked(({ sourceWebContentsId, url, inBackground }) => {
        if (sourceWebContentsId !== guest.current || !/^https?:/i.test(url)) return
        // Ombrix goes on in the page that it was given.
        if (isDriven(sourceWebContentsId)) return void loadHere.current(url)
        // As large as the site that it comes from: several of them stay within reach.
        const source = widgetById(id)
        const size = source && { width: source.width, height: source.height }
        void addBesideWidget({ sourceWidgetId: id, kind: 'webview', content: url, ...size, inBackground })
      }),
    [id],
  )

  const begin = (wanted: string) => {
    held.allow(wanted)
    put({ content: wanted, ...(isFromAgent && { mode: null }) })
  }
  const bar = src ? browser : { ...browser, load: begin, address: '' }
  return (
    <WidgetBodyFrame
      widget={widget}
      inline={inline}
      flush
      header={
        <>
          <span className={styles.icon} style={toneStyle('sky')}>
            <SiteIcon address={src} size={16} glyph="public" />
          </span>
          <RenameField widget={widget} />
          <BrowserBar
            browser={bar}
            isShort
            autoFocus={!address && editable && Date.now() - widget.createdAt < 10_000}
            engines={editable && !src ? 'compact' : undefined}
          >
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
      ) : address && isFromAgent ? (
        <div className={styles.empty}>
          <p>An outside agent put this page here. Its address can carry words away, so it was not opened by itself.</p>
          <p>{address}</p>
          <Button small onClick={() => begin(address)}>
            Open this page
          </Button>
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
