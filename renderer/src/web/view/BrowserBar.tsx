// The controls of a site: back, forward, reload, and where it is.
import type { ReactNode } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { openAddress } from '../../lib/services/openAddress.ts'
import { SearchEngineMenu } from '../../lib/services/SearchEngineMenu.tsx'
import { AddressField } from './AddressField.tsx'
import styles from './browser.module.css'
import type { Browser } from './useBrowser.ts'

interface Props {
  browser: Pick<Browser, 'field' | 'address' | 'title' | 'loading' | 'can' | 'go' | 'load'>
  /** The title that the site gives itself, beside its address and never in its place. */
  showTitle?: boolean
  autoFocus?: boolean
  /** How the choice of a search engine stands in it, if at all. */
  engines?: 'named' | 'compact'
  /** Where there is little room, and a menu has the rest. */
  isShort?: boolean
  className?: string
  /** At its end. */
  children?: ReactNode
}

export function BrowserBar({ browser, showTitle, autoFocus, engines, isShort, className, children }: Props) {
  const { field, address, title, loading, can, go, load } = browser
  return (
    <div className={join(styles.bar, className)}>
      <IconButton small icon="arrow_back" label="Go back" disabled={!can.back} onClick={() => go('back')} />
      <IconButton small icon="arrow_forward" label="Go forward" disabled={!can.forward} onClick={() => go('forward')} />
      <IconButton
        small
        icon={loading ? 'close' : 'refresh'}
        label={loading ? 'Stop loading' : 'Reload'}
        disabled={!address}
        onClick={() => go(loading ? 'stop' : 'reload')}
      />
      {showTitle && title && (
        <span className={styles.title} data-tip={title}>
          {title}
        </span>
      )}
      <div className={styles.address}>
        <ConnectionMark address={address} />
        <AddressField field={field} address={address} autoFocus={autoFocus} onGo={(to) => (to === address ? go('reload') : load(to))} />
      </div>
      {engines && <SearchEngineMenu compact={engines === 'compact'} />}
      {address && !isShort && (
        <IconButton small icon="open_in_new" label="Open in your system browser" onClick={() => void openAddress(address)} />
      )}
      {children}
    </div>
  )
}

/** Whether somebody on the way could read along. */
export function ConnectionMark({ address }: { address: string }) {
  const protocol = URL.parse(address)?.protocol
  if (protocol !== 'https:' && protocol !== 'http:') return null
  const isSafe = protocol === 'https:'
  const says = isSafe ? 'The connection is encrypted' : 'The connection is not encrypted'
  return (
    <span className={styles.mark} role="img" aria-label={says} data-tip={says}>
      <SymbolIcon name={isSafe ? 'lock' : 'info'} size={14} />
    </span>
  )
}
