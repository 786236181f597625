// Moving boxes snap to the edges and middles of artboards and of other objects. The lines are gathered once, with the press.
import type { DrawBox } from '../../../../shared/draw/doc/types.ts'
import { factsOf } from '../../../../shared/draw/geometry/facts.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { SnapGuide } from '../core/state.ts'

const SNAP_PIXELS = 6
const SAME = 1e-6

/** Sorted. */
export interface SnapLines {
  x: readonly number[]
  y: readonly number[]
}
const sorted = (lines: number[]): number[] => Float64Array.from(lines).sort() as unknown as number[]

export function snapLinesFor(editor: DrawEditor, moving: readonly string[]): SnapLines {
  const { doc, snapOn } = editor.get()
  if (!snapOn) return { x: [], y: [] }
  const ids = new Set(moving)
  const x: number[] = []
  const y: number[] = []
  const add = (box: DrawBox) => {
    x.push(box.x, box.x + box.w / 2, box.x + box.w)
    y.push(box.y, box.y + box.h / 2, box.y + box.h)
  }
  for (const board of doc.artboards) add(board)
  for (const layer of doc.layers) {
    if (layer.kind !== 'vector' || !layer.visible) continue
    for (const object of layer.objects) {
      if (object.type === 'opaque' || object.hidden || ids.has(object.id)) continue
      const { bounds } = factsOf(object)
      if (bounds) add(bounds)
    }
  }
  return { x: sorted(x), y: sorted(y) }
}

function nearest(lines: readonly number[], place: number): number | undefined {
  let low = 0
  let high = lines.length
  while (low < high) {
    const middle = (low + high) >> 1
    if ((lines[middle] as number) < place) low = middle + 1
    else high = middle
  }
  const after = lines[low]
  const before = lines[low - 1]
  if (before === undefined || after === undefined) return after ?? before
  return place - before <= after - place ? before : after
}

/** How much further the box has to go along one axis, and the lines that it then lies on. */
function snapAxis(lines: readonly number[], places: readonly number[], within: number): { by: number; at: number[] } {
  let by: number | undefined
  for (const place of places) {
    const line = nearest(lines, place)
    if (line === undefined || Math.abs(line - place) >= within) continue
    if (by === undefined || Math.abs(line - place) < Math.abs(by)) by = line - place
  }
  if (by === undefined) return { by: 0, at: [] }
  const moved = places.map((place) => place + (by as number))
  const at = moved.filter((place) => Math.abs((nearest(lines, place) ?? Infinity) - place) <= SAME)
  return { by, at: [...new Set(at)] }
}

/** `box` as it was with the press; only lines that it really comes to lie on are shown. */
export function snapMove(
  { x, y }: SnapLines,
  box: DrawBox,
  { dx, dy }: { dx: number; dy: number },
  zoom: number,
): { dx: number; dy: number; guides: SnapGuide[] } {
  const within = SNAP_PIXELS / zoom
  const left = box.x + dx
  const top = box.y + dy
  const across = snapAxis(x, [left, left + box.w / 2, left + box.w], within)
  const down = snapAxis(y, [top, top + box.h / 2, top + box.h], within)
  const guides: SnapGuide[] = [...across.at.map((at) => ({ axis: 'x', at }) as const), ...down.at.map((at) => ({ axis: 'y', at }) as const)]
  return { dx: dx + across.by, dy: dy + down.by, guides }
}
