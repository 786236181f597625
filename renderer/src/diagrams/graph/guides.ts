// Helps a hand that moves shapes: lines them up with others, or puts them midway between two.
import type { PlainBox } from '../../../../shared/diagrams/boxes.ts'

/** At `pos` of its axis, from `from` to `to` along the other one. */
export interface GuideLine {
  axis: 'x' | 'y'
  pos: number
  from: number
  to: number
  kind: 'center' | 'edge' | 'gap'
}
export interface SnapResult {
  dx: number
  dy: number
  /** Which of the two came from a guide rather than from chance. */
  snapsX: boolean
  snapsY: boolean
  guides: GuideLine[]
}

/** Beyond the shapes it joins. */
const OVERHANG = 8
const FIELDS = {
  x: { at: 'x', size: 'w', across: 'y', acrossSize: 'h' },
  y: { at: 'y', size: 'h', across: 'x', acrossSize: 'w' },
} as const
type Axis = keyof typeof FIELDS

const anchors = (box: PlainBox, axis: Axis): [number, number, number] => {
  const { at, size } = FIELDS[axis]
  return [box[at], box[at] + box[size] / 2, box[at] + box[size]]
}

interface Spacing {
  by: number
  lines: GuideLine[]
}

/** Midway between the nearest neighbours on both sides. */
function spacingOn(axis: Axis, box: PlainBox, others: readonly PlainBox[], threshold: number): Spacing | undefined {
  const { at, size, across, acrossSize } = FIELDS[axis]
  let [before, after]: [PlainBox | undefined, PlainBox | undefined] = [undefined, undefined]
  for (const other of others) {
    if (other[across] >= box[across] + box[acrossSize] || other[across] + other[acrossSize] <= box[across]) continue
    if (other[at] + other[size] <= box[at] && (!before || other[at] + other[size] > before[at] + before[size])) before = other
    if (other[at] >= box[at] + box[size] && (!after || other[at] < after[at])) after = other
  }
  if (!before || !after) return undefined
  const end = before[at] + before[size]
  const by = (end + after[at] - box[size]) / 2 - box[at]
  if (Math.abs(by) > threshold) return undefined
  const pos = Math.max(before[across], after[across], box[across]) + 4
  const line = { axis: axis === 'x' ? 'y' : 'x', pos, kind: 'gap' } as const
  return {
    by,
    lines: [
      { ...line, from: end, to: box[at] },
      { ...line, from: box[at] + box[size], to: after[at] },
    ],
  }
}

export function equalSpacingSnap(box: PlainBox, others: readonly PlainBox[], threshold: number) {
  const [x, y] = [spacingOn('x', box, others, threshold), spacingOn('y', box, others, threshold)]
  return { dx: x?.by, dy: y?.by, lines: [...(x?.lines ?? []), ...(y?.lines ?? [])] }
}

interface Candidate {
  by: number
  kind: GuideLine['kind']
  pos: number
}

function alignmentOn(axis: Axis, box: PlainBox, others: readonly PlainBox[], threshold: number): Candidate | undefined {
  const own = anchors(box, axis)
  let best: Candidate | undefined
  for (const other of others) {
    const theirs = anchors(other, axis)
    for (let i = 0; i < 3; i++) {
      for (let k = 0; k < 3; k++) {
        const by = (theirs[k] as number) - (own[i] as number)
        if (Math.abs(by) > threshold || (best && Math.abs(by) >= Math.abs(best.by))) continue
        best = { by, kind: i === 1 && k === 1 ? 'center' : 'edge', pos: theirs[k] as number }
      }
    }
  }
  return best
}

function guideOn(axis: Axis, { pos, kind }: Candidate, moved: PlainBox, others: readonly PlainBox[]): GuideLine {
  const { across, acrossSize } = FIELDS[axis]
  let [from, to] = [moved[across], moved[across] + moved[acrossSize]]
  for (const other of others) {
    if (!anchors(other, axis).some((line) => Math.abs(line - pos) < 0.5)) continue
    from = Math.min(from, other[across])
    to = Math.max(to, other[across] + other[acrossSize])
  }
  return { axis, pos, from: from - OVERHANG, to: to + OVERHANG, kind }
}

export function computeSnapGuides(box: PlainBox, others: readonly PlainBox[], threshold: number): SnapResult {
  const spacing = equalSpacingSnap(box, others, threshold)
  const choose = (axis: Axis, gap: number | undefined): Candidate | undefined => {
    const aligned = alignmentOn(axis, box, others, threshold)
    const isNearer = gap !== undefined && (!aligned || Math.abs(gap) < Math.abs(aligned.by))
    return isNearer ? { by: gap, kind: 'gap', pos: 0 } : aligned
  }
  const [x, y] = [choose('x', spacing.dx), choose('y', spacing.dy)]
  const [dx, dy] = [x?.by ?? 0, y?.by ?? 0]
  const moved = { ...box, x: box.x + dx, y: box.y + dy }
  const guides: GuideLine[] = []
  if (x && x.kind !== 'gap') guides.push(guideOn('x', x, moved, others))
  if (y && y.kind !== 'gap') guides.push(guideOn('y', y, moved, others))
  for (const line of spacing.lines) guides.push({ ...line, pos: line.pos + (line.axis === 'x' ? dx : dy) })
  return { dx, dy, snapsX: x !== undefined, snapsY: y !== undefined, guides }
}
