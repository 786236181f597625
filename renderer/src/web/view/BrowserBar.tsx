// The controls of a site: back, forward, reload, and where it is.
import { type KeyboardEvent, type ReactNode, useRef, useState } from 'react'
import { readTypedAddress } from '../../../../shared/webAddress/addressIntents.ts'
import { searchAddress } from '../../../../shared/webAddress/searchEngines.ts'
import { api } from '../../lib/api/index.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useWebPanel } from '../../lib/stores/webPanel.ts'
import styles from './browser.module.css'
import type { Browser } from './useBrowser.ts'

interface Props {
  browser: Pick<Browser, 'address' | 'title' | 'loading' | 'can' | 'go' | 'load'>
  /** The title in place of the address, until the field is in use. */
  showTitle?: boolean
  autoFocus?: boolean
  className?: string
  children?: ReactNode
}

/** An address, or else the search for it; null when there is nothing to go to. */
export function whereTo(typed: string, engine: string): string | null {
  const text = typed.trim()
  if (!text) return null
  if (/^https?:\/\//i.test(text) && URL.canParse(text)) return new URL(text).href
  return readTypedAddress(text) ?? searchAddress(text, engine)
}

const shortForm = (address: string) => address.replace(/^https?:\/\/(www\.)?/i, '').replace(/\/$/, '')

export function BrowserBar({ browser, showTitle, autoFocus, className, children }: Props) {
  const { address, title, loading, can, go, load } = browser
  const engine = useWebPanel((state) => state.engine)
  const [typed, setTyped] = useState<string | null>(null)
  const editing = useRef(false)
  function commit() {
    if (!editing.current) return
    editing.current = false
    const to = whereTo(typed ?? '', engine)
    setTyped(null)
    if (to && to !== address) load(to)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    event.stopPropagation()
    // Leaving the field commits as well: ended first, it goes nowhere twice.
    if (event.key === 'Enter') commit()
    else {
      editing.current = false
      setTyped(null)
    }
    event.currentTarget.blur()
  }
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
      <input
        type="text"
        aria-label="Address"
        placeholder="Search or enter address"
        spellCheck={false}
        // biome-ignore lint/a11y/noAutofocus: an empty browser waits for an address
        autoFocus={autoFocus}
        value={typed ?? ((showTitle && title) || shortForm(address))}
        onMouseDown={(event) => event.stopPropagation()}
        onPointerDown={(event) => event.stopPropagation()}
        onFocus={({ currentTarget }) => {
          editing.current = true
          setTyped(address)
          requestAnimationFrame(() => currentTarget.select())
        }}
        onChange={(event) => setTyped(event.target.value)}
        onBlur={commit}
        onKeyDown={onKeyDown}
      />
      {children}
      {address && (
        <IconButton small icon="open_in_new" label="Open in your system browser" onClick={() => void api.files.openExternal(address)} />
      )}
    </div>
  )
}
