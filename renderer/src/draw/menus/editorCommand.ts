// A command of the studio as the kit's menus and buttons take it.
import type { EditorCommand } from '../../editorKit/index.ts'
import type { DrawCommand } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { commandKeys } from '../keys/keyMap.ts'

const capital = (text: string | undefined): string | undefined => text && text.charAt(0).toUpperCase() + text.slice(1)

/**
 * The label is settled here, while `checked`, `enabled` and `reason` ask the editor again at each
 * call.
 */
export function editorCommandOf(editor: DrawEditor, command: DrawCommand, argument?: unknown): EditorCommand {
  const { checked, danger, enabled, icon, id, label, menuLabel, pending } = command
  // A menu has room for one key, so further ones are left out.
  const [combo] = commandKeys(id)
  return {
    id,
    label: menuLabel?.(editor) ?? label,
    ...(icon && { icon }),
    ...(danger && { danger }),
    ...((combo || command.windowKeys) && { keys: command.windowKeys ?? combo?.split('+') ?? [] }),
    ...(checked && { checked: () => checked(editor) }),
    enabled: () => enabled?.(editor) ?? true,
    // A pending command gives that as its reason, ahead of its own.
    reason: () => capital(pending) ?? command.disabledReason?.(editor),
    // Runs by id, so a copy with another label still runs the registered command.
    run: () => editor.run(id, argument),
  }
}
