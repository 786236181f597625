// The line of a wire: from the nearest edge of one widget to the nearest of the other, in units of the desk.
import type { Rect, Spot } from '../../../../../shared/placement/types.ts'

const HEAD = 9

interface End extends Spot {
  /** The way out of the widget. */
  out: Spot
}

const middle = ({ x, y, width, height }: Rect): Spot => ({ x: x + width / 2, y: y + height / 2 })

/** Where the line leaves a widget towards a point. */
function endTowards(rect: Rect, to: Spot): End {
  const { x, y } = middle(rect)
  const [dx, dy] = [to.x - x, to.y - y]
  if (Math.abs(dx) * rect.height >= Math.abs(dy) * rect.width) {
    const side = dx < 0 ? -1 : 1
    return { x: x + (side * rect.width) / 2, y, out: { x: side, y: 0 } }
  }
  const side = dy < 0 ? -1 : 1
  return { x, y: y + (side * rect.height) / 2, out: { x: 0, y: side } }
}

/** `line` and `head` are paths; `at` is the middle of the line. */
export function wireCurve(source: Rect, target: Rect | Spot): { line: string; head: string; at: Spot } {
  const isPoint = !('width' in target)
  const to = isPoint ? target : middle(target)
  const from = endTowards(source, to)
  const end: End = isPoint ? { ...target, out: { x: -from.out.x, y: -from.out.y } } : endTowards(target, middle(source))
  const bend = Math.min(160, Math.hypot(end.x - from.x, end.y - from.y) / 2)
  const a = { x: from.x + from.out.x * bend, y: from.y + from.out.y * bend }
  // The line ends where the arrow begins.
  const neck = { x: end.x + end.out.x * HEAD, y: end.y + end.out.y * HEAD }
  const b = { x: neck.x + end.out.x * bend, y: neck.y + end.out.y * bend }
  const round = (value: number) => Math.round(value * 10) / 10
  const p = ({ x, y }: Spot) => `${round(x)} ${round(y)}`
  const side = { x: end.out.y * (HEAD / 2), y: end.out.x * (HEAD / 2) }
  const wing = (sign: 1 | -1) => ({ x: neck.x + sign * side.x, y: neck.y + sign * side.y })
  return {
    line: `M${p(from)}C${p(a)} ${p(b)} ${p(neck)}`,
    head: `M${p(end)}L${p(wing(1))}L${p(wing(-1))}z`,
    at: { x: (from.x + 3 * a.x + 3 * b.x + neck.x) / 8, y: (from.y + 3 * a.y + 3 * b.y + neck.y) / 8 },
  }
}
