// Makes corners smooth by pulling handles out of them, smooth anchors into corners by a click, and bends the lines between.
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import { setHandleLinked, stripHandles } from '../../../../shared/draw/geometry/anchors.ts'
import { type AnchorRef, anchorPosition, changeAnchor, convertDrawAnchors, toObjectSpace } from '../../../../shared/draw/ops/anchors.ts'
import { selectDrawAnchors } from '../core/anchorSelection.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { HistoryTransaction } from '../core/history.ts'
import { AnchorOverlay } from './AnchorOverlay.tsx'
import { bendSegment, type HandleDrag, hasAnyHandle, holdHandle, holdSegment, pullHandle, type SegmentDrag } from './anchorGestures.ts'
import { heldStraight } from './constrain.ts'
import { pathHitAt } from './pathHits.ts'
import type { DrawPointerEvent, DrawTool } from './registry.ts'

interface Pull {
  kind: 'pull'
  ref: AnchorRef
  /** With the anchor bare, so that new handles can be pulled out of it. */
  bare: DrawDocV2
  base: DrawDocV2
  txn: HistoryTransaction
  moved: boolean
  hadHandles: boolean
}
type ConvertData = Pull | HandleDrag | SegmentDrag

const MOVE_PIXELS = 3
const put = (editor: DrawEditor, data: ConvertData) => editor.set({ gesture: { toolId: 'anchorConvert', data } })

/** The pen calls it too, with Alt. */
export function pressConvert(editor: DrawEditor, { p }: DrawPointerEvent): void {
  const hit = pathHitAt(editor.get(), p)
  if (!hit) return
  if (hit.kind === 'handle') put(editor, { ...holdHandle(editor, hit.ref, hit.side), smooth: false })
  else if (hit.kind === 'segment') put(editor, holdSegment(editor, hit, p, 'Bend segment'))
  else {
    const { ref } = hit
    const base = editor.doc()
    if (!editor.get().selection.includes(ref.id)) selectDrawAnchors(editor, [ref])
    const bare = changeAnchor(base, ref, stripHandles)
    const txn = editor.history.begin('Convert anchor point')
    put(editor, { kind: 'pull', ref, bare, base, txn, moved: false, hadHandles: hasAnyHandle(base, ref) })
  }
}

function follow(editor: DrawEditor, event: DrawPointerEvent): void {
  const data = editor.get().gesture?.data as ConvertData
  if (data.kind !== 'pull') {
    data.txn.preview(data.kind === 'handle' ? pullHandle(data, event) : bendSegment(data, event))
    put(editor, { ...data, moved: true })
    return
  }
  const from = anchorPosition(data.bare, data.ref)
  const { altKey, p, shiftKey } = event
  if (!from || (!data.moved && Math.hypot(p.x - from.x, p.y - from.y) * editor.get().zoom < MOVE_PIXELS)) return
  const to = toObjectSpace(data.bare, data.ref.id, heldStraight(from, p, shiftKey))
  data.txn.preview(changeAnchor(data.bare, data.ref, (anchor) => setHandleLinked(anchor, 'out', to, altKey ? 'free' : 'mirror')))
  put(editor, { ...data, moved: true })
}

function release(editor: DrawEditor): void {
  const data = editor.get().gesture?.data as ConvertData
  if (data.moved) {
    data.txn.commit()
    return
  }
  data.txn.cancel()
  // A click turns the anchor into the other kind.
  if (data.kind === 'pull')
    editor.history.commit(convertDrawAnchors(editor.doc(), [data.ref], data.hadHandles ? 'corner' : 'smooth'), 'Convert anchor point')
}

export default {
  id: 'anchorConvert',
  label: 'Anchor Point',
  icon: 'line_curve',
  group: 1,
  order: 34,
  key: 'Shift+C',
  flyout: 'pen',
  cursor: 'default',
  overlayOrder: 50,
  anchorTool: true,
  onPointerDown: pressConvert,
  onPointerMove: follow,
  onPointerUp: release,
  Overlay: ({ k, state }) => (state.tool === 'anchorConvert' ? <AnchorOverlay state={state} k={k} /> : null),
} satisfies DrawTool
