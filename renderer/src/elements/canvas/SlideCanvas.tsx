// The surface on which elements are edited. It keeps nothing of the slide: every change goes back to whoever shows it.
import { type ReactNode, type PointerEvent as ReactPointerEvent, useEffect, useRef, useState } from 'react'
import { boxOf, endsOf, inFront } from '../../../../shared/slides/arrange.ts'
import { slideInk } from '../../../../shared/slides/ink.ts'
import { emptyWords } from '../../../../shared/slides/shapeWords.ts'
import { shownCells } from '../../../../shared/slides/tables.ts'
import { hasWords } from '../../../../shared/slides/text.ts'
import { type Box, type LineElement, SLIDE_H, SLIDE_W, type SlideElement } from '../../../../shared/slides/types.ts'
import { ElementView, type ElementViewProps } from '../view/ElementView.tsx'
import type { Marks } from '../view/MarkedText.tsx'
import { slideBackground, useSlideFonts } from '../view/SlideView.tsx'
import { WordsField } from '../words/WordsField.tsx'
import { CellEditor, cellAt, FIRST_CELL, hearCells } from './CellEditor.tsx'
import { HANDLES, type Handle, type SlideCanvasProps } from './canvasProps.ts'
import { clickedBox, startDrag, startLineEnd, startMarquee, startResize, type ToLogical } from './gestures.ts'
import styles from './SlideCanvas.module.css'

const NOTHING_LOCKED: ReadonlySet<string> = new Set()
const isAdditive = (event: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean }) => event.shiftKey || event.ctrlKey || event.metaKey
const CONTROLS = 'button, input, textarea, select, a, [contenteditable="true"]'

