// The field in which a text of the drawing is typed: exactly over the text, as large and turned as it is.
import { type CSSProperties, useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import { INK } from '../../../../shared/draw/doc/paints.ts'
import type { DrawText } from '../../../../shared/draw/doc/types.ts'
import { frameOf, matrixOf } from '../../../../shared/draw/geometry/facts.ts'
import { multiplyMatrix } from '../../../../shared/draw/geometry/matrix.ts'
import { findDrawObject, parentsMatrix } from '../../../../shared/draw/ops/tree.ts'
import { resolvePaint } from '../../../../shared/draw/render/paint.ts'
import type { DrawStudioController } from '../core/studio.ts'
import { DRAW_FONT, fontOf } from '../core/texts.ts'
import { APP_KEPT_KEYS } from '../keys/defaultKeys.ts'
import { keyComboOf } from '../keys/keyCombo.ts'
import styles from './DrawTextEditor.module.css'
import { endTyping, typeText } from './typing.ts'

/** Room for the letter that has just been typed, before the text is measured anew. */
const SPARE = 1.5

let pen: CanvasRenderingContext2D | null | undefined
/** The drawing puts the first line's foot a font size below the top; the page puts it where the font says. */
function leading(text: DrawText): number {
  pen ??= document.createElement('canvas').getContext('2d')
  if (!pen) return 0
  pen.font = fontOf(text)
  const { fontBoundingBoxAscent: up, fontBoundingBoxDescent: down } = pen.measureText('x')
  const { fontSize, lineHeight = 1.2 } = text
  return fontSize - ((lineHeight * fontSize - up - down) / 2 + up)
}

export function DrawTextEditor({ studio }: { studio: DrawStudioController }) {
  const doc = useStore(studio.store, (state) => state.doc)
  const id = useStore(studio.store, (state) => state.editingText)
  const place = id === null ? undefined : findDrawObject(doc, id)
  const isGone = id !== null && place?.node.type !== 'text'
  // Undone or deleted while it was being typed into.
  useEffect(() => {
    if (isGone) studio.set({ editingText: null })
  }, [isGone, studio])
  if (place?.node.type !== 'text') return null
  const matrix = multiplyMatrix(parentsMatrix(place.parents), matrixOf(place.node))
  return (
    <g transform={`matrix(${matrix.join(' ')})`}>
      <TextField key={place.node.id} studio={studio} object={place.node} />
    </g>
  )
}

/** The ribbon changes how the text looks while one types: it does not end the typing. */
const isInBar = (target: EventTarget | null): boolean =>
  target instanceof Element &&
  !target.closest('[data-draw-canvas]') &&
  !!target.closest('[data-office-shell], [role=listbox], [role=dialog], [role=menu]')

function TextField({ object, studio }: { object: DrawText; studio: DrawStudioController }) {
  const field = useRef<HTMLTextAreaElement>(null)
  const isComposing = useRef(false)
  const { id } = object
  const zoom = useStore(studio.store, (state) => state.zoom)
  const { x, y, w, h } = frameOf(object)

  // What an input method has begun is its own until it is done.
  useLayoutEffect(() => {
    const own = field.current
    if (own && !isComposing.current && own.value !== object.text) own.value = object.text
  }, [object.text])

  useEffect(() => {
    const own = field.current
    if (!own) return
    own.focus({ preventScroll: true })
    own.setSelectionRange(own.value.length, own.value.length)
    // Heard here and not above: keys that are typed mean nothing to the studio or the desk around it.
    const onKey = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.isComposing) {
        event.preventDefault()
        event.stopPropagation()
        studio.ui.focus()
      } else if (!APP_KEPT_KEYS.has(keyComboOf(event)) || event.key === 'Tab') event.stopPropagation()
    }
    const onFocus = ({ target }: FocusEvent) => {
      if (target !== own && !isInBar(target)) studio.set({ editingText: null })
    }
    own.addEventListener('keydown', onKey)
    document.addEventListener('focusin', onFocus)
    return () => {
      own.removeEventListener('keydown', onKey)
      document.removeEventListener('focusin', onFocus)
      endTyping(studio, id)
    }
  }, [studio, id])

  const doc = studio.doc()
  const colour = useMemo(() => {
    const fill = resolvePaint(doc, object.fill)
    return fill.type === 'solid' ? fill.color : INK
  }, [doc, object.fill])
  const look: CSSProperties = {
    fontFamily: object.fontFamily ?? DRAW_FONT,
    fontSize: object.fontSize,
    fontWeight: object.fontWeight ?? 400,
    fontStyle: object.italic ? 'italic' : 'normal',
    lineHeight: object.lineHeight ?? 1.2,
    letterSpacing: object.letterSpacing ?? 0,
    textAlign: object.align ?? 'left',
    color: colour,
    caretColor: colour,
    outlineWidth: 1 / zoom,
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the field's events from the canvas
    <foreignObject
      x={x}
      y={y + leading(object)}
      width={w}
      height={Math.max(h, object.fontSize) + SPARE * object.fontSize}
      className={styles.place}
      data-own-pointer=""
      data-draw-text=""
      onDoubleClick={(event) => event.stopPropagation()}
    >
      <textarea
        ref={field}
        className={styles.field}
        style={{ ...look, height: Math.max(h, object.fontSize) }}
        aria-label="Text"
        data-testid="draw-text-editor"
        defaultValue={object.text}
        spellCheck
        onCompositionStart={() => {
          isComposing.current = true
        }}
        onCompositionEnd={() => {
          isComposing.current = false
        }}
        onChange={(event) => typeText(studio, id, event.target.value)}
        onScroll={(event) => event.currentTarget.scrollTo(0, 0)}
      />
    </foreignObject>
  )
}
