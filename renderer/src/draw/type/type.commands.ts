// Typing into a text that is there.
import { editableSelection } from '../../../../shared/draw/ops/selection.ts'
import { type DrawCommand, guardedRun, guardWhen } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { beginTyping, textObject } from './typing.ts'

const chosenText = (editor: DrawEditor): string | undefined =>
  editableSelection(editor.doc(), editor.get().selection).find((id) => textObject(editor, id))

export const commands: readonly DrawCommand[] = [
  {
    id: 'type.edit',
    label: 'Edit text',
    icon: 'title',
    menu: { path: 'edit', order: 195 },
    ...guardedRun(
      guardWhen((editor) => chosenText(editor) !== undefined, 'Select a text first.'),
      (editor, argument) => {
        const id = typeof argument === 'string' && textObject(editor, argument) ? argument : chosenText(editor)
        if (id !== undefined) beginTyping(editor, id)
      },
    ),
  },
]