export function SlideCanvas(props: SlideCanvasProps) {
  const { slide, theme, width, logicalW = SLIDE_W, logicalH = SLIDE_H, selectedIds, lockedIds = NOTHING_LOCKED, editing } = props
  const { underlay, overlay, placing, embedsInteractive, embedActions, marksFor, readOnly = false } = props
  const surface = useRef<HTMLDivElement>(null)
  const latest = useRef(props)
  latest.current = props
  const [guides, setGuides] = useState<{ x: number | null; y: number | null }>({ x: null, y: null })
  const [marquee, setMarquee] = useState<Box | null>(null)
  /** Pressed or written in last. */
  const [lastCell, setLastCell] = useState({ tableId: '', at: FIRST_CELL })
  useEffect(() => hearCells((tableId, at) => setLastCell({ tableId, at })), [])
  const scale = width / logicalW
  useSlideFonts(slide, theme)

  const toLogical: ToLogical = ({ clientX, clientY }) => {
    const box = surface.current?.getBoundingClientRect()
    if (!box?.width) return { x: 0, y: 0 }
    return { x: ((clientX - box.left) / box.width) * logicalW, y: ((clientY - box.top) / box.height) * logicalH }
  }
  const perPixel = () => logicalW / (surface.current?.getBoundingClientRect().width || width)
  const gesture = { toLogical, perPixel, latest, surface, logicalW, logicalH, lockedIds, setGuides }

  const place = (event: ReactPointerEvent) => {
    const { placing: armed } = latest.current
    if (!armed || event.button !== 0) return false
    event.preventDefault()
    event.stopPropagation()
    startMarquee(event.nativeEvent, toLogical, setMarquee, (box, start, end) => {
      const { kind, defaultW, defaultH } = armed
      const isClick = box.w < 6 && box.h < 6
      const drawn = isClick ? clickedBox(kind, start, { w: defaultW, h: defaultH }, { w: logicalW, h: logicalH }) : box
      const rounded = { x: Math.round(drawn.x), y: Math.round(drawn.y), w: Math.round(drawn.w), h: Math.round(drawn.h) }
      latest.current.onPlace?.(kind, rounded, isClick ? undefined : { ...start, x2: end.x, y2: end.y })
    })
    return true
  }
  const pressSurface = (event: ReactPointerEvent) => {
    if (event.button !== 0 || event.target !== event.currentTarget) return
    startMarquee(event.nativeEvent, toLogical, setMarquee, (box) => {
      const { onSelect, onSelectMany, slide: now } = latest.current
      if (box.w < 4 && box.h < 4) return onSelect(null, false)
      const caught = now.elements.filter((element) => {
        const { x, y, w, h } = boxOf(element)
        return !lockedIds.has(element.id) && x < box.x + box.w && x + w > box.x && y < box.y + box.h && y + h > box.y
      })
      if (caught.length) onSelectMany(caught.map(({ id }) => id))
      else onSelect(null, false)
    })
  }
  const pressElement = (event: ReactPointerEvent, element: SlideElement) => {
    if (event.button !== 0 || lockedIds.has(element.id)) return
    if (element.type === 'table') setLastCell({ tableId: element.id, at: cellAt(event.currentTarget, event) })
    if (editing === element.id) return
    if (embedsInteractive && element.type === 'widget' && (event.target as Element).closest(CONTROLS)) return
    event.stopPropagation()
    const additive = isAdditive(event)
    if (additive || !selectedIds.has(element.id)) latest.current.onSelect(element.id, additive)
    if (!additive && !readOnly) startDrag(event.nativeEvent, element.id, gesture)
  }
  const edit = (event: React.MouseEvent, element: SlideElement) => {
    const { onSetCells, onEditRequest, onEditing } = latest.current
    const isTable = element.type === 'table' && !!onSetCells
    if ((element.type !== 'text' && element.type !== 'shape' && !isTable) || readOnly || lockedIds.has(element.id)) return
    if (editing === element.id) return
    event.stopPropagation()
    if (isTable) setLastCell({ tableId: element.id, at: cellAt(event.currentTarget, event) })
    if (element.type !== 'text' || !onEditRequest?.(element, toLogical(event)))
      onEditing(element.id, { x: event.clientX, y: event.clientY })
  }

  /** A handle can lie over the words of another element: pressed twice, these are meant. */
  const openBeneath = ({ target, clientX, clientY, nativeEvent }: React.MouseEvent) => {
    if (!(target as Element).closest('[data-handles]')) return
    const frames = document.elementsFromPoint(clientX, clientY).map((node) => node.closest<HTMLElement>('[data-element-id]'))
    const frame = frames.find((one) => one && !lockedIds.has(one.dataset.elementId ?? ''))
    if (!frame?.dataset.elementId) return
    latest.current.onSelect(frame.dataset.elementId, false)
    frame.dispatchEvent(new MouseEvent('dblclick', nativeEvent))
  }

  /** The words of a text or shape in a field of their own, where they stand. */
  const wordsOf = (element: SlideElement): ReactNode => {
    if (editing !== element.id || lockedIds.has(element.id) || (element.type !== 'text' && element.type !== 'shape')) return undefined
    const own = hasWords(element) ? element : { ...element, ...emptyWords(theme) }
    return (
      <WordsField host={props.host} pageId={slide.id} element={own} opening={props.opening} onEnd={() => latest.current.onEditing(null)} />
    )
  }
  const cellsOf = (element: SlideElement): ReactNode => {
    if (editing !== element.id || element.type !== 'table') return null
    const { tableId, at } = lastCell
    // Its row may have been removed since.
    const isThere = tableId === element.id && shownCells(element).some((row) => row.some(({ r, c }) => r === at.r && c === at.c))
    const cell = isThere ? at : FIRST_CELL
    return (
      <CellEditor
        table={element}
        at={cell}
        typed={props.opening?.typed}
        onSet={(cells) => latest.current.onSetCells?.(element.id, cells, cell)}
        onMove={(at) => setLastCell({ tableId: element.id, at })}
        onTravel={(intent) => props.host[intent]()}
        onEnd={() => latest.current.onEditing(null)}
      />
    )
  }

  const single = selectedIds.size === 1 ? slide.elements.find(({ id }) => selectedIds.has(id)) : undefined
  const resizable = single && !readOnly && !lockedIds.has(single.id) && editing !== single.id ? single : undefined
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: reached by key through the canvas
    <div
      ref={surface}
      className={styles.surface}
      style={{ width, height: logicalH * scale, background: slideBackground(slide, theme), cursor: placing ? 'crosshair' : undefined }}
      data-slide-canvas
      data-open={props.outside ? (placing ? 'wide' : '') : undefined}
      onPointerDownCapture={place}
      onPointerDown={pressSurface}
      onDoubleClick={openBeneath}
    >
      <div
        className={styles.layer}
        style={{
          width: logicalW,
          height: logicalH,
          scale: String(scale),
          color: slideInk(slide, theme),
          fontFamily: theme.fontBody,
          fontSize: theme.bodyStyle.fontSize,
        }}
      >
        {underlay && inFront(underlay).map((element) => <ElementView key={element.id} element={element} />)}
        {inFront(slide.elements).map((element) => (
          <Frame
            key={element.id}
            element={element}
            isSelected={selectedIds.has(element.id)}
            isInteractive={!!embedsInteractive && element.type === 'widget'}
            marks={marksFor?.(element)}
            scale={scale}
            actions={element.type === 'widget' ? embedActions?.(element) : undefined}
            field={wordsOf(element)}
            onPress={pressElement}
            onEdit={edit}
          >
            {cellsOf(element)}
          </Frame>
        ))}
        {!!props.outside && <i className={styles.veil} />}
        {resizable?.type === 'line' && props.onMoveLine && (
          <LineHandles line={resizable} scale={scale} onPress={(event, end) => startLineEnd(event.nativeEvent, resizable, end, gesture)} />
        )}
        {resizable && resizable.type !== 'line' && (
          <Handles element={resizable} scale={scale} onPress={(event, edge) => startResize(event.nativeEvent, resizable, edge, gesture)} />
        )}
        {guides.x !== null && <i className={styles.guide} style={{ left: guides.x, top: 0, height: logicalH, width: 1 / scale }} />}
        {guides.y !== null && <i className={styles.guide} style={{ top: guides.y, left: 0, width: logicalW, height: 1 / scale }} />}
        {overlay}
        {marquee && (
          <i
            className={styles.marquee}
            style={{ left: marquee.x, top: marquee.y, width: marquee.w, height: marquee.h, borderWidth: 1 / scale }}
          />
        )}
      </div>
    </div>
  )
}

