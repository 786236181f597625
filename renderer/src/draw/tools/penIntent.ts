// What a press of the pen would do at a place.
import type { DrawDocV2, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { type AnchorRef, anchorPosition, findPathObject, type PathEndRef, pathEndPosition } from '../../../../shared/draw/ops/anchors.ts'
import type { DrawStudioState } from '../core/state.ts'
import { pathHitAt, type SegmentHit } from './pathHits.ts'

export type PenIntent =
  | { kind: 'new' | 'close' | 'lastAnchor' | 'point' }
  | { kind: 'add'; hit: SegmentHit }
  | { kind: 'delete' | 'convert'; ref: AnchorRef }
  | { kind: 'continue' | 'connect'; end: PathEndRef }

const NEAR_PIXELS = 8

function endAt(doc: DrawDocV2, { id, ni, si }: AnchorRef): PathEndRef | undefined {
  const subpath = findPathObject(doc, id)?.path.subpaths[si]
  if (!subpath || subpath.closed) return undefined
  if (ni === 0) return { id, si, end: 'start' }
  return ni === subpath.nodes.length - 1 ? { id, si, end: 'end' } : undefined
}

function intentWithoutPath(state: DrawStudioState, point: DrawPoint, alt: boolean): PenIntent {
  const hit = pathHitAt(state, point, { handles: false })
  if (hit?.kind === 'anchor') {
    const { ref } = hit
    const isSelected = state.selection.includes(ref.id)
    if (alt && isSelected) return { kind: 'convert', ref }
    const end = endAt(state.doc, ref)
    if (end) return { kind: 'continue', end }
    if (isSelected) return { kind: 'delete', ref }
  }
  if (hit?.kind === 'segment' && state.selection.includes(hit.id)) return { kind: 'add', hit }
  return { kind: 'new' }
}

/** Where the path would close: on its first anchor, or on the other end of the path that it goes on from. */
function closingPlace({ doc, pen, penTarget }: DrawStudioState): DrawPoint | undefined {
  const count = pen?.length ?? 0
  if (!penTarget) return count >= 2 ? pen?.[0] : undefined
  const { end, id, si } = penTarget
  const nodes = findPathObject(doc, id)?.path.subpaths[si]?.nodes.length ?? 0
  if (!nodes || (nodes + count - 1 < 3 && count < 2)) return undefined
  return anchorPosition(doc, { id, si, ni: end === 'end' ? 0 : nodes - 1 })
}

export function penIntentAt(state: DrawStudioState, point: DrawPoint, alt = false): PenIntent {
  const { doc, pen, penTarget, zoom } = state
  const last = pen?.at(-1)
  if (!pen || !last) return intentWithoutPath(state, point, alt)
  const isNear = (place: DrawPoint | undefined) =>
    place !== undefined && Math.hypot(place.x - point.x, place.y - point.y) <= NEAR_PIXELS / zoom
  if (isNear(closingPlace(state))) return { kind: 'close' }
  if (isNear(last) && (pen.length > 1 || penTarget)) return { kind: 'lastAnchor' }
  const hit = pathHitAt(state, point, { handles: false, segments: false })
  const end = hit?.kind === 'anchor' ? endAt(doc, hit.ref) : undefined
  const isOwn = end && penTarget?.id === end.id && penTarget.si === end.si
  return end && !isOwn && pathEndPosition(doc, end) ? { kind: 'connect', end } : { kind: 'point' }
}

/** Beside the pointer. */
export const PEN_SIGNS: Readonly<Record<PenIntent['kind'], string>> = {
  add: '+',
  delete: '−',
  continue: '/',
  connect: '/',
  close: '○',
  lastAnchor: '^',
  convert: '',
  new: '',
  point: '',
}
