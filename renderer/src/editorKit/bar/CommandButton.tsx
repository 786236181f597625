// A command as a button of a strip. Whoever shows it draws it anew when `commandState` is another.
import { BarButton, BarDialogButton, BarToggle } from './BarButton.tsx'
import { commandShortcut, type EditorCommand, isOn, runCommand } from './commands.ts'

/** All that a button shows of a command. */
export const commandState = (command: EditorCommand | undefined): string =>
  command ? `${isOn(command)} ${command.label} ${command.icon} ${command.checked?.()}` : ''

interface CommandButtonProps {
  command: EditorCommand
  testid: string
  label?: string
  showLabel?: boolean | undefined
  /** It opens a dialog. */
  dialog?: boolean | undefined
}

export function CommandButton({ command, testid, label = command.label, showLabel, dialog }: CommandButtonProps) {
  const on = isOn(command)
  const shortcut = commandShortcut(command)
  const reason = on ? undefined : command.reason?.()
  const shared = {
    icon: command.icon ?? 'check',
    label,
    testid,
    ...(shortcut && { shortcut }),
    ...(!on && { disabled: true }),
    ...(reason && { disabledReason: reason }),
    ...(showLabel && { showLabel }),
  }
  const run = () => runCommand(command)
  const pressed = command.checked?.()
  if (pressed !== undefined) return <BarToggle {...shared} pressed={pressed} onChange={run} />
  return dialog ? <BarDialogButton {...shared} onOpen={run} /> : <BarButton {...shared} onClick={run} />
}
