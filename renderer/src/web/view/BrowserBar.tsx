// The controls of a site: back, forward, reload, and where it is.
import type { ReactNode } from 'react'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { openAddress } from '../../lib/services/openAddress.ts'
import { SearchEngineMenu } from '../../lib/services/SearchEngineMenu.tsx'
import { AddressField, shortForm } from './AddressField.tsx'
import styles from './browser.module.css'
import type { Browser } from './useBrowser.ts'

interface Props {
  browser: Pick<Browser, 'address' | 'title' | 'loading' | 'can' | 'go' | 'load'>
  /** The title in place of the address, until the field is in use. */
  showTitle?: boolean
  autoFocus?: boolean
  /** How the choice of a search engine stands in it, if at all. */
  engines?: 'named' | 'compact'
  className?: string
  /** At its end. */
  children?: ReactNode
}

export function BrowserBar({ browser, showTitle, autoFocus, engines, className, children }: Props) {
  const { address, title, loading, can, go, load } = browser
  return (
    <div className={join(styles.bar, className)}>
      <IconButton small icon="arrow_back" label="Go back" disabled={!can.back} onClick={() => go('back')} />
      <IconButton small icon="arrow_forward" label="Go forward" disabled={!can.forward} onClick={() => go('forward')} />
      <IconButton
        small
        icon={loading ? 'close' : 'refresh'}
        label={loading ? 'Stop loading' : 'Reload'}
        onClick={() => go(loading ? 'stop' : 'reload')}
      />
      <AddressField address={address} shown={(showTitle && title) || shortForm(address)} autoFocus={autoFocus} onGo={load} />
      {engines && <SearchEngineMenu compact={engines === 'compact'} />}
      {address && <IconButton small icon="open_in_new" label="Open in your system browser" onClick={() => void openAddress(address)} />}
      {children}
    </div>
  )
}
