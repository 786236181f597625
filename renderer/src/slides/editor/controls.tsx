// Controls of the strips that follow a command or the selection. Each watches only what it shows.
import type { SlideElement } from '../../../../shared/slides/types.ts'
import { CommandButton, commandState } from '../../editorKit/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import type { SlidesContext } from './context.ts'
import styles from './editor.module.css'
import { singleOf, useSlides } from './session.ts'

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

/** The one selected element, when it is of that type. */
export function useSingle<T extends SlideElement['type']>(type: T): Extract<SlideElement, { type: T }> | undefined {
  const element = useSlides(singleOf)
  return element?.type === type ? (element as Extract<SlideElement, { type: T }>) : undefined
}

/** Says before a field what its number is; the field itself has a name of its own. */
export const Sign = ({ text, icon }: { text?: string; icon?: string }) => (
  <span className={styles.sign} aria-hidden="true">
    {icon ? <SymbolIcon name={icon} size={16} /> : text}
  </span>
)
