// The browser as an application of its own.
import { useEffect, useRef, useState } from 'react'
import { findSearchEngine } from '../../../../shared/webAddress/searchEngines.ts'
import { api } from '../../lib/api/index.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWebPanel } from '../../lib/stores/webPanel.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { AgentButton } from '../agent/AgentButton.tsx'
import { AgentRunPanel } from '../agent/AgentRunPanel.tsx'
import { useAgentPage } from '../agent/useAgentPage.ts'
import { BrowserView } from './BrowserView.tsx'
import styles from './browser.module.css'

const LAST = 'zv.browser.last'
const MOST_DESKS = 40
const NOTICE_MS = 8000

function firstAddress(): string {
  const last = readStored(LAST)
  if (typeof last === 'string' && /^https?:/i.test(last)) return last
  return new URL('/', findSearchEngine(useWebPanel.getState().engine).results).href
}

export default function BrowserAppView() {
  const [first] = useState(firstAddress)
  const shown = useRef({ url: first, title: '' })
  const [isSending, setSending] = useState(false)
  const { wcId, askOpen, setAskOpen, take } = useAgentPage('office-browser', () => useViewStore.getState().go({ kind: 'browser' }))
  useEffect(() => () => writeStored(LAST, shown.current.url), [])

  async function send(taskId: string, deskTitle: string) {
    const { url, title } = shown.current
    const kind = findWidgetKind('webview')
    setSending(true)
    try {
      const size = { width: kind?.defaultWidth ?? 560, height: kind?.defaultHeight ?? 400 }
      await api.widgets.create({ taskId, kind: 'webview', title: title || url, content: url, ...size })
      const action = { label: 'Open', run: () => useViewStore.getState().goTask(taskId) }
      showNotice({ text: `Sent to ${deskTitle || 'the desk'}`, icon: 'desk', action }, NOTICE_MS)
      const { deskId, loadForTask } = useWidgetStore.getState()
      if (deskId === taskId) await loadForTask(taskId, { refresh: true })
    } catch {
      showNotice({ text: 'Could not send that page to the desk.', icon: 'warning' }, NOTICE_MS)
    }
    setSending(false)
  }

  function chooseDesk(button: Element) {
    const desks = useNodeStore.getState().nodes.filter(({ kind, archived }) => kind === 'task' && !archived)
    const rows = desks.slice(0, MOST_DESKS).map(({ id, title }) => ({
      label: title || 'Untitled desk',
      icon: 'desk',
      onClick: () => void send(id, title),
    }))
    openMenu(button, rows.length ? rows : [{ label: 'No desks yet.', disabled: true }], { label: 'Put this page on…' })
  }

  return (
    <div className={styles.app}>
      <BrowserView
        surfaceId="office-browser"
        src={first}
        partition="persist:ombrix-browser"
        linkClicks="navigate"
        showTitle
        onPane={take}
        onNav={({ url, title }) => {
          shown.current = { url, title: title || (url === shown.current.url ? shown.current.title : '') }
        }}
        controls={
          <>
            <AgentButton open={askOpen} onToggle={setAskOpen} testId="office-browser-agent" />
            <IconButton
              small
              icon="desk"
              label="Put this page on a desk"
              disabled={isSending}
              data-testid="office-browser-send"
              onClick={(event) => chooseDesk(event.currentTarget)}
            />
          </>
        }
      />
      <AgentRunPanel wcId={wcId} askOpen={askOpen} onCloseAsk={() => setAskOpen(false)} />
    </div>
  )
}
