// The deck over the whole window: the slide large, and beside it what only the speaker sees.
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { SLIDE_H, SLIDE_W, type Slide, type SlideElement, type SlideTheme } from '../../../../shared/slides/types.ts'
import { SlideView } from '../../elements/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { toStyleLength } from '../../lib/kit/place.ts'
import { holdNotices } from '../../lib/notice/notices.ts'
import { MorphStage } from './MorphStage.tsx'
import { ENTRANCE_MS, MORPH_MS, STAGGER_MS } from './motion.ts'
import styles from './PresentMode.module.css'

interface PresentModeProps {
  slides: readonly Slide[]
  theme: SlideTheme
  startIndex: number
  /** With the slide that was shown last. */
  onClose: (index: number) => void
}

const PANEL = 380
const WIDEST = 1180
/** Their height, with what stands around them. */
const CONTROLS = 64
const NEXT_WIDTH = 300
const two = (value: number) => String(value).padStart(2, '0')

const isStill = () => matchMedia('(prefers-reduced-motion: reduce)').matches

/** Since it opened, whatever the timers did meanwhile. */
function Clock() {
  const [start] = useState(() => Date.now())
  const [seconds, setSeconds] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => setSeconds(Math.floor((Date.now() - start) / 1000)), 250)
    return () => clearInterval(timer)
  }, [start])
  return (
    <time data-testid="present-clock">
      {two(Math.floor(seconds / 60))}:{two(seconds % 60)}
    </time>
  )
}

/** `isAlone`: nothing stands beside the slide. */
function useStageWidth(isAlone: boolean) {
  const [, setResized] = useState(0)
  useEffect(() => {
    const onResize = () => setResized((count) => count + 1)
    addEventListener('resize', onResize)
    return () => removeEventListener('resize', onResize)
  }, [])
  const widest = isAlone ? toStyleLength(innerWidth) : Math.min(toStyleLength(innerWidth) - PANEL, WIDEST)
  return Math.max(320, Math.min(widest, ((toStyleLength(innerHeight) - (isAlone ? CONTROLS : 120)) * SLIDE_W) / SLIDE_H))
}

const comeIn = ({ id, anim }: SlideElement, index: number, view: ReactNode) =>
  anim && anim.type !== 'none' && !isStill() ? (
    <div
      key={id}
      className={styles.entrance}
      data-entrance={anim.type}
      style={{ animationDuration: `${ENTRANCE_MS}ms`, animationDelay: `${(anim.order ?? 0) * STAGGER_MS + index * 30}ms` }}
    >
      {view}
    </div>
  ) : (
    view
  )

/** The whole screen as long as it presents. The browser takes the Escape that ends it, and tells only that it has ended. */
function useFullScreen(onLeft: () => void) {
  const latest = useRef(onLeft)
  latest.current = onLeft
  useEffect(() => {
    const { documentElement: page } = document
    const wasFull = !!document.fullscreenElement
    if (wasFull || !page.requestFullscreen) return
    let isOver = false
    let isFull = false
    const onChange = () => {
      if (document.fullscreenElement) isFull = true
      else if (isFull && !isOver) latest.current()
    }
    document.addEventListener('fullscreenchange', onChange)
    // Refused when nobody has pressed anything: then it presents inside the window.
    page.requestFullscreen().then(
      () => isOver && void document.exitFullscreen().catch(() => {}),
      () => {},
    )
    return () => {
      isOver = true
      document.removeEventListener('fullscreenchange', onChange)
      if (document.fullscreenElement) void document.exitFullscreen().catch(() => {})
    }
  }, [])
}

