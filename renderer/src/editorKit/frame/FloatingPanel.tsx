// A panel over the work. It closes by a press elsewhere, unless it is pinned.
import { type KeyboardEvent, type ReactNode, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { leaveField } from '../../lib/kit/leaveField.ts'
import styles from './Shell.module.css'
import { panelId, useShell } from './shell.ts'

export interface FloatingPanelProps {
  id: string
  title: string
  icon?: string
  open: boolean
  onClose: () => void
  width?: number
  /** Takes the whole height of its column. */
  fill?: boolean
  pinnable?: boolean
  pinned?: boolean
  onPinnedChange?: (pinned: boolean) => void
  /** The box of the pinned panel, in screen lengths; null while there is none. */
  onRectChange?: (rect: DOMRect | null) => void
  /** What gets the focus when the panel closes. */
  returnFocus?: () => void
  /** Pressing these does not close it. */
  ignoreOutside?: () => readonly (Element | null)[]
  children: ReactNode
  testid: string
}

export function FloatingPanel(props: FloatingPanelProps) {
  return props.open ? <OpenPanel {...props} /> : null
}

function OpenPanel(props: FloatingPanelProps) {
  const { id, title, icon, width, fill, pinnable, pinned = false, onPinnedChange, onRectChange, children, testid } = props
  const { sheetPanels, raise } = useShell()
  const panel = useRef<HTMLElement>(null)
  // A field inside may take the focus as soon as it is there.
  const [before] = useState(() => document.activeElement)
  const latest = useRef(props)
  latest.current = props

  useLayoutEffect(() => {
    raise('panels')
  }, [raise])

  const close = useCallback(
    (refocus: boolean) => {
      const { onClose, returnFocus } = latest.current
      onClose()
      if (!refocus) return
      if (returnFocus) returnFocus()
      else if (before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true })
    },
    [before],
  )

  useEffect(() => {
    if (pinned) return
    const onPress = (event: PointerEvent) => {
      const target = event.target as Element
      const opener = target.closest?.('[aria-controls]')?.getAttribute('aria-controls') === panelId(id)
      // Menus, popovers and dialogs opened from the panel lie elsewhere in the page.
      const floating = target.closest?.('[data-anchored-popover], [data-context-menu], [role=menu], [aria-modal]')
      const ignored = latest.current.ignoreOutside?.().some((element) => element?.contains(target))
      if (panel.current?.contains(target) || opener || floating || ignored) return
      leaveField(panel.current)
      close(false)
    }
    document.addEventListener('pointerdown', onPress, true)
    return () => document.removeEventListener('pointerdown', onPress, true)
  }, [pinned, id, close])

  const reports = !!onRectChange && pinned
  useEffect(() => {
    const own = panel.current
    if (!reports || !own) return
    const report = () => latest.current.onRectChange?.(own.getBoundingClientRect())
    report()
    const observer = new ResizeObserver(report)
    observer.observe(own)
    return () => {
      observer.disconnect()
      latest.current.onRectChange?.(null)
    }
  }, [reports])

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || pinned || event.defaultPrevented) return
    event.preventDefault()
    event.stopPropagation()
    close(true)
  }
  return (
    <section
      ref={panel}
      id={panelId(id)}
      role="dialog"
      aria-label={title}
      data-panel-id={id}
      data-pinned={pinned ? 'true' : undefined}
      data-testid={testid}
      className={join(styles.panel, (fill || sheetPanels) && styles.fill)}
      style={width && !sheetPanels ? { width } : undefined}
      onKeyDown={onKeyDown}
    >
      <header>
        {icon && <SymbolIcon name={icon} size={16} />}
        <h2>{title}</h2>
        {pinnable && (
          <IconButton
            icon="push_pin"
            label={`${pinned ? 'Unpin' : 'Pin'} ${title}`}
            small
            on={pinned}
            filled={pinned}
            data-testid={`${testid}-pin`}
            onClick={() => onPinnedChange?.(!pinned)}
          />
        )}
        <IconButton icon="close" label={`Close ${title}`} small data-testid={`${testid}-close`} onClick={() => close(true)} />
      </header>
      <div className={styles.panelBody}>{children}</div>
    </section>
  )
}
