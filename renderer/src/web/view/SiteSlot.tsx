import { guestPanes } from '../../lib/guests/panes.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { EmbeddedSite } from '../embed/EmbeddedSite.tsx'
import styles from './browser.module.css'
import { DrmNoticeBar, useDrmNotice } from './DrmNoticeBar.tsx'
import { FindBar } from './FindBar.tsx'
import type { Browser } from './useBrowser.ts'

/** Where the site appears, and what stands there when it cannot. */
export function SiteSlot({ browser: { slot, state, loading, go, page, address, finding, endFinding } }: { browser: Browser }) {
  const [notice, dismiss] = useDrmNotice(page)
  if (!guestPanes.available) {
    return (
      <div className={styles.place}>
        <EmbeddedSite address={address} />
      </div>
    )
  }
  return (
    <div className={styles.place}>
      {notice && <DrmNoticeBar notice={notice} onDismiss={dismiss} />}
      {page && finding > 0 && <FindBar page={page} asked={finding} onClose={endFinding} />}
      <div ref={slot} className={styles.slot} data-web-slot hidden={state === 'failed' || state === 'refused' || state === 'closed'} />
      {state === 'failed' && !loading && (
        <div className={styles.message}>
          <SymbolIcon name="cloud_off" size={28} />
          <strong>This page could not be loaded</strong>
          <Button small onClick={() => go('reload')}>
            Try again
          </Button>
        </div>
      )}
      {state === 'closed' && (
        <div className={styles.message}>
          <SymbolIcon name="tab_close" size={28} />
          <strong>This site has closed itself</strong>
          <Button small onClick={() => go('reload')}>
            Open it again
          </Button>
        </div>
      )}
      {state === 'refused' && (
        <div className={styles.message}>
          <SymbolIcon name="public_off" size={28} />
          <strong>This address cannot be opened here</strong>
        </div>
      )}
    </div>
  )
}