export function PresentMode({ slides, theme, startIndex, onClose }: PresentModeProps) {
  const [{ index, before }, setPlace] = useState({ index: startIndex, before: startIndex })
  const [isBlack, setBlack] = useState(false)
  const [isMorphing, setMorphing] = useState(false)
  const root = useRef<HTMLDivElement>(null)
  // On a screen that others see.
  const [isAlone, setAlone] = useState(false)
  const width = useStageWidth(isAlone)
  // Nothing of the application comes before an audience.
  useEffect(holdNotices, [])
  const slide = slides[index]
  const next = slides[index + 1]

  const go = (by: 1 | -1) => {
    const to = index + by
    if (!slides[to]) return
    setPlace({ index: to, before: index })
    setMorphing(slides[to]?.transition === 'morph' && !isStill())
  }
  useEffect(() => {
    if (!isMorphing) return
    const timer = setTimeout(() => setMorphing(false), MORPH_MS + 100)
    return () => clearTimeout(timer)
  }, [isMorphing])

  const close = () => onClose(index)
  const latest = useRef({ go, close })
  latest.current = { go, close }
  useFullScreen(() => latest.current.close())
  useEffect(() => {
    const focused = document.activeElement
    root.current?.focus()
    const onKey = (event: KeyboardEvent) => {
      const { key } = event
      if (event.ctrlKey || event.metaKey || event.altKey) return
      if (key === 'ArrowRight' || key === ' ' || key === 'n' || key === 'PageDown') latest.current.go(1)
      else if (key === 'ArrowLeft' || key === 'p' || key === 'PageUp') latest.current.go(-1)
      else if (key === 'Escape') latest.current.close()
      else if (key === 'b') setBlack((before) => !before)
      else return
      // A button with the focus must not be pressed by the same key.
      event.preventDefault()
      event.stopPropagation()
    }
    addEventListener('keydown', onKey, true)
    return () => {
      removeEventListener('keydown', onKey, true)
      if (focused instanceof HTMLElement && focused.isConnected) focused.focus({ preventScroll: true })
    }
  }, [])

  const previous = slides[before]
  const size = { width, height: (width * SLIDE_H) / SLIDE_W }
  const stage = () => {
    if (isBlack || !slide) return <div className={styles.black} style={size} data-testid="present-black" />
    if (isMorphing && previous && previous !== slide) {
      return <MorphStage key={`${before} ${index}`} previous={previous} current={slide} theme={theme} width={width} />
    }
    const isMorph = slide.transition === 'morph'
    return (
      <div key={slide.id} className={styles.arrival} data-transition={isMorph || isStill() ? 'none' : slide.transition}>
        <SlideView slide={slide} theme={theme} width={width} wrap={isMorph && previous !== slide ? undefined : comeIn} />
      </div>
    )
  }
  return createPortal(
    <div
      ref={root}
      className={styles.present}
      role="dialog"
      aria-modal="true"
      aria-label="Presentation"
      tabIndex={-1}
      data-testid="present-mode"
    >
      <div className={styles.stage}>
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: the arrows and the space bar do the same */}
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrows and the space bar do the same */}
        <div className={styles.frame} style={size} onClick={() => go(1)}>
          {stage()}
        </div>
        <div className={styles.controls}>
          <IconButton icon="chevron_left" label="Previous slide" disabled={index === 0} onClick={() => go(-1)} />
          <span data-testid="present-counter">
            {slides.length ? index + 1 : 0} / {slides.length}
          </span>
          <IconButton icon="chevron_right" label="Next slide" disabled={index >= slides.length - 1} onClick={() => go(1)} />
          <IconButton
            icon={isAlone ? 'visibility' : 'visibility_off'}
            label={isAlone ? 'Show the notes' : 'Hide the notes from the audience'}
            onClick={() => setAlone(!isAlone)}
          />
        </div>
      </div>
      <aside className={styles.panel} hidden={isAlone}>
        <p>
          <b>Presenter</b> <Clock />
        </p>
        <b>Next</b>
        {next ? <SlideView slide={next} theme={theme} width={NEXT_WIDTH} /> : <p className={styles.quiet}>End of deck</p>}
        <b>Notes</b>
        <p className={styles.notes}>{slide?.notes?.trim() ? slide.notes : 'No notes for this slide.'}</p>
        <Button onClick={close}>Exit (Esc)</Button>
      </aside>
    </div>,
    document.body,
  )
}
