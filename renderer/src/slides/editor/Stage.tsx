// The open slide, as large as the room allows, with everything that the pointer and the keys do on it.
import { type DragEvent, type KeyboardEvent, type MouseEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { withPlainText } from '../../../../shared/slides/text.ts'
import { SLIDE_H, SLIDE_W } from '../../../../shared/slides/types.ts'
import { buildContextRow, type EditorCommand, runCommand, runCommandShortcut } from '../../editorKit/index.ts'
import {
  ARROWS,
  acceptDrag,
  CLIPBOARD_KEYS,
  canvasChanges,
  copySelection,
  DEFAULT_SIZES,
  isForWords,
  isTyping,
  nextOf,
  nudge,
  type Point,
  pasteFrom,
  placeElement,
  SlideCanvas,
  staysHere,
  takeDrop,
  useStageClipboard,
} from '../../elements/index.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import styles from './editor.module.css'
import { findMarks } from './find.ts'
import { OthersElements } from './OthersElements.tsx'
import { singleOf, slideOf, type Tool, useSlides, useSlidesSession, useTheme } from './session.ts'

const MARGIN = 32
const TOOL_KEYS: Readonly<Record<string, Tool>> = { v: 'select', t: 'text', m: 'rect', l: 'ellipse', '\\': 'line' }
/** The widest slide that fits. */
function useWidth(room: React.RefObject<HTMLElement | null>, aspect: number) {
  const [width, setWidth] = useState(0)
  useLayoutEffect(() => {
    const own = room.current
    if (!own) return
    const measure = () =>
      setWidth(Math.max(120, Math.floor(Math.min(own.clientWidth - 2 * MARGIN, (own.clientHeight - 2 * MARGIN) / aspect))))
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(own)
    return () => observer.disconnect()
  }, [room, aspect])
  return width
}

interface StageProps {
  commands: ReadonlyMap<string, EditorCommand>
  documentId: string
}

export function Stage({ commands, documentId }: StageProps) {
  const session = useSlidesSession()
  const slide = useSlides(slideOf)
  const theme = useTheme()
  const selected = useSlides((state) => state.selected)
  const tool = useSlides((state) => state.tool)
  const search = useSlides((state) => state.search)
  const index = useSlides((state) => state.index)
  const { w, h } = useSlides(({ deck }) => deck.size) ?? { w: SLIDE_W, h: SLIDE_H }
  const room = useRef<HTMLDivElement>(null)
  const [editing, setEditing] = useState<string | null>(null)
  const width = useWidth(room, h / w)
  const placing = useMemo(() => (tool === 'select' ? null : { kind: tool, ...DEFAULT_SIZES[tool] }), [tool])

  useEffect(() => {
    session.stage.current = room.current
  }, [session])
  useStageClipboard(session, room, {
    copy: (data) => copySelection(session, data),
    paste: (data) => pasteFrom(session, data),
    // What was copied on one slide is pasted onto the next as soon as that is pressed.
    isBeside: () => !!session.list.current?.contains(document.activeElement),
  })

  useEffect(() => {
    if (!editing) return
    return () => {
      // The field is gone, and the keys must not go with it.
      if (document.activeElement === document.body) session.focus()
    }
  }, [editing, session])

  const onKeyDown = (event: KeyboardEvent) => {
    if ((isTyping(event.target) && !isForWords(event)) || event.defaultPrevented) return
    const isAnswered = answerKey(event)
    if (isAnswered) event.preventDefault()
    if (isAnswered || staysHere(commands, event.nativeEvent)) event.stopPropagation()
  }
  const answerKey = (event: KeyboardEvent): boolean => {
    const { key, shiftKey, altKey } = event
    const mod = event.ctrlKey || event.metaKey
    const { state } = session
    if (!mod && !altKey) {
      if (key === 'Escape' && state.tool !== 'select') {
        session.store.setState({ tool: 'select' })
        return true
      }
      const armed = TOOL_KEYS[key.toLowerCase()]
      if (armed && !session.readOnly) {
        session.store.setState({ tool: armed })
        return true
      }
    }
    // The page's own clipboard events follow.
    if (mod && CLIPBOARD_KEYS.test(key)) return false
    if (runCommandShortcut(commands.values(), event.nativeEvent)) return true
    if (mod && !shiftKey && key.toLowerCase() === 'y') return runCommand(commands.get('sl-redo'))
    const arrow = ARROWS[key]
    if (!state.selected.size) {
      if (key === 'PageDown' || key === 'PageUp') session.goTo(state.index + (key === 'PageDown' ? 1 : -1))
      else if (key === 'Tab' && !mod && !altKey) return selectNext(shiftKey ? -1 : 1)
      else return false
      return true
    }
    const only = singleOf(state)
    if (key === 'Escape') session.select([])
    else if (key === 'Enter' && !mod && (only?.type === 'text' || only?.type === 'table') && !session.readOnly) setEditing(only.id)
    else if (key === 'Delete') runCommand(commands.get('sl-del'))
    else if (key === 'Tab' && !mod && !altKey) return selectNext(shiftKey ? -1 : 1)
    else if (arrow && !mod && !altKey) nudge(session, arrow[0] * (shiftKey ? 10 : 1), arrow[1] * (shiftKey ? 10 : 1))
    else return false
    return true
  }
  /** From element to element, and out at the end. */
  const selectNext = (by: 1 | -1): boolean => {
    const next = nextOf(session.slide?.elements ?? [], session.state.selected, by)
    if (next !== undefined) session.store.setState({ selected: new Set([next]) })
    return next !== undefined
  }

  const openCanvasMenu = (event: MouseEvent) => {
    const surface = (event.target as Element).closest('[data-slide-canvas]')
    if (session.readOnly || !surface || isTyping(event.target)) return
    event.preventDefault()
    event.stopPropagation()
    const id = (event.target as Element).closest<HTMLElement>('[data-element-id]')?.dataset.elementId
    if (!id) session.select([])
    else if (!session.state.selected.has(id)) session.select([id])
    const rows = (...ids: string[]) => ids.flatMap((one) => commands.get(`sl-${one}`) ?? []).map((command) => buildContextRow(command))
    const groups = id
      ? [
          rows('cut', 'copy', 'paste', 'dup'),
          rows('front', 'forward', 'backward', 'back'),
          rows('group', 'ungroup', 'ch', 'cv'),
          rows('del'),
        ]
      : [rows('paste', 'select-all'), rows('text', 'image', 'shape', 'table', 'chart'), rows('new', 'dup-slide')]
    openMenu(
      event,
      groups.flatMap((group, at) => (at ? [{ separator: true } as const, ...group] : group)),
    )
  }

  if (!slide) {
    return (
      <div ref={room} className={styles.stage}>
        <p>This deck has no slides. Add one to begin.</p>
      </div>
    )
  }
  const toSlide = (event: DragEvent): Point => {
    const box = room.current?.querySelector('[data-slide-canvas]')?.getBoundingClientRect()
    return box
      ? { x: ((event.clientX - box.left) / box.width) * w, y: ((event.clientY - box.top) / box.height) * h }
      : { x: w / 2, y: h / 2 }
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it takes the keys of the slide, as a canvas does
    <div
      ref={room}
      className={styles.stage}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the keys of the slide, as a canvas does
      tabIndex={0}
      data-testid="slides-stage"
      onKeyDown={onKeyDown}
      onContextMenu={openCanvasMenu}
      onPointerDown={(event) => event.target === event.currentTarget && session.select([])}
      onDragOver={(event) => acceptDrag(session, event)}
      onDrop={(event) => takeDrop(session, event, toSlide(event), documentId)}
    >
      {width > 0 && (
        <SlideCanvas
          key={slide.id}
          slide={slide}
          theme={theme}
          width={width}
          logicalW={w}
          logicalH={h}
          selectedIds={selected}
          editing={editing}
          onEditing={setEditing}
          readOnly={session.readOnly}
          placing={placing}
          onPlace={(kind, box, ends) => {
            placeElement(session, kind, box, ends)
            session.focus()
            // Whoever draws a text box goes on typing.
            if (kind === 'text' && session.single) setEditing(session.single.id)
          }}
          {...canvasChanges(session)}
          onSetText={(id, text) =>
            session.changeElement(id, (element) => (element.type === 'text' ? withPlainText(element, text) : element), {
              pageId: slide.id,
              run: `text ${id}`,
            })
          }
          marksFor={(element) => findMarks(search, index, element)}
          overlay={<OthersElements scale={width / w} />}
          embedsInteractive
        />
      )}
    </div>
  )
}
