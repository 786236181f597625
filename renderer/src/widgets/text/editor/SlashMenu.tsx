// The menu that opens when somebody types "/". It goes away as soon as the typing goes on.
import type { Editor } from '@tiptap/core'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { MenuRow, MenuSurface } from '../../../lib/kit/Menu.tsx'
import { toStyleLength } from '../../../lib/kit/place.ts'
import { SLASH_COMMANDS, setLink } from './commands.ts'
import styles from './editor.module.css'

const HEIGHT = 320

interface OpenSlash {
  /** Where the slash stands in the text. */
  at: number
  left: number
  top: number
}

/** `keys` is where the editor asks first. */
export function SlashMenu({ editor, keys }: { editor: Editor; keys: RefObject<((event: KeyboardEvent) => boolean) | null> }) {
  const [open, setOpen] = useState<OpenSlash | null>(null)
  const [active, setActive] = useState(0)
  const panel = useRef<HTMLDivElement>(null)

  const choose = (index: number) => {
    if (!open) return
    const { at } = open
    setOpen(null)
    const command = SLASH_COMMANDS[index]
    if (command)
      command
        .run(
          editor
            .chain()
            .focus()
            .deleteRange({ from: at, to: at + 1 }),
        )
        .run()
    else void setLink(editor, (chain) => chain.deleteRange({ from: at, to: at + 1 }))
  }

  useEffect(() => {
    const openAtCaret = () => {
      const { empty, from, $from } = editor.state.selection
      const before = $from.parent.textBetween(Math.max(0, $from.parentOffset - 2), $from.parentOffset, undefined, '\ufffc')
      if (!empty || $from.parent.type.spec.code || !/^(?:\s?)\/$/.test(before)) return
      const caret = editor.view.coordsAtPos(from)
      const top = caret.bottom + 2 + HEIGHT > innerHeight ? Math.max(8, caret.top - HEIGHT) : caret.bottom + 2
      setActive(0)
      setOpen({ at: from - 1, left: caret.left, top })
    }
    keys.current = (event) => {
      if (open) {
        const count = SLASH_COMMANDS.length + 1
        if (event.key === 'ArrowDown') setActive((active + 1) % count)
        else if (event.key === 'ArrowUp') setActive((active - 1 + count) % count)
        else if (event.key === 'Enter' || event.key === 'Tab') choose(active)
        else if (event.key === 'Escape') setOpen(null)
        else return false
        event.preventDefault()
        event.stopPropagation()
        return true
      }
      // The character is typed as usual; the menu follows it.
      if (event.key === '/' && !event.isComposing && !event.ctrlKey && !event.metaKey) setTimeout(openAtCaret)
      return false
    }
  })

  useEffect(() => {
    if (!open) return
    const { at } = open
    const close = () => setOpen(null)
    const onMove = () => {
      if (editor.state.selection.from !== at + 1 || editor.state.doc.textBetween(at, at + 1) !== '/') close()
    }
    const onPress = (event: PointerEvent) => {
      if (!panel.current?.contains(event.target as Node)) close()
    }
    editor.on('transaction', onMove)
    editor.on('blur', close)
    addEventListener('pointerdown', onPress, true)
    return () => {
      editor.off('transaction', onMove)
      editor.off('blur', close)
      removeEventListener('pointerdown', onPress, true)
    }
  }, [open, editor])

  if (!open) return null
  const rows = [...SLASH_COMMANDS, { label: 'Link', icon: 'link', hint: undefined }]
  return createPortal(
    <MenuSurface
      ref={panel}
      className={styles.slash}
      aria-label="Insert"
      style={{ left: toStyleLength(open.left), top: toStyleLength(open.top) }}
      onMouseDown={(event) => event.preventDefault()}
    >
      {rows.map(({ label, icon, hint }, index) => (
        <MenuRow
          key={label}
          label={label}
          icon={icon}
          end={hint}
          active={index === active}
          onPointerMove={() => setActive(index)}
          onClick={() => choose(index)}
        />
      ))}
    </MenuSurface>,
    document.body,
  )
}
