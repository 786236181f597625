// A command as a control of the frame. It watches only what it shows.
import { CommandButton, commandState } from '../../editorKit/index.ts'
import type { DesignContext } from './context.ts'
import { useDesign } from './session.ts'

interface CommandControlProps {
  id: string
  context: DesignContext
  showLabel?: boolean
  dialog?: boolean
}

export function CommandControl({ id, context, ...look }: CommandControlProps) {
  const command = context.commands.get(`ds-${id}`)
  useDesign(() => commandState(command))
  const label = look.showLabel ? command?.barLabel : undefined
  return command && <CommandButton command={command} testid={`design-bar-${id}`} {...look} {...(label && { label })} />
}
