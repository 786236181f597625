// Draws a path that bends gently through the places that are clicked, and moves the anchors of those that are there.
import type { DrawDocV2, DrawPoint, DrawSubpath } from '../../../../shared/draw/doc/types.ts'
import { autoSmoothHandles, isSmoothAnchor, smoothThroughPoints } from '../../../../shared/draw/geometry/anchors.ts'
import { minus } from '../../../../shared/draw/geometry/cubic.ts'
import { pathData } from '../../../../shared/draw/geometry/path.ts'
import {
  type AnchorRef,
  convertDrawAnchors,
  findPathObject,
  moveAnchorsBy,
  updatePathSubpaths,
} from '../../../../shared/draw/ops/anchors.ts'
import { selectDrawAnchors } from '../core/anchorSelection.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { HistoryTransaction } from '../core/history.ts'
import type { DrawStudioState } from '../core/state.ts'
import { AnchorOverlay } from './AnchorOverlay.tsx'
import { addAnchorOn, hasAnyHandle } from './anchorGestures.ts'
import { ACCENT } from './marquee.tsx'
import { pathHitAt } from './pathHits.ts'
import { finishCurvature } from './penPath.ts'
import type { DrawPointerEvent, DrawTool } from './registry.ts'

interface PointDrag {
  kind: 'point'
  index: number
  last: DrawPoint
}
interface AnchorDrag {
  kind: 'anchor'
  ref: AnchorRef
  start: DrawPoint
  base: DrawDocV2
  txn: HistoryTransaction
  moved: boolean
  /** It was chosen before, as after the first of two presses. */
  again: boolean
  /** For each anchor of the subpath. */
  smooth: readonly boolean[]
}
type CurvatureData = PointDrag | AnchorDrag

const NEAR_PIXELS = 8
const MOVE_PIXELS = 2
const put = (editor: DrawEditor, data: CurvatureData) => editor.set({ gesture: { toolId: 'curvature', data } })

const turnCorner = (editor: DrawEditor, index: number): void => {
  const points = editor.get().curvature?.points ?? []
  const point = points[index]
  if (point) editor.set({ curvature: { points: points.with(index, { ...point, corner: !point.corner }) } })
}
function convert(editor: DrawEditor, ref: AnchorRef): void {
  const { doc } = editor.get()
  const kind = hasAnyHandle(doc, ref) ? 'corner' : 'smooth'
  editor.history.commit(convertDrawAnchors(doc, [ref], kind), kind === 'corner' ? 'Corner point' : 'Smooth point')
  selectDrawAnchors(editor, [ref])
}

function pressDrawn(editor: DrawEditor, { altKey, p }: DrawPointerEvent): void {
  const { curvature, zoom } = editor.get()
  const points = curvature?.points ?? []
  const index = points.findIndex(({ x, y }) => Math.hypot(x - p.x, y - p.y) <= NEAR_PIXELS / zoom)
  if (index === 0 && points.length >= 3 && !altKey) {
    finishCurvature(editor, true)
    return
  }
  const there = points[index]
  if (there && altKey) {
    turnCorner(editor, index)
    return
  }
  if (!there) editor.set({ curvature: { points: [...points, altKey ? { ...p, corner: true } : p] } })
  put(editor, { kind: 'point', index: there ? index : points.length, last: p })
}

function press(editor: DrawEditor, event: DrawPointerEvent): void {
  const { altKey, p } = event
  const state = editor.get()
  const hit = state.curvature ? null : pathHitAt(state, p, { handles: false })
  if (hit?.kind === 'segment' && state.selection.includes(hit.id)) {
    addAnchorOn(editor, hit)
    return
  }
  if (hit?.kind !== 'anchor') {
    pressDrawn(editor, event)
    return
  }
  const { ref } = hit
  if (altKey) {
    convert(editor, ref)
    return
  }
  const again = !!state.anchors[ref.id]?.some(([si, ni]) => si === ref.si && ni === ref.ni)
  selectDrawAnchors(editor, [ref])
  const nodes = findPathObject(state.doc, ref.id)?.path.subpaths[ref.si]?.nodes ?? []
  const smooth = nodes.map((anchor) => isSmoothAnchor(anchor))
  const txn = editor.history.begin('Move anchor point')
  put(editor, { kind: 'anchor', ref, start: p, base: state.doc, txn, moved: false, again, smooth })
}

