// Rulers along the page. A guide is dragged out of them.
import { type PointerEvent, useState } from 'react'
import { follow } from '../../elements/index.ts'
import styles from './page.module.css'

interface RulersProps {
  width: number
  height: number
  /** Pixels of the screen for one of the page. */
  scale: number
  size?: number
  /** What lies to the left of the page and belongs to it: the ruler stands beside that. */
  before?: number
  onAddGuide?: ((axis: 'v' | 'h', position: number) => void) | undefined
}

const STEPS = [10, 20, 50, 100, 200, 500, 1000]
const LEAST_STEP = 50

export function tickSteps(scale: number): { major: number; minor: number } {
  const major = STEPS.find((step) => step * scale >= LEAST_STEP) ?? 1000
  return { major, minor: major / 2 }
}

const LONG = 0.35
const SHORT = 0.6

export function DesignRulers({ width, height, scale, size = 18, before = 0, onAddGuide }: RulersProps) {
  const [live, setLive] = useState<{ axis: 'v' | 'h'; at: number } | null>(null)
  const { major, minor } = tickSteps(scale)
  const pull = (axis: 'v' | 'h') => (event: PointerEvent<Element>) => {
    if (!onAddGuide || event.button !== 0) return
    event.preventDefault()
    event.stopPropagation()
    const page = event.currentTarget.parentElement?.querySelector('[data-slide-canvas]')?.getBoundingClientRect()
    if (!page) return
    const placeOf = ({ clientX, clientY }: { clientX: number; clientY: number }) => {
      const [share, length] = axis === 'v' ? [(clientX - page.left) / page.width, width] : [(clientY - page.top) / page.height, height]
      return Math.round(Math.max(0, Math.min(length, share * length)))
    }
    setLive({ axis, at: placeOf(event) })
    follow(
      event.nativeEvent,
      (moved) => setLive({ axis, at: placeOf(moved) }),
      (isDone, last) => {
        setLive(null)
        if (isDone) onAddGuide(axis, placeOf(last))
      },
    )
  }
  const ticks = (length: number, isAcross: boolean) => {
    const places = Array.from({ length: Math.floor(length / minor) + 1 }, (_, at) => at * minor)
    return places.map((at) => {
      const isMajor = at % major === 0
      const from = size * (isMajor ? LONG : SHORT)
      const place = at * scale
      return (
        <g key={at}>
          <line x1={isAcross ? place : from} y1={isAcross ? from : place} x2={isAcross ? place : size} y2={isAcross ? size : place} />
          {isMajor && at > 0 && (
            <text
              transform={isAcross ? `translate(${place - 3},9)` : `translate(9,${place - 3}) rotate(-90)`}
              textAnchor={isAcross ? 'end' : 'start'}
            >
              {at}
            </text>
          )}
        </g>
      )
    })
  }
  return (
    <>
      <i
        className={styles.corner}
        data-tip="Drag from a ruler to add a guide"
        style={{ left: -size - before, top: -size, width: size, height: size }}
      />
      <svg
        className={styles.ruler}
        data-tip={onAddGuide && 'Drag down to add a vertical guide'}
        data-testid="design-ruler-top"
        style={{ left: 0, top: -size, width: width * scale + 1, height: size }}
        onPointerDown={pull('v')}
      >
        <title>Ruler</title>
        {ticks(width, true)}
      </svg>
      <svg
        className={styles.ruler}
        data-tip={onAddGuide && 'Drag right to add a horizontal guide'}
        data-testid="design-ruler-left"
        style={{ left: -size - before, top: 0, width: size, height: height * scale + 1 }}
        onPointerDown={pull('h')}
      >
        <title>Ruler</title>
        {ticks(height, false)}
      </svg>
      {live && (
        <i
          className={styles.coming}
          style={
            live.axis === 'v'
              ? { left: live.at * scale, top: -size, bottom: 0, width: 1 }
              : { top: live.at * scale, left: -size, right: 0, height: 1 }
          }
        />
      )}
    </>
  )
}
