// The rulers of a page. Their handles move the margins.
import { type PointerEvent, useRef } from 'react'
import { type DocPageSetup, type PageMargins, PIXELS_PER_INCH, pageGeometry } from '../../../../shared/writing/pageSetup.ts'
import { cancelByEscape } from '../../lib/kit/cancelByEscape.ts'
import styles from './Rulers.module.css'

interface RulersProps {
  page: DocPageSetup
  /** As large as the page is drawn. */
  zoom: number
  /** The margins while one is being moved. */
  live: PageMargins | null
  onLive: (margins: PageMargins | null) => void
  onChange: (margins: PageMargins) => void
}

type Side = keyof PageMargins
const STEP = 6
/** The room above the first page, which is there at every size. */
const PAGE_TOP = 24
const LEAST_TEXT = 96
const OPPOSITE: Readonly<Record<Side, Side>> = { left: 'right', right: 'left', top: 'bottom', bottom: 'top' }
const inches = (value: number) => String(Math.round(value * 100) / 100)

export function Rulers({ page, zoom, live, onLive, onChange }: RulersProps) {
  const across = useRef<HTMLDivElement>(null)
  const down = useRef<HTMLDivElement>(null)
  const margins = live ?? page.margin
  const geometry = pageGeometry(page, margins)
  const { width, height } = geometry

  const startMarginDrag = (side: Side) => (event: PointerEvent<HTMLElement>) => {
    const isAcross = side === 'left' || side === 'right'
    const ruler = (isAcross ? across : down).current
    if (!ruler || event.button !== 0) return
    event.preventDefault()
    const handle = event.currentTarget
    handle.setPointerCapture(event.pointerId)
    const rect = ruler.getBoundingClientRect()
    const scale = rect.width / (ruler.offsetWidth || 1) || 1
    const most = (isAcross ? width : height) - geometry[OPPOSITE[side]] - LEAST_TEXT
    let next: PageMargins | null = null
    const onMove = ({ clientX, clientY }: globalThis.PointerEvent) => {
      const distance = { left: clientX - rect.left, right: rect.right - clientX, top: clientY - rect.top, bottom: rect.bottom - clientY }[
        side
      ]
      const pixels = Math.round(Math.max(0, Math.min(distance / scale, most)) / STEP) * STEP
      next = { ...margins, [side]: pixels / PIXELS_PER_INCH }
      onLive(next)
    }
    const onEnd = ({ type }: globalThis.PointerEvent) => {
      handle.removeEventListener('pointermove', onMove)
      handle.removeEventListener('pointerup', onEnd)
      handle.removeEventListener('pointercancel', onEnd)
      if (next && type === 'pointerup') onChange(next)
      onLive(null)
    }
    handle.addEventListener('pointermove', onMove)
    handle.addEventListener('pointerup', onEnd)
    handle.addEventListener('pointercancel', onEnd)
    cancelByEscape(handle)
  }
  const handle = (side: Side, name: string, place: React.CSSProperties) => (
    <i
      className={styles.handle}
      style={place}
      data-tip={`${name} margin ${inches(margins[side])}"`}
      onPointerDown={startMarginDrag(side)}
    />
  )
  const ticks = (length: number, numbered: boolean) =>
    Array.from({ length: Math.floor(length / PIXELS_PER_INCH) + 1 }, (_, inch) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a tick is its inch
      <span key={inch} style={numbered ? { left: inch * PIXELS_PER_INCH } : { top: inch * PIXELS_PER_INCH }}>
        {numbered && inch > 0 && inch}
      </span>
    ))
  return (
    <>
      <div ref={across} className={styles.across} style={{ width, zoom }}>
        <b style={{ left: 0, width: geometry.left }} />
        <b style={{ right: 0, width: geometry.right }} />
        {ticks(width, true)}
        {handle('left', 'Left', { left: geometry.left })}
        {handle('right', 'Right', { left: width - geometry.right })}
      </div>
      <div className={styles.beside} style={{ width, zoom }}>
        <div ref={down} className={styles.down} style={{ height, top: PAGE_TOP / zoom }}>
          <b style={{ top: 0, height: geometry.top }} />
          <b style={{ bottom: 0, height: geometry.bottom }} />
          {ticks(height, false)}
          {handle('top', 'Top', { top: geometry.top })}
          {handle('bottom', 'Bottom', { top: height - geometry.bottom })}
        </div>
      </div>
    </>
  )
}
