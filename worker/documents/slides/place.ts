// Where things of PowerPoint lie on a slide here: on papers of another shape, and in groups that are scaled, turned or mirrored.
import { type Box, SLIDE_H, SLIDE_W } from '../../../shared/slides/types.ts'
import { childOf, isOn, numberOf, type Xml } from '../package.ts'

/** `turn`: degrees clockwise around the middle, after the mirroring. */
export interface Placed extends Box {
  turn: number
  flipH: boolean
  flipV: boolean
}
export type Place = (own: Placed) => Placed

const TURN = 60_000

function frameOf(holder: Xml | undefined, offset = 'a:off', extent = 'a:ext'): Placed | null {
  const place = childOf(holder, 'a:xfrm', 'p:xfrm')
  const [corner, size] = [childOf(place, offset), childOf(place, extent)]
  const [x, y, w, h] = [numberOf(corner, 'x'), numberOf(corner, 'y'), numberOf(size, 'cx'), numberOf(size, 'cy')]
  if (x === undefined || y === undefined || w === undefined || h === undefined) return null
  return { x, y, w, h, turn: (numberOf(place, 'rot') ?? 0) / TURN, flipH: isOn(place, 'flipH'), flipV: isOn(place, 'flipV') }
}

/** The whole paper in the middle of the slide. `unit`: of the slide, in one point. */
export function placeOnSlide(paper: { width: number; height: number }): { place: Place; unit: number } {
  const scale = Math.min(SLIDE_W / paper.width, SLIDE_H / paper.height)
  const [left, top] = [(SLIDE_W - paper.width * scale) / 2, (SLIDE_H - paper.height * scale) / 2]
  const place: Place = (own) => ({ ...own, x: left + own.x * scale, y: top + own.y * scale, w: own.w * scale, h: own.h * scale })
  return { place, unit: 12_700 * scale }
}

const around = (middle: { x: number; y: number }, { x, y }: { x: number; y: number }, degrees: number) => {
  const angle = (degrees * Math.PI) / 180
  const [dx, dy] = [x - middle.x, y - middle.y]
  return { x: middle.x + dx * Math.cos(angle) - dy * Math.sin(angle), y: middle.y + dx * Math.sin(angle) + dy * Math.cos(angle) }
}
const middleOf = ({ x, y, w, h }: Box) => ({ x: x + w / 2, y: y + h / 2 })

/** What lies in a group has lengths of the group's own. */
export function placeInGroup(group: Xml, outer: Place): Place {
  const properties = childOf(group, 'p:grpSpPr')
  const [shown, inner] = [frameOf(properties), frameOf(properties, 'a:chOff', 'a:chExt')]
  if (!shown || !inner) return outer
  const [across, down] = [inner.w ? shown.w / inner.w : 1, inner.h ? shown.h / inner.h : 1]
  const centre = middleOf(shown)
  return (own) => {
    const [w, h] = [own.w * across, own.h * down]
    const middle = { x: shown.x + (own.x - inner.x) * across + w / 2, y: shown.y + (own.y - inner.y) * down + h / 2 }
    if (shown.flipH) middle.x = 2 * centre.x - middle.x
    if (shown.flipV) middle.y = 2 * centre.y - middle.y
    const { x, y } = around(centre, middle, shown.turn)
    const turn = (shown.flipH === shown.flipV ? own.turn : -own.turn) + shown.turn
    return outer({ x: x - w / 2, y: y - h / 2, w, h, turn, flipH: own.flipH !== shown.flipH, flipV: own.flipV !== shown.flipV })
  }
}

/** What lies in a frame begins at its corner. */
export function placeInFrame(frame: Xml, outer: Place): Place {
  const { x = 0, y = 0 } = frameOf(frame) ?? {}
  return (own) => outer({ ...own, x: own.x + x, y: own.y + y })
}

export function placedIn(holder: Xml | undefined, place: Place): Placed | null {
  const own = frameOf(holder)
  return own && place(own)
}

export const boxOf = ({ x, y, w, h }: Box): Box => ({ x: Math.round(x), y: Math.round(y), w: Math.round(w), h: Math.round(h) })

export const turnOf = ({ turn }: Placed): { rotation?: number } => {
  const rotation = ((Math.round(turn) % 360) + 360) % 360
  return rotation ? { rotation } : {}
}

/** A line goes from corner to corner of its frame. */
export function endsOf(placed: Placed): { x: number; y: number; x2: number; y2: number } {
  const middle = middleOf(placed)
  const [dx, dy] = [(placed.flipH ? -placed.w : placed.w) / 2, (placed.flipV ? -placed.h : placed.h) / 2]
  const from = around(middle, { x: middle.x - dx, y: middle.y - dy }, placed.turn)
  const to = around(middle, { x: middle.x + dx, y: middle.y + dy }, placed.turn)
  return { x: Math.round(from.x), y: Math.round(from.y), x2: Math.round(to.x), y2: Math.round(to.y) }
}
