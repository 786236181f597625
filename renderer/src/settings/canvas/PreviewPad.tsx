import { type PointerEvent, useEffect, useRef } from 'react'
import { canvasNavPrefs, glideDecay } from '../../desk/index.ts'
import { toStyleLength } from '../../lib/kit/place.ts'
import styles from './Canvas.module.css'
import { type Dot, glide, launch, RADIUS, restingDot } from './glidingDot.ts'

interface Held {
  x: number
  y: number
  at: number
  moved: boolean
  speed: { x: number; y: number }
}

/** For the pointer alone: it shows nothing that the sliders do not say. */
export function PreviewPad() {
  const pad = useRef<HTMLDivElement>(null)
  const drawn = useRef<HTMLSpanElement>(null)
  const dot = useRef<Dot>(restingDot())
  const held = useRef<Held | null>(null)

  useEffect(() => {
    const still = matchMedia('(prefers-reduced-motion: reduce)')
    let frame = 0
    const draw = (now: number) => {
      const room = { width: pad.current?.clientWidth || 240, height: pad.current?.clientHeight || 120 }
      const prefs = canvasNavPrefs()
      const decay = prefs.momentumEnabled ? glideDecay(prefs.glide) : 0.7
      if (!held.current) glide(dot.current, room, decay, now, prefs.slingshot, !still.matches)
      if (drawn.current) drawn.current.style.transform = `translate(${dot.current.x - RADIUS}px, ${dot.current.y - RADIUS}px)`
      // A hidden window is given no frames, so it rests there by itself.
      frame = requestAnimationFrame(draw)
    }
    frame = requestAnimationFrame(draw)
    return () => cancelAnimationFrame(frame)
  }, [])

  const press = ({ clientX: x, clientY: y, timeStamp: at, currentTarget, pointerId }: PointerEvent) => {
    currentTarget.setPointerCapture(pointerId)
    held.current = { x, y, at, moved: false, speed: { x: 0, y: 0 } }
    Object.assign(dot.current, { vx: 0, vy: 0 })
  }
  const move = ({ clientX, clientY, timeStamp }: PointerEvent) => {
    const now = held.current
    if (!now) return
    const [byX, byY] = [toStyleLength(clientX - now.x), toStyleLength(clientY - now.y)]
    const time = Math.max(1, timeStamp - now.at)
    const { dragSensitivity } = canvasNavPrefs()
    dot.current.x += byX * dragSensitivity
    dot.current.y += byY * dragSensitivity
    const speed = { x: now.speed.x * 0.35 + (byX / time) * 16 * 0.65, y: now.speed.y * 0.35 + (byY / time) * 16 * 0.65 }
    held.current = { x: clientX, y: clientY, at: timeStamp, moved: true, speed }
  }
  const release = () => {
    const last = held.current
    held.current = null
    if (last?.moved) launch(dot.current, last.speed, canvasNavPrefs())
  }
  return (
    <div
      ref={pad}
      aria-hidden="true"
      className={styles.pad}
      data-testid="canvas-preview"
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={release}
    >
      <span ref={drawn} className={styles.dot} />
    </div>
  )
}