/** The line goes on bending gently through the moved anchor and the two beside it. */
function smoothedAround(subpath: DrawSubpath, at: number, smooth: readonly boolean[]): DrawSubpath {
  const count = subpath.nodes.length
  const near = new Set([at - 1, at, at + 1].map((place) => (subpath.closed ? (place + count) % count : place)))
  return { ...subpath, nodes: subpath.nodes.map((anchor, ni) => (near.has(ni) && smooth[ni] ? autoSmoothHandles(subpath, ni) : anchor)) }
}
function follow(editor: DrawEditor, { p }: DrawPointerEvent): void {
  const { curvature, gesture, zoom } = editor.get()
  const data = gesture?.data as CurvatureData
  if (data.kind === 'point') {
    const point = curvature?.points[data.index]
    if (!curvature || !point) return
    editor.set({ curvature: { points: curvature.points.with(data.index, { ...point, ...p }) } })
    put(editor, { ...data, last: p })
    return
  }
  const way = minus(p, data.start)
  if (!data.moved && Math.hypot(way.x, way.y) * zoom < MOVE_PIXELS) return
  const { ref } = data
  const moved = moveAnchorsBy(data.base, [ref], way.x, way.y)
  data.txn.preview(
    updatePathSubpaths(moved, ref.id, (subpaths) =>
      subpaths.with(ref.si, smoothedAround(subpaths[ref.si] as DrawSubpath, ref.ni, data.smooth)),
    ),
  )
  put(editor, { ...data, moved: true })
}

function Draft({ k, state: { curvature, cursorPt, gesture } }: { state: DrawStudioState; k: number }) {
  if (!curvature) return null
  const { points } = curvature
  const shown = cursorPt && !gesture ? [...points, cursorPt] : points
  return (
    <g data-testid="draw-curvature-draft" fill="none" stroke={ACCENT} strokeWidth={1.5 * k}>
      <path d={pathData({ subpaths: [{ closed: false, nodes: smoothThroughPoints(shown, false) }] }, false)} />
      {points.map(({ corner, x, y }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: points may lie on each other, and never change places
        <rect key={at} x={x - 3 * k} y={y - 3 * k} width={6 * k} height={6 * k} rx={corner ? 0 : 3 * k} fill="#ffffff" strokeWidth={k} />
      ))}
    </g>
  )
}

export default {
  id: 'curvature',
  label: 'Curvature',
  icon: 'timeline',
  group: 1,
  order: 31,
  key: 'Shift+`',
  flyout: 'pen',
  cursor: 'crosshair',
  overlayOrder: 40,
  anchorTool: true,
  onPointerDown: press,
  onPointerMove: follow,
  // Only the release knows how many presses there were.
  onPointerUp(editor, { detail }) {
    const data = editor.get().gesture?.data as CurvatureData
    if (data.kind === 'point') {
      if (detail >= 2) turnCorner(editor, data.index)
    } else if (data.moved) data.txn.commit()
    else {
      data.txn.cancel()
      if (detail >= 2 && data.again) convert(editor, data.ref)
    }
  },
  onLeave: (editor) => finishCurvature(editor, false),
  Overlay({ k, state }) {
    if (state.tool !== 'curvature') return null
    return (
      <>
        <AnchorOverlay state={state} k={k} hover={!state.curvature} />
        <Draft state={state} k={k} />
      </>
    )
  },
} satisfies DrawTool
