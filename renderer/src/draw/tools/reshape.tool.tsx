// Bends a selected path by some of its anchors; the others follow the less, the farther away they are.
import type { DrawDocV2, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { boxBetween, isInBox } from '../../../../shared/draw/geometry/boxes.ts'
import { minus } from '../../../../shared/draw/geometry/cubic.ts'
import { insertDrawAnchor, toObjectSpace, updatePathSubpaths } from '../../../../shared/draw/ops/anchors.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { HistoryTransaction } from '../core/history.ts'
import type { DrawStudioState } from '../core/state.ts'
import { ACCENT, DashedBox, type Marquee } from './marquee.tsx'
import { onPage, type PathPlace, pathHitAt, selectedPaths } from './pathHits.ts'
import type { DrawPointerEvent, DrawTool } from './registry.ts'
import { type Focus, reshapedPath } from './reshapeWeights.ts'

interface ReshapeFocus {
  id: string
  focus: Focus
}
interface Drag {
  kind: 'drag'
  id: string
  start: DrawPoint
  /** What the drag bends: with the anchor that the press put in. */
  base: DrawDocV2
  inserted: boolean
  moved: boolean
  txn: HistoryTransaction
}
type ReshapeData = Drag | (Marquee & { id: string })

const STORED = 'reshape.focus'
const MOVE_PIXELS = 2

export const reshapeFocus = ({ toolState }: Pick<DrawStudioState, 'toolState'>): ReshapeFocus | undefined =>
  toolState[STORED] as ReshapeFocus | undefined
const setFocus = (editor: DrawEditor, focus: ReshapeFocus | undefined) =>
  editor.set(({ toolState }) => ({ toolState: { ...toolState, [STORED]: focus } }))
const focusOf = (editor: DrawEditor, id: string): Focus => {
  const held = reshapeFocus(editor.get())
  return held?.id === id ? held.focus : []
}
const isIn = (focus: Focus, si: number, ni: number) => focus.some((pair) => pair[0] === si && pair[1] === ni)
const put = (editor: DrawEditor, data: ReshapeData) => editor.set({ gesture: { toolId: 'reshape', data } })

function press(editor: DrawEditor, { p, shiftKey }: DrawPointerEvent): void {
  const state = editor.get()
  const hit = pathHitAt(state, p, { onlySelected: true, handles: false })
  const drag = (id: string, txn: HistoryTransaction, inserted: boolean) =>
    put(editor, { kind: 'drag', id, start: p, base: editor.doc(), inserted, moved: false, txn })
  if (hit?.kind === 'anchor') {
    const { id, ni, si } = hit.ref
    const before = focusOf(editor, id)
    const isHeld = isIn(before, si, ni)
    let focus: Focus = isHeld ? before : [[si, ni]]
    if (shiftKey) focus = isHeld ? before.filter((pair) => pair[0] !== si || pair[1] !== ni) : [...before, [si, ni]]
    setFocus(editor, { id, focus })
    if (focus.length) drag(id, editor.history.begin('Reshape'), false)
    return
  }
  if (hit?.kind === 'segment') {
    const { doc, ref } = insertDrawAnchor(state.doc, hit)
    if (!ref) return
    const txn = editor.history.begin('Reshape')
    txn.preview(doc)
    const shifted = focusOf(editor, hit.id).map(([si, ni]) => [si, si === ref.si && ni >= ref.ni ? ni + 1 : ni] as const)
    setFocus(editor, { id: hit.id, focus: shiftKey ? [...shifted, [ref.si, ref.ni]] : [[ref.si, ref.ni]] })
    drag(hit.id, txn, true)
    return
  }
  const object = editor.hitTest(p)
  const [target] = selectedPaths(state)
  if (object && !state.selection.includes(object.id)) {
    editor.select([object.id])
    setFocus(editor, undefined)
  } else if (target) put(editor, { kind: 'marquee', id: target.object.id, from: p, to: p, additive: shiftKey })
  else editor.status('Select a path to reshape first.')
}

function follow(editor: DrawEditor, { p }: DrawPointerEvent): void {
  const data = editor.get().gesture?.data as ReshapeData
  if (data.kind === 'marquee') {
    put(editor, { ...data, to: p })
    return
  }
  const focus = focusOf(editor, data.id)
  const isStill = !data.moved && Math.hypot(p.x - data.start.x, p.y - data.start.y) * editor.get().zoom < MOVE_PIXELS
  if (!focus.length || isStill) return
  const way = minus(toObjectSpace(data.base, data.id, p), toObjectSpace(data.base, data.id, data.start))
  data.txn.preview(updatePathSubpaths(data.base, data.id, (subpaths) => reshapedPath({ subpaths }, focus, way).subpaths))
  put(editor, { ...data, moved: true })
}

function release(editor: DrawEditor): void {
  const data = editor.get().gesture?.data as ReshapeData
  if (data.kind === 'drag') {
    if (data.moved || data.inserted) data.txn.commit()
    else data.txn.cancel()
    return
  }
  const box = boxBetween(data.from, data.to)
  const place = selectedPaths(editor.get()).find(({ object }) => object.id === data.id)
  if (!place || (!box.w && !box.h)) return
  const before = data.additive ? focusOf(editor, data.id) : []
  const inside = place.object.path.subpaths.flatMap(({ nodes }, si) =>
    nodes.flatMap((anchor, ni) => (isInBox(box, onPage(place, anchor)) && !isIn(before, si, ni) ? [[si, ni] as const] : [])),
  )
  setFocus(editor, { id: data.id, focus: [...before, ...inside] })
}

function Anchors({ k, place, state }: { place: PathPlace; state: DrawStudioState; k: number }) {
  const held = reshapeFocus(state)
  const focus = held?.id === place.object.id ? held.focus : []
  return place.object.path.subpaths.flatMap(({ nodes }, si) =>
    nodes.map((anchor, ni) => {
      const { x, y } = onPage(place, anchor)
      const isHeld = isIn(focus, si, ni)
      return (
        <rect
          // biome-ignore lint/suspicious/noArrayIndexKey: anchors have no other name than their place
          key={`${si} ${ni}`}
          data-testid={isHeld ? 'draw-reshape-focus' : undefined}
          x={x - 3 * k}
          y={y - 3 * k}
          width={6 * k}
          height={6 * k}
          fill={isHeld ? ACCENT : '#ffffff'}
          stroke={ACCENT}
          strokeWidth={k}
        />
      )
    }),
  )
}

export default {
  id: 'reshape',
  label: 'Reshape',
  icon: 'gesture',
  group: 6,
  order: 116,
  flyout: 'scale',
  cursor: 'crosshair',
  overlayOrder: 42,
  onPointerDown: press,
  onPointerMove: follow,
  onPointerUp: release,
  Overlay({ k, state }) {
    if (state.tool !== 'reshape') return null
    const data = state.gesture?.toolId === 'reshape' ? (state.gesture.data as ReshapeData) : undefined
    return (
      <g pointerEvents="none">
        {selectedPaths(state).map((place) => (
          <Anchors key={place.object.id} place={place} state={state} k={k} />
        ))}
        {data?.kind === 'marquee' && <DashedBox box={boxBetween(data.from, data.to)} k={k} filled />}
      </g>
    )
  },
} satisfies DrawTool
