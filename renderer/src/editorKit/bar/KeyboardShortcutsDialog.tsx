// The keys of an editor, from its commands.
import { Kbd } from '../../lib/kit/Kbd.tsx'
import { commandShortcut, type EditorCommand } from './commands.ts'
import styles from './KeyboardShortcutsDialog.module.css'
import { OfficeDialog } from './OfficeDialog.tsx'

interface KeyboardShortcutsDialogProps {
  commands: Iterable<EditorCommand>
  /** Keys that belong to no command. */
  more?: readonly (readonly [label: string, keys: string])[]
  onClose: () => void
}

export function KeyboardShortcutsDialog({ commands, more = [], onClose }: KeyboardShortcutsDialogProps) {
  const groups = new Map<string, EditorCommand[]>()
  for (const command of commands) {
    if (!command.keys && !command.otherKeys) continue
    const name = command.group ?? ''
    groups.set(name, [...(groups.get(name) ?? []), command])
  }
  return (
    <OfficeDialog title="Keyboard shortcuts" width={320} onClose={onClose}>
      {!groups.size && <p>This app has no keyboard shortcuts yet.</p>}
      {[...groups].map(([name, list]) => (
        <section key={name} className={styles.group}>
          {name && <h3>{name}</h3>}
          {list.map((command) => (
            <p key={command.id}>
              {command.label}
              <Kbd>{commandShortcut(command) ?? ''}</Kbd>
            </p>
          ))}
        </section>
      ))}
      {more.length > 0 && (
        <section className={styles.group}>
          <h3>Keys</h3>
          {more.map(([label, keys]) => (
            <p key={label}>
              {label}
              <Kbd>{keys}</Kbd>
            </p>
          ))}
        </section>
      )}
    </OfficeDialog>
  )
}
