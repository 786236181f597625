// The tools below marked words. They come when the marking has ended, and never take the focus from the text.
import type { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { commandShortcut, runCommand } from '../../editorKit/index.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { MenuSurface } from '../../lib/kit/Menu.tsx'
import { placeBeside, toStyleLength } from '../../lib/kit/place.ts'
import { layers } from '../../lib/view/overlay.ts'
import { type DocFacts, useFact } from '../facts.ts'
import { commandOf, useDocSession } from '../session.ts'
import { captureStyle, type StyleCapture } from '../textStyle.ts'
import { ApplyStyleAcrossDialog } from './ApplyStyleAcrossDialog.tsx'
import styles from './SelectionTools.module.css'

function hasMarkedWords({ state, isFocused }: Editor): boolean {
  const { selection, doc } = state
  if (!isFocused || selection.empty || selection.$from.parent.type.spec.code) return false
  return (selection instanceof TextSelection || selection.from === 0) && !!doc.textBetween(selection.from, selection.to).trim()
}

export function SelectionTools() {
  const { editor } = useDocSession()
  const [isShown, setShown] = useState(false)
  const [capture, setCapture] = useState<StyleCapture | null>(null)
  useEffect(() => {
    let isPressed = false
    let isDragged = false
    let frame = 0
    const look = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => setShown(!isPressed && !isDragged && !editor.isDestroyed && hasMarkedWords(editor)))
    }
    const onPress = (event: PointerEvent) => {
      isPressed =
        event.type === 'pointerdown' && event.target instanceof Node && !editor.isDestroyed && editor.view.dom.contains(event.target)
      look()
    }
    // Words that are dragged can be dropped right below.
    const onDrag = (event: DragEvent) => {
      isDragged = event.type === 'dragstart'
      look()
    }
    const presses = ['pointerdown', 'pointerup', 'pointercancel'] as const
    const drags = ['dragstart', 'drop', 'dragend'] as const
    for (const name of presses) addEventListener(name, onPress, true)
    for (const name of drags) addEventListener(name, onDrag, true)
    for (const name of ['transaction', 'focus', 'blur'] as const) editor.on(name, look)
    return () => {
      cancelAnimationFrame(frame)
      for (const name of presses) removeEventListener(name, onPress, true)
      for (const name of drags) removeEventListener(name, onDrag, true)
      for (const name of ['transaction', 'focus', 'blur'] as const) editor.off(name, look)
    }
  }, [editor])
  return (
    <>
      {isShown && <Tools onCapture={setCapture} />}
      {capture && <ApplyStyleAcrossDialog editor={editor} capture={capture} onClose={() => setCapture(null)} />}
    </>
  )
}

const canvasOf = (editor: Editor) => editor.view.dom.closest('[data-testid=doc-canvas]')

function Tools({ onCapture }: { onCapture: (capture: StyleCapture) => void }) {
  const { editor, commands } = useDocSession()
  const panel = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const place = () => {
      const own = panel.current
      if (!own || editor.isDestroyed) return
      const { from, to } = editor.state.selection
      const [start, end] = [editor.view.coordsAtPos(from, 1), editor.view.coordsAtPos(to, -1)]
      const left = start.top === end.top ? start.left : end.left
      const words = { left, top: end.top, width: end.right - left, height: end.bottom - end.top }
      const at = placeBeside(words, own.getBoundingClientRect(), 'below', 8)
      own.style.translate = `${toStyleLength(at.left)}px ${toStyleLength(at.top)}px`
      // Words that are scrolled away take their tools along.
      const room = canvasOf(editor)?.getBoundingClientRect()
      own.style.visibility = room && (end.bottom < room.top || end.top > room.bottom) ? 'hidden' : ''
    }
    place()
    editor.on('transaction', place)
    addEventListener('scroll', place, true)
    // The page also moves when a pane opens beside it.
    const sizes = new ResizeObserver(place)
    const canvas = canvasOf(editor)
    if (canvas) sizes.observe(canvas)
    return () => {
      editor.off('transaction', place)
      removeEventListener('scroll', place, true)
      sizes.disconnect()
    }
  }, [editor])
  return createPortal(
    <MenuSurface
      ref={panel}
      role="toolbar"
      aria-label="Marked words"
      className={styles.tools}
      style={{ zIndex: layers.popover }}
      data-testid="doc-selection-tools"
      onMouseDown={(event) => event.preventDefault()}
    >
      <Tool id="bold" state={(facts) => facts.bold} />
      <Tool id="italic" state={(facts) => facts.italic} />
      <Tool id="underline" state={(facts) => facts.underline} />
      <Tool id="highlight" state={(facts) => facts.isHighlighted} />
      <Tool id="insert-link" label="Link" state={(facts) => facts.link} />
      <hr />
      <IconButton
        icon="format_paint"
        label="Apply this style across the whole document"
        small
        onClick={() => onCapture(captureStyle(editor))}
      />
      <IconButton
        icon="auto_awesome"
        label="Rewrite with AI"
        small
        onClick={() => runCommand(commandOf(commands, 'doc-ai-rewrite', 'Tools'))}
      />
    </MenuSurface>,
    document.body,
  )
}

function Tool({ id, label, state }: { id: string; label?: string; state: (facts: DocFacts) => boolean }) {
  const { commands } = useDocSession()
  const command = commandOf(commands, `doc-${id}`, 'Tool')
  const keys = commandShortcut(command)
  return (
    <IconButton
      icon={command.icon ?? ''}
      label={label ?? command.label}
      {...(keys && { keys })}
      small
      on={useFact(state)}
      onClick={() => runCommand(command)}
    />
  )
}
