// A soft light that follows the pointer and settles around what can be pressed. Only transforms and opacity move, outside React.
import { useEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { carry, letDown } from '../../lib/carry.ts'
import { toStyleLength } from '../../lib/kit/place.ts'
import styles from './CursorGlow.module.css'

const FADES_AFTER_MS = 1200
const MAGNETIC = 'button, a, [role="button"], [data-magnetic="true"]'
const FREE_SIZE = 22
/** Closer than this nobody sees it move. */
const SETTLED = 0.1

interface Point {
  x: number
  y: number
}
const towards = (from: Point, to: Point, share: number): Point => ({
  x: from.x + (to.x - from.x) * share,
  y: from.y + (to.y - from.y) * share,
})
const isNear = (one: Point, other: Point) => Math.abs(one.x - other.x) < SETTLED && Math.abs(one.y - other.y) < SETTLED

class Glow {
  private pointer: Point = { x: toStyleLength(innerWidth) / 2, y: toStyleLength(innerHeight) / 2 }
  private dotAt = this.pointer
  private haloAt = this.pointer
  private target: { middle: Point; width: number; height: number } | null = null
  private frame: number | null = null
  private fading: ReturnType<typeof setTimeout> | undefined
  private readonly dot: HTMLElement
  private readonly halo: HTMLElement

  constructor(dot: HTMLElement, halo: HTMLElement) {
    this.dot = dot
    this.halo = halo
  }

  private show(dot: number, halo: number) {
    this.dot.style.opacity = String(dot)
    this.halo.style.opacity = String(halo)
  }
  readonly fade = () => this.show(0, 0)

  readonly move = ({ clientX, clientY, target }: MouseEvent) => {
    this.pointer = { x: toStyleLength(clientX), y: toStyleLength(clientY) }
    const found = target instanceof Element ? target.closest(MAGNETIC)?.getBoundingClientRect() : null
    this.target = found
      ? {
          middle: { x: toStyleLength(found.left + found.width / 2), y: toStyleLength(found.top + found.height / 2) },
          width: Math.round(toStyleLength(found.width)) + 8,
          height: Math.round(toStyleLength(found.height)) + 8,
        }
      : null
    this.show(found ? 0.9 : 0.4, found ? 0.42 : 0.18)
    clearTimeout(this.fading)
    this.fading = setTimeout(this.fade, FADES_AFTER_MS)
    if (this.frame === null) this.frame = requestAnimationFrame(this.draw)
  }

  /** What was pressed may be gone, such as a row of a menu. */
  readonly letGo = () => {
    this.target = null
    this.frame ??= requestAnimationFrame(this.draw)
  }

  private place(element: HTMLElement, x: number, y: number, isSettled: boolean) {
    const transform = `translate(${x.toFixed(2)}px, ${y.toFixed(2)}px)`
    if (!isSettled) return carry(element, transform)
    element.style.transform = transform
    letDown(element)
  }
  private readonly draw = () => {
    this.dotAt = towards(this.dotAt, this.pointer, 0.32)
    this.haloAt = towards(this.haloAt, this.pointer, 0.16)
    const { middle, width, height } = this.target ?? { middle: this.haloAt, width: FREE_SIZE, height: FREE_SIZE }
    this.halo.style.width = `${width}px`
    this.halo.style.height = `${height}px`
    this.halo.style.borderRadius = this.target ? '10px' : '50%'
    // Once it has caught up, the next move starts it again.
    const isSettled = isNear(this.dotAt, this.pointer) && isNear(this.haloAt, this.pointer)
    this.place(this.dot, this.dotAt.x - 3, this.dotAt.y - 3, isSettled)
    this.place(this.halo, middle.x - width / 2, middle.y - height / 2, isSettled)
    this.frame = isSettled ? null : requestAnimationFrame(this.draw)
  }

  end() {
    if (this.frame !== null) cancelAnimationFrame(this.frame)
    clearTimeout(this.fading)
  }
}

export default function CursorGlow() {
  const dot = useRef<HTMLDivElement>(null)
  const halo = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!dot.current || !halo.current) return
    const glow = new Glow(dot.current, halo.current)
    addEventListener('mousemove', glow.move, { passive: true })
    addEventListener('click', glow.letGo)
    document.documentElement.addEventListener('mouseleave', glow.fade)
    return () => {
      removeEventListener('mousemove', glow.move)
      removeEventListener('click', glow.letGo)
      document.documentElement.removeEventListener('mouseleave', glow.fade)
      glow.end()
    }
  }, [])
  return (
    <>
      <div ref={halo} className={styles.halo} aria-hidden />
      {createPortal(<div ref={dot} className={styles.dot} data-cursor-dot aria-hidden />, document.body)}
    </>
  )
}
