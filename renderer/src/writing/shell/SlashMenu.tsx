// The list behind "/" in a document.
import type { Editor } from '@tiptap/core'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { MenuSurface } from '../../lib/kit/Menu.tsx'
import { toStyleLength } from '../../lib/kit/place.ts'
import { layers } from '../../lib/view/overlay.ts'
import { dismissSlash, findSlashCommands, type SlashQuery } from '../extensions/slashCommand.ts'
import styles from './SlashMenu.module.css'

export function SlashMenu({ editor }: { editor: Editor }) {
  const [query, setQuery] = useState<SlashQuery | null>(editor.storage.slashCommand.query)
  useEffect(() => {
    const { watchers } = editor.storage.slashCommand
    watchers.add(setQuery)
    return () => void watchers.delete(setQuery)
  }, [editor])
  return query ? <OpenMenu editor={editor} query={query} /> : null
}

function OpenMenu({ editor, query }: { editor: Editor; query: SlashQuery }) {
  const items = findSlashCommands(query.query)
  const panel = useRef<HTMLDivElement>(null)
  const start = query.isInWord ? -1 : 0
  const [chosen, setChosen] = useState({ query: query.query, index: start })
  const active = chosen.query === query.query ? chosen.index : start
  const setActive = (index: number) => setChosen({ query: query.query, index })
  const run = (index: number) => items[index]?.command(editor, { from: query.from, to: query.to })

  const onKey = (event: KeyboardEvent): boolean => {
    if (event.isComposing) return false
    if (event.key === 'Escape') dismissSlash(editor)
    else if (event.key === 'ArrowDown' && items.length) setActive((active + 1) % items.length)
    else if (event.key === 'ArrowUp' && items.length) setActive((Math.max(active, 0) - 1 + items.length) % items.length)
    else if (event.key === 'Enter' && items[active]) run(active)
    else return false
    event.preventDefault()
    event.stopPropagation()
    return true
  }
  const latest = useRef(onKey)
  latest.current = onKey
  useEffect(() => {
    const storage = editor.storage.slashCommand
    storage.onKeyDown = (event) => latest.current(event)
    const onPress = (event: PointerEvent) => {
      if (!panel.current?.contains(event.target as Node)) dismissSlash(editor)
    }
    addEventListener('pointerdown', onPress, true)
    return () => {
      storage.onKeyDown = null
      removeEventListener('pointerdown', onPress, true)
    }
  }, [editor])

  useLayoutEffect(() => {
    const own = panel.current
    if (!own) return
    const caret = editor.view.coordsAtPos(query.to)
    const { width, height } = own.getBoundingClientRect()
    const below = caret.bottom + 6
    own.style.left = `${toStyleLength(Math.max(4, Math.min(caret.left, innerWidth - width - 4)))}px`
    own.style.top = `${toStyleLength(below + height > innerHeight - 4 ? Math.max(4, caret.top - height - 6) : below)}px`
    own.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest' })
  })

  return createPortal(
    <MenuSurface
      ref={panel}
      role="listbox"
      aria-label="Insert"
      className={styles.menu}
      style={{ zIndex: layers.overlay }}
      data-testid="doc-slash-menu"
      onMouseDown={(event) => event.preventDefault()}
    >
      {!items.length && <p>No matching command</p>}
      {items.map((item, index) => (
        <button
          key={item.title}
          type="button"
          role="option"
          tabIndex={-1}
          aria-selected={index === active}
          className={join(styles.row, index === active && styles.active)}
          onPointerMove={() => index !== active && setActive(index)}
          onClick={() => run(index)}
        >
          <SymbolIcon name={item.icon} size={18} />
          <span>
            {item.title}
            <small>{item.subtitle}</small>
          </span>
        </button>
      ))}
    </MenuSurface>,
    document.body,
  )
}
