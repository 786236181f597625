// Dialogs: a title, one or two sentences, and the buttons at the right with the safe one first.
import type { KeyboardEvent, ReactNode } from 'react'
import styles from './Dialog.module.css'
import { join } from './join.ts'
import { ModalDialog } from './ModalDialog.tsx'
import { WaitingCard } from './WaitingCard.tsx'

export interface DialogSurfaceProps {
  title: ReactNode
  /** 340 for a short question, 400, or 520 for forms. */
  width?: number
  actions?: ReactNode
  /** An icon button at the right of the title, where a dialog has no actions. */
  corner?: ReactNode
  /** What Enter does in a line of text or a date: mostly what the last button does. Absent while that cannot be pressed. */
  onEnter?: (() => unknown) | undefined
  className?: string
  titleId?: string
  children?: ReactNode
}

const ENTERED = ['text', 'date', 'time']

export function DialogSurface({ title, width = 400, actions, corner, onEnter, className, titleId, children }: DialogSurfaceProps) {
  const onKeyDown = (event: KeyboardEvent) => {
    if (!onEnter || !(event.target instanceof HTMLInputElement) || !ENTERED.includes(event.target.type)) return
    if (event.key !== 'Enter' || event.repeat || event.defaultPrevented || event.nativeEvent.isComposing) return
    event.preventDefault()
    // Half a date would count as none.
    if (!event.target.validity.badInput) onEnter()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the fields in it answer the key
    <section className={join(styles.dialog, className)} style={{ width }} onKeyDown={onKeyDown}>
      <header>
        <h2 id={titleId}>{title}</h2>
        {corner}
      </header>
      {children && <div className={styles.body}>{children}</div>}
      {actions && <footer>{actions}</footer>}
    </section>
  )
}

export interface DialogProps extends Omit<DialogSurfaceProps, 'titleId'> {
  onClose: () => void
  onPressBeside?: (() => void) | undefined
  /** What assistive technology reads, when the title is no plain text. */
  label?: string
  /** The stacking order; 200 is that of dialogs. */
  z?: number
  closeOnBackdrop?: boolean
  /** Nobody has asked for it: it comes by itself and waits beside the work. */
  waits?: boolean
  testId?: string
}

export function Dialog({ onClose, onPressBeside, label, z, closeOnBackdrop, waits, testId, ...surface }: DialogProps) {
  const shared = { onClose, label: label ?? (typeof surface.title === 'string' ? surface.title : undefined), testId }
  if (waits) {
    return (
      <WaitingCard {...shared}>
        <DialogSurface {...surface} className={join(styles.waits, surface.className)} />
      </WaitingCard>
    )
  }
  return (
    <ModalDialog {...shared} onlyFields={surface.corner !== undefined} {...{ z, closeOnBackdrop, onPressBeside }}>
      <DialogSurface {...surface} />
    </ModalDialog>
  )
}
