// A command as a control of the frame. It watches only what it shows.
import { CommandButton, commandState } from '../../editorKit/index.ts'
import type { SlidesContext } from './context.ts'
import { useSlides } from './session.ts'

interface CommandControlProps {
  id: string
  context: SlidesContext
  showLabel?: boolean
  dialog?: boolean
}

export function CommandControl({ id, context, ...look }: CommandControlProps) {
  const command = context.commands.get(`sl-${id}`)
  useSlides(() => commandState(command))
  return command && <CommandButton command={command} testid={`slides-bar-${id}`} {...look} />
}
