// Formatting buttons in the header of a text, there while somebody writes in it.
import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import type { ReactNode } from 'react'
import { IconButton, type IconButtonProps } from '../../../lib/kit/IconButton.tsx'
import { BAR_COMMANDS, setLink } from './commands.ts'
import styles from './editor.module.css'

/** `always`: where there is no header that could do without it. */
export function FormatBar({ editor, always, children }: { editor: Editor; always?: boolean; children?: ReactNode }) {
  const state = useEditorState({
    editor,
    selector: ({ editor: own }) => ({
      isShown: own.isEditable && own.isFocused,
      on: BAR_COMMANDS.map((command) => (own.isFocused && command.isActive?.(own) ? 1 : 0)).join(''),
      isLink: own.isFocused && own.isActive('link'),
    }),
  })
  if (!state.isShown && !(always && editor.isEditable)) return null
  return (
    <span className={styles.bar} role="toolbar" aria-label="Formatting" data-no-drag>
      {BAR_COMMANDS.map(({ label, icon, keys, run }, index) => (
        <BarButton
          key={label}
          icon={icon}
          label={label}
          keys={keys}
          on={state.on[index] === '1'}
          onClick={() => run(editor.chain().focus()).run()}
        />
      ))}
      <BarButton icon="link" label="Link" on={state.isLink} onClick={() => void setLink(editor)} />
      {children}
    </span>
  )
}

/** Pressing it leaves the caret where it is. */
export const BarButton = (props: IconButtonProps) => (
  <IconButton small iconSize={16} onMouseDown={(event) => event.preventDefault()} {...props} />
)
