// A panel that opens beside a control and closes by Escape, a press elsewhere, or the control itself.
import { type CSSProperties, type KeyboardEvent, type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { type Layer, layers } from '../view/overlay.ts'
import { join } from './join.ts'
import { takeLostKeys } from './lostFocus.ts'
import styles from './Popover.module.css'
import { placeBeside, type Side, toStyleLength } from './place.ts'

export interface PopoverProps {
  /** The control it belongs to. Pressing it does not count as elsewhere. */
  anchor: RefObject<Element | null>
  onClose: () => void
  side?: Side
  align?: 'start' | 'center' | 'end'
  gap?: number
  layer?: Layer
  label?: string
  className?: string
  style?: CSSProperties
  children: ReactNode
}

export function Popover({
  anchor,
  onClose,
  side = 'below',
  align,
  gap,
  layer = 'popover',
  label,
  className,
  style,
  children,
}: PopoverProps) {
  const panel = useRef<HTMLDivElement>(null)
  const close = useRef(onClose)
  close.current = onClose

  useLayoutEffect(() => {
    const own = panel.current
    const beside = anchor.current
    if (!own || !beside) return
    const place = () => {
      const at = placeBeside(beside.getBoundingClientRect(), own.getBoundingClientRect(), side, gap, align)
      own.style.translate = `${toStyleLength(at.left)}px ${toStyleLength(at.top)}px`
    }
    place()
    const observer = new ResizeObserver(place)
    observer.observe(own)
    addEventListener('resize', place)
    return () => {
      observer.disconnect()
      removeEventListener('resize', place)
    }
  }, [anchor, side, align, gap])

  useEffect(() => {
    const before = document.activeElement
    const onPress = (event: PointerEvent) => {
      const target = event.target as Element
      // Menus and dialogs opened from here lie in other layers of the page, and belong to it.
      if (panel.current?.contains(target) || anchor.current?.contains(target) || target.closest('[role=menu], [role=dialog]')) return
      close.current()
    }
    addEventListener('pointerdown', onPress, true)
    if (!panel.current?.contains(before)) panel.current?.focus()
    const release = panel.current && takeLostKeys(panel.current)
    return () => {
      release?.()
      removeEventListener('pointerdown', onPress, true)
      const lost = document.activeElement === document.body || panel.current?.contains(document.activeElement)
      if (lost && before instanceof HTMLElement && before.isConnected) before.focus()
    }
  }, [anchor])

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented) return
    event.stopPropagation()
    event.preventDefault()
    onClose()
  }
  return createPortal(
    <div
      ref={panel}
      role="dialog"
      aria-label={label}
      tabIndex={-1}
      className={join(styles.popover, className)}
      style={{ ...style, zIndex: layers[layer] }}
      onKeyDown={onKeyDown}
    >
      {children}
    </div>,
    document.body,
  )
}
