// The controls of the chosen tab. They scroll sideways where they do not fit.
import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { keepFocus } from '../bar/barState.ts'
import styles from './Ribbon.module.css'

/**
 * Lays out the controls of one tab between optional fixed ends and lets the middle part scroll
 * sideways. `read` compares the scroll position with the content width and decides which scroll
 * buttons and edge fades appear; it runs on scrolling, resizing, changed contents and a new
 * `watch` value. Arrow keys move focus through the enabled controls.
 */
interface RibbonStripProps {
  label: string
  testid: string
  start?: ReactNode
  end?: ReactNode
  /** When this changes, the controls may have another width. */
  watch: unknown
  children: ReactNode
}

/**
 * Pixels moved by one click on a scroll button; the left one passes it negated.
 */
const STEP = 200

export function RibbonStrip({ label, testid, start, end, watch, children }: RibbonStripProps) {
  const strip = useRef<HTMLDivElement>(null)
  const [more, setMore] = useState({ left: false, right: false })

  // Kept in a ref so that its identity stays the same and the observers are set up once. It can
  // be, since it touches only a ref and a state setter.
  const read = useRef(() => {
    const own = strip.current
    if (!own) return
    const left = own.scrollLeft > 1
    // With 900px of content in a 600px strip, position 0 leaves 300 on the right and position 300
    // leaves 0. The margin of one pixel absorbs fractional scroll positions. Returning the old
    // object when nothing changed spares a render per scroll event.
    const right = own.scrollWidth - own.clientWidth - own.scrollLeft > 1
    setMore((now) => (now.left === left && now.right === right ? now : { left, right }))
  }).current
  // biome-ignore lint/correctness/useExhaustiveDependencies: `watch` says when to read again
  useLayoutEffect(read, [read, watch])
  useEffect(() => {
    const own = strip.current
    if (!own) return
    const observer = new ResizeObserver(read)
    // This reports changes of the strip's own box. Controls added or removed inside can widen the
    // content without changing that box, hence the second observer.
    observer.observe(own)
    // Groups may follow the selection by themselves, without the bar.
    const contents = new MutationObserver(read)
    contents.observe(own, { childList: true, subtree: true })
    return () => {
      observer.disconnect()
      contents.disconnect()
    }
  }, [read])

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    // Text fields and selects need the arrows themselves, and a control that has already handled
    // the key is left alone.
    if (!step || event.defaultPrevented || (event.target as Element).matches('input, select')) return
    const all = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled, select:enabled, input:enabled')]
    // Wraps at both ends: with 6 controls, left from the first gives (0 - 1 + 6) % 6 = 5.
    const next = all[(all.indexOf(document.activeElement as HTMLElement) + step + all.length) % all.length]
    event.preventDefault()
    next?.focus()
  }
  const scroll = (by: number) => strip.current?.scrollBy({ left: by, behavior: 'smooth' })

  return (
    <div role="tabpanel" aria-label={label} data-ribbon-strip="" className={styles.strip} data-testid={testid} onKeyDown={onKeyDown}>
      {start && (
        <>
          {start}
          <span className={styles.divider} />
        </>
      )}
      {more.left && <IconButton icon="chevron_left" label="Scroll left" small onMouseDown={keepFocus} onClick={() => scroll(-STEP)} />}
      <div
        ref={strip}
        role="toolbar"
        aria-label={`${label} controls`}
        className={join(styles.controls, more.left && styles.fadeLeft, more.right && styles.fadeRight)}
        onScroll={read}
      >
        {children}
      </div>
      {more.right && <IconButton icon="chevron_right" label="Scroll right" small onMouseDown={keepFocus} onClick={() => scroll(STEP)} />}
      {end && <div className={styles.end}>{end}</div>}
    </div>
  )
}
