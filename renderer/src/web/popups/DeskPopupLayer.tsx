// Pop-ups of sites as cards over the screen's own area. The page itself stands in the layer of pop-ups and is laid over its card.
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { guestPanes } from '../../lib/guests/panes.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { toStyleLength } from '../../lib/kit/place.ts'
import { ConnectionMark } from '../view/BrowserBar.tsx'
import styles from './popups.module.css'
import { closePopup, type DeskPopup, deskPopupCardBounds, raisePopup, useDeskPopups } from './popups.ts'

interface Area {
  left: number
  top: number
  width: number
  height: number
}

/** Where screens are shown, in style lengths. */
function measureArea(): Area {
  const { left, top, width, height } = (document.querySelector('main') ?? document.body).getBoundingClientRect()
  return { left: toStyleLength(left), top: toStyleLength(top), width: toStyleLength(width), height: toStyleLength(height) }
}

function useArea(): Area {
  const [area, setArea] = useState(measureArea)
  useEffect(() => {
    const follow = () => setArea(measureArea())
    const observer = new ResizeObserver(follow)
    const main = document.querySelector('main')
    if (main) observer.observe(main)
    addEventListener('resize', follow)
    return () => {
      observer.disconnect()
      removeEventListener('resize', follow)
    }
  }, [])
  return area
}

export default function DeskPopupLayer() {
  const popups = useDeskPopups((state) => state.popups)
  const area = useArea()
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const top = useDeskPopups.getState().popups.at(-1)
      if (event.key !== 'Escape' || !top) return
      event.preventDefault()
      event.stopPropagation()
      closePopup(top.id)
    }
    addEventListener('keydown', onKey, true)
    return () => removeEventListener('keydown', onKey, true)
  }, [])
  return (
    <div data-testid="desk-popup-layer" className={styles.layer} style={area}>
      {area.width > 0 &&
        popups.map((popup, index) => <Card key={popup.id} popup={popup} index={index} isTop={index === popups.length - 1} area={area} />)}
    </div>
  )
}

function Card({ popup, index, isTop, area }: { popup: DeskPopup; index: number; isTop: boolean; area: Area }) {
  const slot = useRef<HTMLDivElement>(null)
  const { id, guest, url, title, preferredWidth: width, preferredHeight: height } = popup
  const box = deskPopupCardBounds(area, { width, height }, index)
  const host = URL.parse(url)?.host.replace(/^www\./, '') ?? ''
  useLayoutEffect(() => {
    const element = guestPanes.card(guest)?.element
    if (!element || !slot.current) return
    const { left, top, width, height } = slot.current.getBoundingClientRect()
    element.style.inset = 'auto'
    for (const [name, length] of Object.entries({ left, top, width, height })) element.style.setProperty(name, `${toStyleLength(length)}px`)
    element.style.pointerEvents = isTop ? 'auto' : 'none'
    // Unseen, it still runs: its opener may be waiting for it.
    element.style.opacity = isTop ? '1' : '0.001'
    element.style.background = 'white'
    element.style.clipPath = 'inset(0 round 0 0 var(--radius-12) var(--radius-12))'
  })
  return (
    <div
      role="dialog"
      aria-modal={isTop}
      aria-label={title || host || 'Pop-up'}
      data-testid="desk-popup-card"
      data-popup-id={id}
      data-top={isTop}
      className={styles.card}
      style={box}
      onMouseDown={() => isTop || raisePopup(id)}
    >
      <header>
        <ConnectionMark address={url} />
        <div>
          <strong data-testid="desk-popup-title">{title || host || 'Pop-up'}</strong>
          {host && <small data-testid="desk-popup-host">{host}</small>}
        </div>
        <IconButton
          small
          icon="open_in_new"
          label="Open in browser"
          data-tip="Open in your browser"
          data-testid="desk-popup-open-external"
          onMouseDown={(event) => event.stopPropagation()}
          onClick={() => void api.deskPopups.openExternal(id)}
        />
        <IconButton
          small
          icon="close"
          label="Close pop-up"
          data-tip="Close (Esc)"
          data-testid="desk-popup-close"
          onMouseDown={(event) => event.stopPropagation()}
          onClick={() => closePopup(id)}
        />
      </header>
      <div ref={slot} className={styles.slot} data-testid="desk-popup-slot">
        {isTop ? 'Loading…' : 'Click to bring this pop-up forward'}
      </div>
    </div>
  )
}
