// A panel below a control of a bar. It keeps its keys to itself, so that typing in it never reaches the editor's shortcuts.
import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { isLetter } from '../../lib/earlyKeys.ts'
import { leaveField } from '../../lib/kit/leaveField.ts'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import { toStyleLength } from '../../lib/kit/place.ts'
import { tabStops } from '../../lib/kit/tabStops.ts'
import { layers } from '../../lib/view/overlay.ts'
import { hasWords } from '../../lib/widgetFrame/bodyHelpers.ts'
import styles from './AnchoredPopover.module.css'
import { undoBesideWork } from './menuKeys.ts'

export interface AnchoredPopoverProps {
  anchor: HTMLElement | null
  onClose: () => void
  role?: 'dialog' | 'menu' | 'listbox'
  label?: string
  testid?: string
  minWidth?: number
  children: ReactNode
}

const MARGIN = 4
/** In the work they would move, write or delete something behind what is open. */
const OWN_KEYS: ReadonlySet<string> = new Set('ArrowDown ArrowUp ArrowLeft ArrowRight Home End Enter Delete Backspace'.split(' '))
const CHOSEN = '[aria-checked=true], [aria-pressed=true]'
/** In a text the same keys take back a letter. The field of a grid is empty until one writes in it. */
const isCorrecting = ({ key, target }: globalThis.KeyboardEvent) =>
  (key === 'Backspace' || key === 'Delete') && hasWords(target) && !!((target as HTMLInputElement).value ?? (target as Element).textContent)

export function AnchoredPopover({ anchor, onClose, role = 'dialog', label, testid, minWidth = 176, children }: AnchoredPopoverProps) {
  const panel = useRef<HTMLDivElement>(null)
  const close = useRef(onClose)
  close.current = onClose
  /** Had the keyboard until a key led in here. */
  const work = useRef<HTMLElement | null>(null)
  const giveBack = () => (work.current?.isConnected ? work.current : anchor)?.focus({ preventScroll: true })
  const leave = useRef(giveBack)
  leave.current = giveBack

  useLayoutEffect(() => {
    const own = panel.current
    if (!own || !anchor) return
    const place = () => {
      const at = anchor.getBoundingClientRect()
      const { width, height } = own.getBoundingClientRect()
      const left = Math.max(MARGIN, Math.min(at.left, innerWidth - width - MARGIN))
      const below = at.bottom + MARGIN
      const top = below + height > innerHeight - MARGIN ? Math.max(MARGIN, at.top - height - MARGIN) : below
      own.style.translate = `${toStyleLength(left)}px ${toStyleLength(top)}px`
    }
    place()
    const observer = new ResizeObserver(place)
    observer.observe(own)
    addEventListener('resize', place)
    return () => {
      observer.disconnect()
      removeEventListener('resize', place)
      // Something in it was chosen by key.
      if (own.contains(document.activeElement)) leave.current()
    }
  }, [anchor])

  useEffect(() => {
    const before = document.activeElement
    const onPress = (event: PointerEvent) => {
      const target = event.target as Element
      if (panel.current?.contains(target) || anchor?.contains(target)) return
      // A menu or a further popover opened from here lies elsewhere in the page.
      if (panel.current && target.closest?.('[data-anchored-popover], [data-context-menu]') && isLater(panel.current, target)) return
      leaveField(panel.current)
      close.current()
    }
    // With the focus still in the editor or on the bar, Escape is heard there first.
    const onKey = (event: globalThis.KeyboardEvent) => {
      // Opened by key: the panel stands at the end of the page, and Tab would pass it by.
      const first =
        event.key === 'Tab' && !event.shiftKey && document.activeElement === anchor && panel.current && tabStops(panel.current)[0]
      if (first) {
        event.preventDefault()
        first.focus()
        return
      }
      if (panel.current?.contains(event.target as Node)) return
      const isOnAnchor = document.activeElement === anchor
      // By a key one may have gone elsewhere meanwhile, as to a search.
      const isHere = isOnAnchor || document.activeElement === before
      const isPlain = !event.ctrlKey && !event.metaKey && !event.altKey && !event.isComposing
      if (event.key === 'Escape') close.current()
      else if (!isHere || !isPlain) return
      else if (OWN_KEYS.has(event.key) && !isCorrecting(event)) {
        const row = panel.current && (panel.current.querySelector<HTMLElement>(CHOSEN) ?? tabStops(panel.current)[0])
        if (!row || (isOnAnchor && event.key === 'Enter')) return
        if (!isOnAnchor && document.activeElement instanceof HTMLElement) work.current = document.activeElement
        row.focus({ preventScroll: true })
      } else {
        // Whoever writes on in the work needs its other keys there, too.
        if (!isOnAnchor && (isLetter(event) || isCorrecting(event))) close.current()
        return
      }
      event.preventDefault()
      event.stopPropagation()
    }
    addEventListener('pointerdown', onPress, true)
    addEventListener('keydown', onKey, true)
    return () => {
      removeEventListener('pointerdown', onPress, true)
      removeEventListener('keydown', onKey, true)
    }
  }, [anchor])

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    event.stopPropagation()
    // What was chosen here, while it stays open.
    if (role === 'dialog' && undoBesideWork(event.nativeEvent)) return
    if (!event.defaultPrevented && event.target instanceof HTMLButtonElement && moveFocus(event, 'button')) return
    const edge = event.key === 'Tab' && panel.current && tabStops(panel.current).at(event.shiftKey ? 0 : -1)
    // Past its ends lies the control that it belongs to.
    if (event.key !== 'Escape' && (!edge || edge !== document.activeElement)) return
    event.preventDefault()
    onClose()
    giveBack()
  }
  return createPortal(
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: every role it can have takes a name
    // biome-ignore lint/a11y/noStaticElementInteractions: it always has a role
    <div
      ref={panel}
      role={role}
      aria-label={label}
      tabIndex={-1}
      data-testid={testid}
      data-anchored-popover=""
      className={styles.popover}
      style={{ minWidth, zIndex: layers.menu }}
      onKeyDown={onKeyDown}
    >
      {children}
    </div>,
    document.body,
  )
}

const isLater = (own: Element, target: Element) => !!(own.compareDocumentPosition(target) & Node.DOCUMENT_POSITION_FOLLOWING)
