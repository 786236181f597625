// Pop-ups of sites as cards over the desk. The page itself stands in the layer of pop-ups and is laid over its card.
import { useEffect, useLayoutEffect, useRef } from 'react'
import { api } from '../../lib/api/index.ts'
import { guestPanes } from '../../lib/guests/panes.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { closePopup, type DeskPopup, deskPopupCardBounds, raisePopup, useDeskPopups } from './popups.ts'

export default function DeskPopupLayer() {
  const popups = useDeskPopups((state) => state.popups)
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
    <div data-testid="desk-popup-layer" style={{ position: 'fixed', inset: 0, background: 'rgb(0 0 0 / 0.4)' }}>
      {popups.map((popup, index) => (
        <Card key={popup.id} popup={popup} index={index} isTop={index === popups.length - 1} />
      ))}
    </div>
  )
}

function Card({ popup, index, isTop }: { popup: DeskPopup; index: number; isTop: boolean }) {
  const slot = useRef<HTMLDivElement>(null)
  const { id, guest, url, title, preferredWidth: width, preferredHeight: height } = popup
  const box = deskPopupCardBounds({ width: innerWidth, height: innerHeight }, { width, height }, index)
  const host = URL.canParse(url) ? new URL(url).host : ''
  useLayoutEffect(() => {
    const element = guestPanes.card(guest)?.element
    if (!element || !slot.current) return
    const { left, top, width, height } = slot.current.getBoundingClientRect()
    element.style.cssText = `position: absolute; display: block; left: ${left}px; top: ${top}px; width: ${width}px; height: ${height}px; pointer-events: ${isTop ? 'auto' : 'none'}; opacity: ${isTop ? 1 : 0.001}; background: #fff`
  })
  return (
    <div
      role="dialog"
      aria-modal={isTop}
      aria-label={title || host}
      data-testid="desk-popup-card"
      data-top={isTop}
      onMouseDown={() => isTop || raisePopup(id)}
      style={{
        position: 'absolute',
        ...box,
        display: 'grid',
        gridTemplateRows: '44px 1fr',
        background: 'var(--surface, #fff)',
        borderRadius: 12,
        overflow: 'clip',
      }}
    >
      <header style={{ display: 'flex', alignItems: 'center', gap: 8, padding: '0 12px' }}>
        <div style={{ flex: 1, overflow: 'hidden', whiteSpace: 'nowrap' }}>
          <strong>{title || host}</strong> <small>{host}</small>
        </div>
        <IconButton small icon="open_in_new" label="Open in browser" onClick={() => void api.deskPopups.openExternal(id)} />
        <IconButton small icon="close" label="Close pop-up" onClick={() => closePopup(id)} />
      </header>
      <div ref={slot} />
    </div>
  )
}
