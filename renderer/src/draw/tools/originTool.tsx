// The tools that turn, scale, shear and mirror the selection about a point that can be put anywhere: each is a line of words, a matrix,
// and `makeOriginTransformTool`.
import type { DrawMatrix, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { editableSelection } from '../../../../shared/draw/ops/selection.ts'
import type { DrawEditor } from '../core/editor.ts'
import { applyMatrixTransform, linearPart, prepareTransform } from '../transform/apply.ts'
import { type Held, holdSelection, showHeld } from '../transform/hold.ts'
import { askTransform, type TransformKind } from '../transform/openDialog.ts'
import { setTransformOrigin, transformOrigin } from '../transform/origin.ts'
import { ORIGIN } from './marquee.tsx'
import type { DrawPointerEvent, DrawTool } from './registry.ts'

export interface OriginToolWords {
  id: TransformKind
  label: string
  icon: string
  order: number
  key?: string
  flyout: string
  /** The name of its step. */
  undo: string
  /** Nothing where there is no sense in it: the pointer on the origin, a scale to nothing. */
  matrix: (origin: DrawPoint, start: DrawPoint, to: DrawPoint, shift: boolean) => DrawMatrix | null
  /** A plain click applies it, once the origin was put somewhere. */
  clickWithOrigin?: 'transform'
}
interface Pending {
  kind: 'pending'
  start: DrawPoint
  alt: boolean
}
interface Drag extends Held {
  kind: 'drag'
  start: DrawPoint
  origin: DrawPoint
  /** Put there by the user. */
  user: boolean
  m: DrawMatrix | null
  copy: boolean
  error?: string | undefined
}
type OriginData = { kind: 'origin' } | Pending | Drag

const ORIGIN_PIXELS = 7
const DRAG_PIXELS = 3

export function makeOriginTransformTool({ clickWithOrigin, matrix, undo, ...words }: OriginToolWords): DrawTool {
  const { id } = words
  const put = (editor: DrawEditor, data: OriginData) => editor.set({ gesture: { toolId: id, data } })

  function press(editor: DrawEditor, { altKey, p }: DrawPointerEvent): void {
    const { doc, selection, zoom } = editor.get()
    if (!editableSelection(doc, selection).length) {
      const hit = editor.hitTest(p)
      if (hit) editor.select([hit.id])
      else editor.status(`Select something to ${undo.toLowerCase()} first.`)
      return
    }
    const origin = transformOrigin(editor.get())?.p
    const isOnOrigin = origin && Math.hypot(origin.x - p.x, origin.y - p.y) * zoom <= ORIGIN_PIXELS
    put(editor, isOnOrigin && !altKey ? { kind: 'origin' } : { kind: 'pending', start: p, alt: altKey })
  }

  function begin(editor: DrawEditor, start: DrawPoint): Drag | undefined {
    const origin = transformOrigin(editor.get())
    const held = origin && holdSelection(editor, undo)
    return held && { kind: 'drag', ...held, start, origin: origin.p, user: origin.user, m: null, copy: false }
  }
  function follow(editor: DrawEditor, { altKey, p, shiftKey }: DrawPointerEvent): void {
    let data = editor.get().gesture?.data as OriginData | undefined
    if (data?.kind === 'origin') setTransformOrigin(editor, p)
    if (data?.kind === 'pending') {
      if (Math.hypot(p.x - data.start.x, p.y - data.start.y) * editor.get().zoom < DRAG_PIXELS) return
      data = begin(editor, data.start)
    }
    if (data?.kind !== 'drag') return
    const { base, origin, start, txn } = data
    const m = matrix(origin, start, p, shiftKey)
    const prepared = m && !data.isCarried ? prepareTransform(editor, m, altKey, base) : undefined
    if (prepared?.error) editor.status(prepared.error)
    put(editor, { ...data, m, copy: altKey, error: prepared?.error })
    if (m && !prepared?.error) showHeld(editor, data, m, () => prepared?.doc ?? base)
    else txn.preview(base)
  }

  function apply(editor: DrawEditor, m: DrawMatrix, { copy, origin, user }: Pick<Drag, 'copy' | 'origin' | 'user'>): void {
    const isDone = applyMatrixTransform(editor, m, {
      label: copy ? `${undo} copy` : undo,
      copy,
      record: user ? { kind: 'absolute' } : { kind: 'ref', ref: 'c' },
      linear: linearPart(m),
    })
    // Copies are another selection, and are turned about the same point.
    if (isDone && user) setTransformOrigin(editor, origin)
  }
  function click(editor: DrawEditor, { alt }: Pending, { p, shiftKey }: DrawPointerEvent): void {
    const origin = transformOrigin(editor.get())
    const m = clickWithOrigin && !alt && origin?.user ? matrix(origin.p, origin.p, p, shiftKey) : null
    if (m && origin) {
      apply(editor, m, { copy: false, origin: origin.p, user: true })
      return
    }
    setTransformOrigin(editor, p)
    if (alt) askTransform(editor, id, p)
  }
  function release(editor: DrawEditor, event: DrawPointerEvent): void {
    const data = editor.get().gesture?.data as OriginData
    if (data.kind === 'pending') click(editor, data, event)
    if (data.kind !== 'drag') return
    data.txn.cancel()
    if (data.m && !data.error) apply(editor, data.m, data)
  }

  return {
    ...words,
    group: 6,
    cursor: 'crosshair',
    overlayOrder: 40,
    onPointerDown: press,
    onPointerMove: follow,
    onPointerUp: release,
    onOptions(editor) {
      const origin = transformOrigin(editor.get())
      askTransform(editor, id, origin?.user ? origin.p : undefined)
    },
    Overlay({ k, state }) {
      if (state.tool !== id || !state.selection.length) return null
      const data = state.gesture?.toolId === id ? (state.gesture.data as OriginData) : undefined
      // While the selection turns its middle moves; the point that it turns about does not.
      const origin = data?.kind === 'drag' ? data.origin : transformOrigin(state)?.p
      if (!origin) return null
      const { x, y } = origin
      return (
        <g data-testid={`draw-${id}-origin`} fill="none" stroke={ORIGIN} strokeWidth={k} pointerEvents="none">
          <circle cx={x} cy={y} r={5 * k} stroke="#ffffff" strokeWidth={4 * k} opacity={0.75} />
          <circle cx={x} cy={y} r={5 * k} strokeWidth={1.5 * k} />
          <path d={`M${x - 10 * k} ${y}h${20 * k}M${x} ${y - 10 * k}v${20 * k}`} />
        </g>
      )
    },
  }
}
