// A tooltip with any content around one control. Plain words need only `data-tip` on the control itself.
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { toStyleLength } from '../../lib/kit/place.ts'
import { layers } from '../../lib/view/overlay.ts'
import styles from './HoverTooltip.module.css'
import { placeTooltip, type TooltipSide } from './placeTooltip.ts'

export interface HoverTooltipProps {
  content: ReactNode
  placement?: TooltipSide
  delayMs?: number
  className?: string
  children: ReactNode
}

export function HoverTooltip(props: HoverTooltipProps) {
  const { content, children } = props
  if (content === undefined || content === null || content === false || content === '') return children
  return <Tipped {...props} />
}

function Tipped({ content, placement = 'bottom', delayMs = 350, className = styles.box, children }: HoverTooltipProps) {
  const box = useRef<HTMLSpanElement>(null)
  const tip = useRef<HTMLDivElement>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const [shown, setShown] = useState(false)

  const start = () => {
    clearTimeout(timer.current)
    timer.current = setTimeout(() => setShown(true), delayMs)
  }
  const stop = () => {
    clearTimeout(timer.current)
    setShown(false)
  }
  useEffect(() => () => clearTimeout(timer.current), [])
  useEffect(() => {
    if (!shown) return
    const hide = () => setShown(false)
    const onKey = (event: KeyboardEvent) => event.key === 'Escape' && hide()
    addEventListener('scroll', hide, true)
    addEventListener('keydown', onKey, true)
    return () => {
      removeEventListener('scroll', hide, true)
      removeEventListener('keydown', onKey, true)
    }
  }, [shown])
  // biome-ignore lint/correctness/useExhaustiveDependencies: other content has another size
  useLayoutEffect(() => {
    const own = tip.current
    const anchor = box.current?.firstElementChild ?? box.current
    if (!shown || !own || !anchor) return
    const at = placeTooltip(
      anchor.getBoundingClientRect(),
      own.getBoundingClientRect(),
      { width: innerWidth, height: innerHeight },
      placement,
    )
    own.style.translate = `${toStyleLength(at.left)}px ${toStyleLength(at.top)}px`
    own.style.visibility = 'visible'
  }, [shown, content, placement])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches the control inside
    <span ref={box} className={className} onPointerEnter={start} onPointerLeave={stop} onFocus={start} onBlur={stop}>
      {children}
      {shown &&
        createPortal(
          <div ref={tip} role="tooltip" className={styles.tip} style={{ zIndex: layers.metrics }}>
            {content}
          </div>,
          document.body,
        )}
    </span>
  )
}
