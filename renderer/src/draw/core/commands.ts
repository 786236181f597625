// One command of the drawing studio: everything that is not a gesture of the pointer. Menus, keys, strips, dialogs and the context menu
// reach the studio by the ids of commands alone.
//
// To add some: a file `<name>.commands.ts` in any folder of the studio, with `export const commands: DrawCommand[]`, and `menus` when it
// brings some. The order in a menu goes by `menu.order`; where the hundreds differ, a line stands between.
import { READ_ONLY_REASON } from '../../editorKit/index.ts'
import type { DrawEditor } from './editor.ts'

export interface DrawCommand {
  /** "object.group": what it belongs to, then what it does. */
  id: string
  label: string
  /** In menus, in place of the label. */
  menuLabel?: (editor: DrawEditor) => string
  icon?: string
  /** Shown while no key is bound to it. */
  shortcut?: string
  /** Of the window: it reaches the menus without the studio's own keys. */
  windowKeys?: readonly string[]
  /** "object", or "object/Align" for a submenu. */
  menu?: { path: string; order: number }
  enabled?: (editor: DrawEditor) => boolean
  /** The whole sentence that says why it is off. */
  disabledReason?: (editor: DrawEditor) => string | undefined
  /** It cannot act yet: "<label> <pending>." */
  pending?: string
  /** Run by key while it is off, it says why on the status line. */
  explainsWhenDisabled?: boolean
  checked?: (editor: DrawEditor) => boolean
  /** Drawn in red. */
  danger?: true
  /** Its key acts only while this holds. */
  keyWhen?: (editor: DrawEditor) => boolean
  /** By key the argument is the key event: whoever takes one looks at what it is. */
  run: (editor: DrawEditor, argument?: unknown) => unknown
}
export interface DrawMenu {
  path: string
  label: string
  icon?: string
  order: number
}

/** Nothing when the command may run, else the sentence that says why not. */
export type DrawCommandGuard = (editor: DrawEditor) => string | undefined

export const guardWhen =
  (holds: (editor: DrawEditor) => boolean, reason: string): DrawCommandGuard =>
  (editor) =>
    holds(editor) ? undefined : reason
export const firstReason =
  (...guards: readonly DrawCommandGuard[]): DrawCommandGuard =>
  (editor) => {
    for (const guard of guards) {
      const reason = guard(editor)
      if (reason !== undefined) return reason
    }
    return undefined
  }
export const notReadOnly: DrawCommandGuard = guardWhen((editor) => !editor.get().readOnly, READ_ONLY_REASON)
export const availabilityOf = (guard: DrawCommandGuard) => ({
  enabled: (editor: DrawEditor) => guard(editor) === undefined,
  disabledReason: guard,
})
export const writableOnly = availabilityOf(notReadOnly)

/** Says why it cannot act, whichever way it was asked for. */
export function guardedRun(guard: DrawCommandGuard, action: (editor: DrawEditor, argument?: unknown) => unknown) {
  const whole = firstReason(notReadOnly, guard)
  return {
    ...availabilityOf(whole),
    explainsWhenDisabled: true,
    run(editor: DrawEditor, argument?: unknown) {
      if (editor.get().readOnly) return
      const reason = whole(editor)
      if (reason === undefined) action(editor, argument)
      else editor.status(reason)
    },
  }
}