interface FrameProps {
  element: SlideElement
  isSelected: boolean
  isInteractive: boolean
  marks: Marks | undefined
  scale: number
  actions: Pick<ElementViewProps, 'onDisplayChange' | 'onRemove'> | undefined
  field: ReactNode
  onPress: (event: ReactPointerEvent, element: SlideElement) => void
  onEdit: (event: React.MouseEvent, element: SlideElement) => void
  children: ReactNode
}

/** How broad a line is to the pointer. */
const CATCH = 16

/** The room around an element: presses go to it, and a drag moves it as a whole. */
function Frame({ element, isSelected, isInteractive, marks, scale, actions, field, onPress, onEdit, children }: FrameProps) {
  const { id, type, x, y, rotation } = element
  const box = boxOf(element)
  const ends = type === 'line' ? endsOf(element) : null
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: reached by key through the canvas
    <div
      className={ends ? styles.line : styles.frame}
      data-element-id={id}
      data-selected={isSelected || undefined}
      style={
        {
          left: box.x,
          top: box.y,
          width: box.w,
          height: box.h,
          rotate: rotation ? `${rotation}deg` : undefined,
          '--line': `${1 / scale}px`,
        } as React.CSSProperties
      }
      onPointerDown={(event) => onPress(event, element)}
      onDoubleClick={(event) => onEdit(event, element)}
    >
      {ends && (
        <svg className={styles.catch} aria-hidden="true">
          <line x1={ends.x - box.x} y1={ends.y - box.y} x2={ends.x2 - box.x} y2={ends.y2 - box.y} strokeWidth={CATCH} />
        </svg>
      )}
      <div className={isInteractive ? undefined : styles.still} style={{ position: 'absolute', left: x - box.x, top: y - box.y }}>
        <ElementView element={atOrigin(element)} marks={marks} field={field} {...actions} />
      </div>
      {children}
    </div>
  )
}

const origins = new WeakMap<SlideElement, SlideElement>()
/** The frame has its place and its turn. The same element gives the same answer, so that nothing is drawn anew. */
function atOrigin(element: SlideElement): SlideElement {
  const known = origins.get(element)
  if (known) return known
  const { x, y, rotation: _, ...rest } = element
  const moved = { ...rest, x: 0, y: 0 } as SlideElement
  if (moved.type === 'line' && element.type === 'line') {
    if (element.x2 !== undefined) moved.x2 = element.x2 - x
    if (element.y2 !== undefined) moved.y2 = element.y2 - y
  }
  origins.set(element, moved)
  return moved
}

interface HandlesProps {
  element: SlideElement
  scale: number
  onPress: (event: ReactPointerEvent, handle: Handle) => void
}

function Handles({ element: { x, y, w, h, rotation }, scale, onPress }: HandlesProps) {
  const size = 9 / scale
  return (
    <div
      className={styles.handles}
      style={{ left: x, top: y, width: w, height: h, rotate: rotation ? `${rotation}deg` : undefined }}
      data-handles
    >
      {HANDLES.map((handle) => (
        <i
          key={handle}
          className={styles.handle}
          data-handle={handle}
          style={{
            width: size,
            height: size,
            borderWidth: 1.5 / scale,
            left: `${handle.includes('w') ? 0 : handle.includes('e') ? 100 : 50}%`,
            top: `${handle.startsWith('n') ? 0 : handle.startsWith('s') ? 100 : 50}%`,
          }}
          onPointerDown={(event) => {
            event.stopPropagation()
            if (event.button === 0) onPress(event, handle)
          }}
        />
      ))}
    </div>
  )
}

interface LineHandlesProps {
  line: LineElement
  scale: number
  onPress: (event: ReactPointerEvent, end: 'start' | 'end') => void
}

function LineHandles({ line, scale, onPress }: LineHandlesProps) {
  const { x, y, x2, y2 } = endsOf(line)
  const box = boxOf(line)
  const size = 11 / scale
  const places = [
    { end: 'start', left: x, top: y },
    { end: 'end', left: x2, top: y2 },
  ] as const
  return (
    <div
      className={styles.handles}
      style={{
        inset: 0,
        rotate: line.rotation ? `${line.rotation}deg` : undefined,
        transformOrigin: `${box.x + box.w / 2}px ${box.y + box.h / 2}px`,
      }}
      data-handles
    >
      {places.map(({ end, left, top }) => (
        <i
          key={end}
          className={styles.handle}
          data-handle={end}
          style={{ width: size, height: size, borderWidth: 1.5 / scale, borderRadius: '50%', left, top }}
          onPointerDown={(event) => {
            event.stopPropagation()
            if (event.button === 0) onPress(event, end)
          }}
        />
      ))}
    </div>
  )
}
