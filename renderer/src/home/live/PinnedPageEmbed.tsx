// One web page that stays open.
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { SiteSlot, useBrowser } from '../../web/index.ts'
import { normalizeShortcutUrl } from '../shortcuts/shortcuts.ts'
import { EmbedEmptyState, LiveCard } from './EmbedEmptyState.tsx'
import styles from './live.module.css'

function Page({ address }: { address: string }) {
  const browser = useBrowser({ surfaceId: `home-page-${address}`, src: address, partition: 'persist:webview-default' })
  return <SiteSlot browser={browser} />
}

export function PinnedPageEmbed({ url, onChoose }: { url: string | null; onChoose?: () => unknown }) {
  const { editable } = usePresentation()
  // Other kinds of addresses reach no page.
  const address = url && normalizeShortcutUrl(url)
  if (!address) {
    const hint = 'Pin a page to keep it in front of you.'
    return <EmbedEmptyState icon="public" title="No page pinned" hint={hint} action="Pin a page" onChoose={onChoose} />
  }
  return (
    <LiveCard>
      <header className={styles.head}>
        <SymbolIcon name="public" size={16} />
        <b data-tip={address}>{address.replace(/^https?:\/\//, '')}</b>
        {onChoose && (
          <Button small tone="plain" data-tip="Pin a different page" onClick={onChoose}>
            Change
          </Button>
        )}
      </header>
      {/* A preview of the card opens no page. */}
      <div className={styles.body}>{editable && <Page key={address} address={address} />}</div>
    </LiveCard>
  )
}
