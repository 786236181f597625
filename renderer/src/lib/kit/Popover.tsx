// A panel that opens beside a control and closes by Escape, a press elsewhere, or the control itself.
import { type CSSProperties, type KeyboardEvent, type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { type Layer, layers } from '../view/overlay.ts'
import { rememberFocus } from './focusBack.ts'
import { join } from './join.ts'
import { leaveField } from './leaveField.ts'
import { takeLostKeys } from './lostFocus.ts'
import { markAllWithin } from './markAll.ts'
import { moveFocus } from './moveFocus.ts'
import styles from './Popover.module.css'
import { placeBeside, type Side, toStyleLength } from './place.ts'
import { tabStops } from './tabStops.ts'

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

const ROWS = '[role^="menuitem"], [role="option"]'
/** Fields in which these keys have no use of their own. */
const ONE_LINE = 'input:is(:not([type]), [type="text"], [type="search"])'

function enterBy(event: KeyboardEvent<HTMLElement>) {
  event.preventDefault()
  tabStops(event.currentTarget)
    .at(event.key === 'ArrowUp' ? -1 : 0)
    ?.focus()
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
  const [giveBack] = useState(rememberFocus)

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
    const own = panel.current
    const onPress = (event: PointerEvent) => {
      const target = event.target as Element
      // Menus and dialogs opened from here lie in other layers of the page, and belong to it.
      if (own?.contains(target) || anchor.current?.contains(target) || target.closest('[role=menu], [role=dialog]')) return
      leaveField(own)
      close.current()
    }
    addEventListener('pointerdown', onPress, true)
    if (!own?.contains(document.activeElement)) own?.focus()
    const release = own && takeLostKeys(own)
    return () => {
      release?.()
      removeEventListener('pointerdown', onPress, true)
      giveBack(own)
    }
  }, [anchor, giveBack])

  /** Past its last control the key means what it means where the panel was opened: the next cell, or the next control. */
  const leaveByTab = (event: KeyboardEvent<HTMLElement>) => {
    const side = event.shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING
    const at = document.activeElement ?? event.currentTarget
    if (tabStops(event.currentTarget).some((stop) => at.compareDocumentPosition(stop) & side)) return
    giveBack()
    onClose()
    event.stopPropagation()
    const { key, shiftKey } = event
    const again = new window.KeyboardEvent('keydown', { key, code: key, shiftKey, bubbles: true, cancelable: true })
    if (!document.activeElement?.dispatchEvent(again)) event.preventDefault()
  }
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // A further panel that was opened from here has keys of its own.
    if (event.defaultPrevented || !event.currentTarget.contains(event.target as Node)) return
    if (event.key === 'Tab') return leaveByTab(event)
    markAllWithin(event)
    const isFree = (event.target as Element).matches(`button, [tabindex], ${ONE_LINE}`)
    if (isFree && (event.key === 'ArrowDown' || event.key === 'ArrowUp')) {
      // Just opened, with rows that have keys of their own once one is among them.
      if (!moveFocus(event, ROWS) && event.target === event.currentTarget) enterBy(event)
      return
    }
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
    event.stopPropagation()
    event.preventDefault()
    leaveField(event.currentTarget)
    onClose()
  }
  /** A row or a field that makes way for others takes the focus along, and the next letter would be a command of the desk. */
  const keepFocus = () => requestAnimationFrame(() => document.activeElement === document.body && panel.current?.focus())
  return createPortal(
    <div
      ref={panel}
      role="dialog"
      aria-label={label}
      tabIndex={-1}
      className={join(styles.popover, className)}
      style={{ ...style, zIndex: layers[layer] }}
      onKeyDownCapture={keepFocus}
      onKeyDown={onKeyDown}
      onClick={keepFocus}
    >
      {children}
    </div>,
    document.body,
  )
}
