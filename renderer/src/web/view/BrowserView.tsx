// A site with its controls, as panels and screens show it.
import type { ReactNode } from 'react'
import { BrowserBar } from './BrowserBar.tsx'
import styles from './browser.module.css'
import { SiteSlot } from './SiteSlot.tsx'
import { type BrowserOptions, useBrowser } from './useBrowser.ts'

interface Props extends BrowserOptions {
  showTitle?: boolean
  autoFocus?: boolean
  /** At the end of the bar. */
  controls?: ReactNode
  /** Until there is an address. */
  start?: (load: (address: string) => void) => ReactNode
}

export function BrowserView({ showTitle, autoFocus, controls, start, ...options }: Props) {
  const browser = useBrowser(options)
  return (
    <section className={styles.view} aria-label={browser.title || 'Browser'}>
      <BrowserBar browser={browser} showTitle={showTitle} autoFocus={autoFocus} engines="named">
        {controls}
      </BrowserBar>
      {browser.address || !start ? <SiteSlot browser={browser} /> : start(browser.load)}
    </section>
  )
}
