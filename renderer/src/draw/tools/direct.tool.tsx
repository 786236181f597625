// Picks and moves single anchors, their handles and the lines between them, and rounds corners by the grips inside them.
import type { DrawDocV2, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { boxBetween, isInBox } from '../../../../shared/draw/geometry/boxes.ts'
import { dot, minus } from '../../../../shared/draw/geometry/cubic.ts'
import { moveAnchorsBy, roundDrawCorners } from '../../../../shared/draw/ops/anchors.ts'
import { moveObjectsBy } from '../../../../shared/draw/ops/arrange.ts'
import { type AnchorRef, selectDrawAnchors, selectedAnchorIndex } from '../core/anchorSelection.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { HistoryTransaction } from '../core/history.ts'
import { AnchorOverlay } from './AnchorOverlay.tsx'
import { changeChoice, chosenAnchors, movingParts } from './anchorChoice.ts'
import { bendSegment, type HandleDrag, holdHandle, holdSegment, pullHandle, type SegmentDrag } from './anchorGestures.ts'
import { heldStraight } from './constrain.ts'
import { DashedBox, type Marquee } from './marquee.tsx'
import { type CornerWidget, cornerWidgets, editablePaths, onPage, pathHitAt, type SegmentHit } from './pathHits.ts'
import type { DrawPointerEvent, DrawTool } from './registry.ts'

interface Held {
  base: DrawDocV2
  txn: HistoryTransaction
  moved: boolean
}
interface Move extends Held {
  kind: 'move'
  start: DrawPoint
  refs: readonly AnchorRef[]
  objects: readonly string[]
  /** Pressed without Shift: a click narrows the choice to it. */
  clicked: AnchorRef | null
}
interface Corner extends Held {
  kind: 'corner'
  refs: readonly AnchorRef[]
  widget: CornerWidget
  result: readonly AnchorRef[]
}
type DirectData = Marquee | Move | Corner | HandleDrag | SegmentDrag

/** A click never holds the hand quite still. */
const MOVE_PIXELS = 2
const WIDGET_REACH = 6

const put = (editor: DrawEditor, data: DirectData) => editor.set({ gesture: { toolId: 'direct', data } })

function holdChosen(editor: DrawEditor, start: DrawPoint, clicked: AnchorRef | null = null): void {
  const { objects, refs } = movingParts(editor.get())
  const txn = editor.history.begin(refs.length ? 'Move anchor point' : 'Move')
  put(editor, { kind: 'move', start, refs, objects, clicked, base: editor.doc(), txn, moved: false })
}

function pressWidget(editor: DrawEditor, { p }: DrawPointerEvent): boolean {
  const state = editor.get()
  const widgets = cornerWidgets(state)
  const widget = widgets.find(({ at }) => Math.hypot(at.x - p.x, at.y - p.y) * state.zoom <= WIDGET_REACH)
  if (!widget) return false
  const txn = editor.history.begin('Round corners')
  put(editor, { kind: 'corner', refs: widgets.map(({ ref }) => ref), widget, base: state.doc, txn, moved: false, result: [] })
  return true
}

/** As a whole: by Alt, or by a press inside. False when Shift took it out. */
function pickWhole(editor: DrawEditor, id: string, shiftKey: boolean): boolean {
  const { anchors, selection } = editor.get()
  const isWhole = selection.includes(id) && !anchors[id]
  const { [id]: _, ...others } = anchors
  if (!shiftKey) {
    if (!isWhole) editor.select([id])
    return true
  }
  editor.set({ selection: isWhole ? selection.filter((one) => one !== id) : [...new Set([...selection, id])], anchors: others })
  return !isWhole
}

function pressAnchor(editor: DrawEditor, ref: AnchorRef, { p, shiftKey }: DrawPointerEvent): void {
  const state = editor.get()
  const isChosen = selectedAnchorIndex(state).has(ref)
  if (shiftKey) {
    changeChoice(editor, [ref], !isChosen)
    if (isChosen) return
  } else if (!isChosen || !state.anchors[ref.id]) selectDrawAnchors(editor, [ref])
  holdChosen(editor, p, shiftKey ? null : ref)
}

function pressSegment(editor: DrawEditor, hit: SegmentHit, { p, shiftKey }: DrawPointerEvent): void {
  const { id, seg, si } = hit
  const count = editablePaths(editor.get()).find(({ object }) => object.id === id)?.object.path.subpaths[si]?.nodes.length ?? 1
  const ends = [seg, (seg + 1) % count].map((ni) => ({ id, si, ni }))
  const areChosen = () => ends.every((ref) => selectedAnchorIndex(editor.get()).has(ref))
  if (shiftKey) changeChoice(editor, ends, !areChosen())
  else if (!areChosen() || !editor.get().anchors[id]) selectDrawAnchors(editor, ends)
  if (!areChosen()) return
  const { selection } = editor.get()
  const isOnly = selectedAnchorIndex(editor.get()).count === 2 && selection.every((one) => one === id)
  if (isOnly) put(editor, holdSegment(editor, hit, p, 'Move segment'))
  else holdChosen(editor, p)
}

/** The pen calls it too, while Ctrl or Cmd is held. */
export function pressDirect(editor: DrawEditor, event: DrawPointerEvent): void {
  const { altKey, p, shiftKey } = event
  if (!altKey && pressWidget(editor, event)) return
  const hit = pathHitAt(editor.get(), p)
  if (hit?.kind === 'handle') {
    put(editor, holdHandle(editor, hit.ref, hit.side))
    return
  }
  if (hit && altKey) {
    const id = hit.kind === 'segment' ? hit.id : hit.ref.id
    const { anchors, selection } = editor.get()
    const { [id]: _, ...others } = anchors
    if (shiftKey) editor.set({ selection: [...new Set([...selection, id])], anchors: others })
    else editor.select([id])
    holdChosen(editor, p)
    return
  }
  if (hit?.kind === 'anchor') {
    pressAnchor(editor, hit.ref, event)
    return
  }
  if (hit?.kind === 'segment') {
    pressSegment(editor, hit, event)
    return
  }
  const object = editor.hitTestDeep(p)
  if (object) {
    if (pickWhole(editor, object.id, shiftKey)) holdChosen(editor, p)
    return
  }
  if (!shiftKey) editor.select([])
  put(editor, { kind: 'marquee', from: p, to: p, additive: shiftKey })
}

function followMove(editor: DrawEditor, data: Move, { p, shiftKey }: DrawPointerEvent): void {
  const way = minus(p, data.start)
  if (!data.moved && Math.hypot(way.x, way.y) * editor.get().zoom < MOVE_PIXELS) return
  const { x, y } = minus(heldStraight(data.start, p, shiftKey), data.start)
  data.txn.preview(moveObjectsBy(moveAnchorsBy(data.base, data.refs, x, y), data.objects, x, y))
  put(editor, { ...data, moved: true })
}
function followCorner(editor: DrawEditor, data: Corner, { p }: DrawPointerEvent): void {
  const { angle, bisector, corner } = data.widget
  const factor = 1 / Math.sin(angle / 2) - 1
  const radius = Math.max(0, dot(minus(p, corner), bisector) / Math.max(1e-6, factor))
  const { doc, refs } = radius > 0 ? roundDrawCorners(data.base, data.refs, radius) : { doc: data.base, refs: [] }
  data.txn.preview(doc)
  editor.status(radius > 0 ? `Corner radius ${Math.round(radius * 10) / 10} px` : null)
  put(editor, { ...data, moved: radius > 0 && doc !== data.base, result: refs })
}
function follow(editor: DrawEditor, event: DrawPointerEvent): void {
  const data = editor.get().gesture?.data as DirectData
  if (data.kind === 'marquee') put(editor, { ...data, to: event.p })
  else if (data.kind === 'move') followMove(editor, data, event)
  else if (data.kind === 'corner') followCorner(editor, data, event)
  else {
    data.txn.preview(data.kind === 'handle' ? pullHandle(data, event) : bendSegment(data, event))
    put(editor, { ...data, moved: true })
  }
}

function chooseInside(editor: DrawEditor, { additive, from, to }: Marquee): void {
  const state = editor.get()
  const box = boxBetween(from, to)
  if (Math.max(box.w, box.h) * state.zoom <= MOVE_PIXELS) return
  const inside = editablePaths(state).flatMap((place) =>
    place.object.path.subpaths.flatMap(({ nodes }, si) =>
      nodes.flatMap((anchor, ni) => (isInBox(box, onPage(place, anchor)) ? [{ id: place.object.id, si, ni }] : [])),
    ),
  )
  selectDrawAnchors(editor, additive ? [...chosenAnchors(state), ...inside] : inside)
}
function release(editor: DrawEditor, { shiftKey }: DrawPointerEvent): void {
  const data = editor.get().gesture?.data as DirectData
  if (data.kind === 'marquee') {
    chooseInside(editor, data)
    return
  }
  if (data.kind === 'corner') editor.status(null)
  if (data.moved) {
    data.txn.commit()
    if (data.kind === 'corner') selectDrawAnchors(editor, data.result)
    return
  }
  data.txn.cancel()
  if (data.kind === 'move' && data.clicked && !shiftKey && selectedAnchorIndex(editor.get()).count > 1)
    selectDrawAnchors(editor, [data.clicked])
}

export default {
  id: 'direct',
  label: 'Direct Selection',
  icon: 'near_me',
  group: 0,
  order: 14,
  key: 'A',
  flyout: 'direct',
  cursor: 'default',
  overlayOrder: 30,
  anchorTool: true,
  onPointerDown: pressDirect,
  onPointerMove: follow,
  onPointerUp: release,
  Overlay({ k, state }) {
    const data = state.gesture?.toolId === 'direct' ? (state.gesture.data as DirectData) : undefined
    return (
      <>
        {state.tool === 'direct' && <AnchorOverlay state={state} k={k} widgets />}
        {data?.kind === 'marquee' && <DashedBox box={boxBetween(data.from, data.to)} k={k} filled />}
      </>
    )
  },
} satisfies DrawTool
