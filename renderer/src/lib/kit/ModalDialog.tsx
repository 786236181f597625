// The frame of every dialog: dims the window, takes the focus, keeps the Tab key inside, and gives the focus back.
import { type KeyboardEvent, type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { rememberFocus } from './focusBack.ts'
import { join } from './join.ts'
import { takeLostKeys } from './lostFocus.ts'
import styles from './ModalDialog.module.css'
import { markAllWithin } from './markAll.ts'
import { tabStops } from './tabStops.ts'

export interface ModalDialogProps {
  onClose: () => void
  /** In place of that, for a press beside the dialog. */
  onPressBeside?: (() => void) | undefined
  label?: string
  labelledById?: string
  /** Of the panel. */
  className?: string
  /** The stacking order. */
  z?: number
  closeOnBackdrop?: boolean
  /** At first only a field takes the focus: there is nothing else that the dialog asks for. */
  onlyFields?: boolean
  /** It stands at the side of a window that is not dimmed: what it changes is seen meanwhile, and a press there does not close it. */
  besideWork?: boolean
  testId?: string
  children: ReactNode
}

const fields = 'input, textarea, select'
const focusable = 'input, textarea, select, button, [tabindex]:not([tabindex="-1"])'

export function ModalDialog({
  onClose,
  onPressBeside = onClose,
  label,
  labelledById,
  className,
  z = 200,
  besideWork = false,
  closeOnBackdrop = !besideWork,
  onlyFields = false,
  testId,
  children,
}: ModalDialogProps) {
  const panel = useRef<HTMLDivElement>(null)
  const [giveBack] = useState(rememberFocus)
  /** Many press everything twice: the second press of a double click that opened the dialog means nothing in it. */
  const wasPressed = useRef(false)
  const skipSecondPress = (event: MouseEvent) => {
    if (event.detail <= 1) wasPressed.current = true
    if (wasPressed.current) return
    event.preventDefault()
    event.stopPropagation()
  }

  useEffect(() => {
    const inside = panel.current
    // Something inside may have taken the focus itself.
    if (inside && !inside.contains(document.activeElement)) {
      const first = tabStops(inside, onlyFields ? fields : focusable)[0]
      ;(first ?? inside).focus()
    }
    const release = inside && takeLostKeys(inside)
    return () => {
      release?.()
      giveBack(inside)
    }
  }, [giveBack, onlyFields])

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // What an input method composes is called off by it, and nothing else.
    if (event.key === 'Escape' && !event.nativeEvent.isComposing) {
      event.stopPropagation()
      event.preventDefault()
      onClose()
    }
    markAllWithin(event)
    if (event.key !== 'Tab' || !panel.current) return
    const stops = tabStops(panel.current)
    const [first, last] = [stops[0], stops.at(-1)]
    const at = document.activeElement
    const wrap = event.shiftKey ? (at === first || at === panel.current ? last : undefined) : at === last ? first : undefined
    if (!wrap) return
    event.preventDefault()
    wrap.focus()
  }

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: a press beside the dialog closes it; Escape does the same from the keyboard
    <div
      className={join('zv-scrim', styles.scrim, besideWork && styles.beside)}
      style={{ zIndex: z }}
      onMouseDownCapture={skipSecondPress}
      onClickCapture={skipSecondPress}
      onMouseDown={(event) => {
        if (event.target !== event.currentTarget) return
        // The field keeps the focus: a dialog that asks before it closes may stay.
        event.preventDefault()
        if (closeOnBackdrop) onPressBeside()
      }}
    >
      <div
        ref={panel}
        role="dialog"
        aria-modal="true"
        aria-label={label}
        aria-labelledby={labelledById}
        tabIndex={-1}
        data-beside-work={besideWork || undefined}
        data-testid={testId}
        className={join(styles.panel, className)}
        onKeyDown={onKeyDown}
      >
        {children}
      </div>
    </div>,
    document.body,
  )
}
