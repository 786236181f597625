// AI that writes into a sheet, once the user has seen what.
import { type EditorCommand, readOnlyGate } from '../../editorKit/index.ts'
import { commitEdit } from '../editor/editing.ts'
import type { CommandContext } from '../editor/parts.ts'

export const commands = ({ session }: CommandContext): readonly EditorCommand[] => {
  const gate = readOnlyGate(session.readOnly)
  const open = (id: string) => () => {
    commitEdit(session)
    session.openDialog(id)
  }
  return [
    {
      id: 'sheet-ai-fill',
      label: 'AI fill',
      group: 'AI',
      icon: 'auto_awesome',
      keywords: 'generate complete pattern',
      ...gate,
      run: open('aiFill'),
    },
    {
      id: 'sheet-ai-formula',
      label: 'Write a formula with AI',
      group: 'AI',
      icon: 'function',
      keywords: 'calculate describe suggest',
      ...gate,
      run: open('aiFormula'),
    },
  ]
}
