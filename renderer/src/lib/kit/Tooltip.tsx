// One tooltip for the whole window: an element says what it shows with `data-tip`, and needs nothing more.
// Where many stand below each other, `data-tip-side="right"` around them keeps the next one free.
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { placeBeside, toStyleLength } from './place.ts'
import styles from './Tooltip.module.css'

const wait = 350
/** Moving on to the next control within this time shows its tip at once. */
const warmth = 400
const gap = 6
/** The words of a link may say anything, so a link of a text shows where it leads. */
const TIPPED = '[data-tip], a[href^="http"]'

interface Shown {
  text: string
  target: Element
}

export const TooltipSurface = ({ children }: { children: string }) => <span className={styles.tip}>{children}</span>

export default function Tooltip() {
  const [shown, setShown] = useState<Shown | null>(null)
  const tip = useRef<HTMLDivElement>(null)

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let target: Element | null = null
    let hiddenAt = 0
    let visible = false
    const hide = () => {
      clearTimeout(timer)
      target = null
      if (!visible) return
      visible = false
      hiddenAt = performance.now()
      setShown(null)
    }
    const show = (next: Element) => {
      const text = next.getAttribute('data-tip') ?? next.getAttribute('href')
      if (!text || !next.isConnected) return
      visible = true
      setShown({ text, target: next })
    }
    const consider = (next: Element | null, now: boolean) => {
      if (next === target) return
      hide()
      target = next
      if (next) timer = setTimeout(() => show(next), now || performance.now() - hiddenAt < warmth ? 0 : wait)
    }
    const tipped = (event: Event) => (event.target instanceof Element ? event.target.closest(TIPPED) : null)
    const onOver = (event: PointerEvent) => event.pointerType !== 'touch' && consider(event.buttons ? null : tipped(event), false)
    const onFocus = (event: FocusEvent) =>
      event.target instanceof Element && event.target.matches(':focus-visible') && consider(tipped(event), true)
    const onKey = (event: KeyboardEvent) => event.key !== 'Tab' && hide()
    const options = { capture: true, passive: true }
    const heard: [string, (event: never) => void][] = [
      ['pointerover', onOver],
      ['focusin', onFocus],
      ['focusout', hide],
      ['pointerdown', hide],
      ['keydown', onKey],
      ['wheel', hide],
      ['blur', (event: Event) => event.target === window && hide()],
    ]
    for (const [name, run] of heard) addEventListener(name, run as EventListener, options)
    return () => {
      clearTimeout(timer)
      for (const [name, run] of heard) removeEventListener(name, run as EventListener, options)
    }
  }, [])

  useLayoutEffect(() => {
    const element = tip.current
    if (!element || !shown) return
    const side = shown.target.closest('[data-tip-side="right"]') ? 'right' : 'below'
    const at = placeBeside(shown.target.getBoundingClientRect(), element.getBoundingClientRect(), side, gap, 'center')
    element.style.translate = `${toStyleLength(at.left)}px ${toStyleLength(at.top)}px`
  }, [shown])

  return (
    shown && (
      <div ref={tip} className={`${styles.tip} ${styles.placed}`} aria-hidden="true">
        {shown.text}
      </div>
    )
  )
}
