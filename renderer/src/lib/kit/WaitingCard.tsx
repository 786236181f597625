// The frame of whatever comes by itself: it waits beside the work, and takes neither the focus nor a key from somebody who is writing.
import { type FocusEvent, type MouseEvent, type ReactNode, useEffect, useId, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { CARD_PRIORITY, useFloatingCardSlot } from '../view/floatingCards.ts'
import { isEditableTarget } from '../widgetFrame/bodyHelpers.ts'
import styles from './WaitingCard.module.css'

export interface WaitingCardProps {
  /** Also by Escape, unless that belongs to a text or a dialog. Without it only its own buttons end the card. */
  onClose?: () => void
  label?: string
  testId?: string
  children: ReactNode
}

/** It is there before the first card, or nobody would hear of that one. */
function cards(): HTMLElement {
  const known = document.querySelector<HTMLElement>(`body > .${styles.cards}`)
  if (known) return known
  const made = document.createElement('div')
  made.className = styles.cards ?? ''
  made.role = 'status'
  return document.body.appendChild(made)
}

export function WaitingCard({ onClose, label, testId, children }: WaitingCardProps) {
  const card = useRef<HTMLDivElement>(null)
  const { visible, bottom, right } = useFloatingCardSlot(useId(), CARD_PRIORITY.call, true, card)
  const close = useRef(onClose)
  close.current = visible ? onClose : undefined
  /** For somebody who has come here by the Tab key. */
  const cameFrom = useRef<EventTarget | null>(null)
  useLayoutEffect(() => {
    const own = card.current
    return () => {
      if (own?.contains(document.activeElement) && cameFrom.current instanceof HTMLElement) cameFrom.current.focus()
    }
  }, [])
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const panel = event.target instanceof Element && event.target.closest('[role="dialog"]')
      if (
        !close.current ||
        event.key !== 'Escape' ||
        // It has just ended something that lay over the card, such as a presentation.
        event.defaultPrevented ||
        isEditableTarget(event.target) ||
        // A panel that is open beside the card has the key first.
        (panel && panel !== card.current) ||
        document.querySelector('[aria-modal="true"], [role="menu"]')
      )
        return
      event.preventDefault()
      event.stopImmediatePropagation()
      close.current()
    }
    addEventListener('keydown', onKey, true)
    return () => removeEventListener('keydown', onKey, true)
  }, [])
  const onFocus = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (!currentTarget.contains(relatedTarget as Element | null)) cameFrom.current = relatedTarget
  }
  /** A press on its buttons leaves the caret in the text. */
  const keepFocus = (event: MouseEvent) => isEditableTarget(event.target) || event.preventDefault()
  return createPortal(
    <div
      ref={card}
      role="dialog"
      aria-label={label}
      data-testid={testId}
      className={styles.card}
      style={{ bottom, right }}
      data-hidden={!visible || undefined}
      onFocus={onFocus}
      onMouseDown={keepFocus}
    >
      {children}
    </div>,
    cards(),
  )
}
