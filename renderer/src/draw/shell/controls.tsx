// What the strips and panels of the studio are made of: `useDraw` to read the open drawing, and the button of a command.
import { useStore } from 'zustand'
import { CommandButton, commandState, type EditorCommand } from '../../editorKit/index.ts'
import type { DrawEditor } from '../core/editor.ts'
import { commandById } from '../core/registry.ts'
import type { DrawStudioState } from '../core/state.ts'
import { editorCommandOf } from '../menus/editorCommand.ts'

/** Draws anew only when the answer is another: give back records that are in the state, or plain values. */
export const useDraw = <Value,>(editor: DrawEditor, read: (state: DrawStudioState) => Value): Value => useStore(editor.store, read)

interface DrawCommandButtonProps {
  editor: DrawEditor
  id: string
  icon?: string
  label?: string
  showLabel?: boolean
  argument?: unknown
  /** It opens a dialog. */
  dialog?: boolean
}

/** Where the pointer is tells no command anything, and it moves all the time: asked then, a row of buttons costs a picture. */
const isOnlyPointer = (a: DrawStudioState, b: DrawStudioState): boolean =>
  (Object.keys(a) as (keyof DrawStudioState)[]).every((key) => key === 'cursorPt' || a[key] === b[key])
function stateReader(command: EditorCommand | undefined): (state: DrawStudioState) => string {
  let known: { state: DrawStudioState; answer: string } | undefined
  return (state) => {
    if (!known || !isOnlyPointer(known.state, state)) known = { state, answer: `${commandState(command)} ${command?.reason?.()}` }
    return known.answer
  }
}

/** Pressed in while the command has a state that is on. Nothing for a command that is not there. */
export function DrawCommandButton({ editor, id, icon, label, showLabel, argument, dialog }: DrawCommandButtonProps) {
  const command = commandById(id)
  const made = command && { ...editorCommandOf(editor, command, argument), ...(icon && { icon }) }
  useStore(editor.store, stateReader(made))
  if (!made) return null
  return <CommandButton command={made} testid={`draw-${id}`} {...(label && { label })} showLabel={showLabel} dialog={dialog} />
}
