// Whether a control of a bar can be used, and the words its tooltip says.
import { createContext, useContext } from 'react'
import { READ_ONLY_REASON } from './commands.ts'
import type { BarControl } from './types.ts'

/** The ribbon around the controls is read-only. */
export const RibbonReadOnly = createContext(false)

export interface GroupState {
  disabled: boolean
  reason?: string | undefined
  label?: string | undefined
}
export const BarGroupState = createContext<GroupState>({ disabled: false })

/** "Styles" of "Styles — apply and customise paragraph styles". */
export const visibleLabel = (label: string): string => label.split(' — ', 1)[0] ?? label

/** Each on a line of its own: the name with its key, what a double press does, why it is off. */
export function barTooltip(label: string, shortcut?: string, reason?: string, options?: string): string {
  return [shortcut ? `${label} (${shortcut})` : label, options, reason].filter(Boolean).join('\n')
}

export interface ControlState {
  disabled: boolean
  tip: string
}

export function useBarControl(control: BarControl, label = control.label): ControlState {
  const readOnly = useContext(RibbonReadOnly)
  const group = useContext(BarGroupState)
  const locked = readOnly && !control.readOnlySafe
  const reason = control.disabled ? control.disabledReason : group.disabled ? group.reason : locked ? READ_ONLY_REASON : undefined
  return { disabled: !!control.disabled || group.disabled || locked, tip: barTooltip(label, control.shortcut, reason) }
}

/** Pressing a control leaves the focus and the selection of the editor where they are. */
export const keepFocus = (event: { preventDefault: () => void }) => event.preventDefault()

/** The attributes that every control has in common. `value`: the present choice, when the control shows that in place of its name. */
export const controlAttributes = (control: BarControl, state: ControlState, kind: string, value?: string) => ({
  'aria-label': [state.tip.replace(/\.?\n/g, '. '), value].filter(Boolean).join(': '),
  'data-tip': state.tip,
  'data-bar-kind': kind,
  'data-bar-semantic': control.semantic,
  'data-testid': control.testid,
  'aria-controls': control.controls,
  disabled: state.disabled,
})
