// The buttons of a strip: one that does something, one that switches something, one that opens a dialog.
import type { ComponentProps, ReactNode } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import styles from './Bar.module.css'
import { controlAttributes, keepFocus, useBarControl, visibleLabel } from './barState.ts'
import type { BarControl } from './types.ts'

type Rest = Omit<ComponentProps<'button'>, 'children' | 'disabled' | 'onClick'>

interface FaceProps extends Rest {
  control: BarControl
  kind: string
  /** What the tooltip says, when that is not the label. */
  name?: string | undefined
  words?: ReactNode
  on?: boolean | undefined
  onClick: () => void
}

function Face({ control, kind, name, words, on, ...rest }: FaceProps) {
  const state = useBarControl(control, name)
  return (
    <button
      type="button"
      className={join(styles.button, words !== undefined && styles.worded, on && styles.on)}
      onMouseDown={keepFocus}
      {...controlAttributes(control, state, kind)}
      {...rest}
    >
      {control.icon && <SymbolIcon name={control.icon} size={16} />}
      {words}
    </button>
  )
}

export interface BarButtonProps extends BarControl {
  showLabel?: boolean
  onClick: () => unknown
}

const wordsOf = ({ icon, label, showLabel }: { icon?: string; label: string; showLabel?: boolean | undefined }) =>
  showLabel || !icon ? visibleLabel(label) : undefined

export function BarButton({ onClick, ...control }: BarButtonProps) {
  return <Face control={control} kind="button" words={wordsOf(control)} onClick={() => void onClick()} />
}

export interface BarToggleProps extends BarControl {
  showLabel?: boolean
  pressed: boolean
  onChange: (next: boolean) => unknown
}

export function BarToggle({ pressed, onChange, ...control }: BarToggleProps) {
  return (
    <Face
      control={control}
      kind="toggle"
      words={wordsOf(control)}
      on={pressed}
      aria-pressed={pressed}
      onClick={() => void onChange(!pressed)}
    />
  )
}

export interface BarDialogButtonProps extends BarControl {
  onOpen: () => unknown
}

export function BarDialogButton({ onOpen, ...control }: BarDialogButtonProps) {
  const shown = visibleLabel(control.label)
  const words = shown.endsWith('…') ? shown : `${shown}…`
  return (
    <Face
      control={control}
      kind="dialog"
      name={shown === control.label ? words : control.label}
      words={words}
      aria-haspopup="dialog"
      onClick={() => void onOpen()}
    />
  )
}
