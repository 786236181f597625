// The open slide, as large as the room allows, with everything that the pointer and the keys do on it.
import { type MouseEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { SLIDE_H, SLIDE_W } from '../../../../shared/slides/types.ts'
import { buildContextRow, type EditorCommand } from '../../editorKit/index.ts'
import {
  acceptDrag,
  canvasChanges,
  copySelection,
  DEFAULT_SIZES,
  openElementMenu,
  pagePoint,
  pasteFrom,
  placeElement,
  SlideCanvas,
  takeDrop,
  useGrowingText,
  useStageClipboard,
  useStageKeys,
} from '../../elements/index.ts'
import { takeJustMade } from '../../lib/stores/madeHere.ts'
import styles from './editor.module.css'
import { findMarks } from './find.ts'
import { OthersElements } from './OthersElements.tsx'
import { slideOf, useSlides, useSlidesSession, useTheme } from './session.ts'

const MARGIN = 32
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

  const { onKeyDown, editing, opening, setEditing } = useStageKeys({
    host: session,
    commands,
    command: (name) => commands.get(name === 'delete' ? 'sl-del' : 'sl-redo'),
    hasTool: () => session.state.tool !== 'select',
    arm: (next) => session.store.setState({ tool: next }),
    turnPage: (by) => session.goTo(session.state.index + by),
  })
  // Whoever makes a deck types its title next: as keys of the page the letters would choose tools.
  useEffect(() => {
    const title = session.elements.find((element) => element.type === 'text')
    if (title && !session.readOnly && takeJustMade(documentId)) setEditing(title.id)
  }, [session, documentId, setEditing])
  useGrowingText(session, room, { slide, editing, full: 'The slide is full. Make the text smaller, or go on with it on the next slide.' })

  const openCanvasMenu = (event: MouseEvent) =>
    openElementMenu(event, session, (id) => {
      const rows = (...ids: string[]) => ids.flatMap((one) => commands.get(`sl-${one}`) ?? []).map((command) => buildContextRow(command))
      if (!id) return [rows('paste', 'select-all'), rows('text', 'image', 'shape', 'table', 'chart'), rows('new', 'dup-slide')]
      return [
        rows('cut', 'copy', 'paste', 'dup'),
        rows('front', 'forward', 'backward', 'back'),
        rows('group', 'ungroup', 'ch', 'cv'),
        rows('del'),
      ]
    })

  if (!slide) {
    return (
      <div ref={room} className={styles.stage}>
        <p>This deck has no slides. Add one to begin.</p>
      </div>
    )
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
      onDrop={(event) => takeDrop(session, event, pagePoint(room, event, { w, h }), documentId)}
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
          opening={opening}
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
          marksFor={(element) => findMarks(search, index, element)}
          overlay={<OthersElements scale={width / w} />}
          embedsInteractive
        />
      )}
    </div>
  )
}
