// Says under the bar of a browser why a page could not play its video.
import { useEffect, useState } from 'react'
import type { DrmNotice } from '../../../../bridge/families/webview.ts'
import { api } from '../../lib/api/index.ts'
import type { GuestPane } from '../../lib/guests/panes.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { openAddress } from '../../lib/services/openAddress.ts'
import styles from './browser.module.css'

/** The latest notice of the page, until it goes elsewhere. */
export function useDrmNotice(pane: GuestPane | null): [DrmNotice | null, () => void] {
  const [notice, setNotice] = useState<DrmNotice | null>(null)
  useEffect(() => {
    if (!pane) return
    let own: number | null = null
    void pane.id.then((id) => {
      own = id
    })
    const removals = [
      api.webview.onDrmNotice((told) => told.webContentsId === own && setNotice(told)),
      pane.onMove((_to, kind) => kind === 'page' && setNotice(null)),
    ]
    return () => {
      for (const remove of removals) remove()
      setNotice(null)
    }
  }, [pane])
  return [notice, () => setNotice(null)]
}

export function DrmNoticeBar({ notice: { text, url }, onDismiss }: { notice: DrmNotice; onDismiss(): void }) {
  return (
    <div className={styles.notice} role="status">
      <SymbolIcon name="lock" size={16} />
      <p>{text}</p>
      <Button small data-tip={url} onClick={() => void openAddress(url)}>
        Open in your browser
      </Button>
      <IconButton small icon="close" label="Dismiss" onClick={onDismiss} />
    </div>
  )
}
