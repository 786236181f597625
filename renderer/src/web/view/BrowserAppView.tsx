// The browser as an application of its own.
import { useEffect, useRef, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { listOpenDesks } from '../../lib/services/deskNodes.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { AgentButton } from '../agent/AgentButton.tsx'
import { AgentRunPanel } from '../agent/AgentRunPanel.tsx'
import { useAgentPage } from '../agent/useAgentPage.ts'
import { shortForm } from './AddressField.tsx'
import { BrowserView } from './BrowserView.tsx'
import styles from './browser.module.css'

const LAST = 'zv.browser.last'
const NOTICE_MS = 8000

/** Where it was left since the application was opened. What was open before that waits to be asked for. */
let leftAt = ''

function lastAddress(): string | null {
  const last = readStored(LAST)
  return typeof last === 'string' && /^https?:/i.test(last) ? last : null
}

export default function BrowserAppView() {
  const [first] = useState(leftAt)
  const shown = useRef({ url: first, title: '' })
  const [isSending, setSending] = useState(false)
  const { wcId, askOpen, setAskOpen, take } = useAgentPage('office-browser', () => useViewStore.getState().go({ kind: 'browser' }))
  const [isOpen, setOpen] = useState(first !== '')
  useEffect(
    () => () => {
      leftAt = shown.current.url
      if (leftAt) writeStored(LAST, leftAt)
    },
    [],
  )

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
    const desks = listOpenDesks(useNodeStore.getState().nodes).sort((a, b) => b.updatedAt - a.updatedAt)
    const rows = desks.map(({ id, title }) => ({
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
        autoFocus={!first}
        start={(load) => <Start onLoad={load} />}
        onPane={take}
        onNav={({ url, title }) => {
          setOpen(true)
          shown.current = { url, title: title || (url === shown.current.url ? shown.current.title : '') }
        }}
        controls={
          <>
            {isOpen && <AgentButton open={askOpen} onToggle={setAskOpen} testId="office-browser-agent" />}
            <IconButton
              small
              icon="desk"
              label="Put this page on a desk"
              disabled={isSending || !isOpen}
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

function Start({ onLoad }: { onLoad(address: string): void }) {
  const last = lastAddress()
  const goOn = last && (
    <Button icon="history" data-tip={last} onClick={() => onLoad(last)}>
      Go on at {shortForm(new URL(last).host)}
    </Button>
  )
  return (
    <EmptyState icon="public" title="Nothing is open yet" action={goOn} className={styles.start}>
      Type an address or what you are looking for into the field above.
    </EmptyState>
  )
}
