// biome-ignore-all lint/style/noNonNullAssertion: every index is a grid point or state the arrays were sized for
// The way of an orthogonal line round the shapes: a shortest path over a sparse
// grid whose lines are the places where a route can turn.
import { type BoxBounds, inflate, rectsTouch, strictlyInside } from '../boxes.ts'
import type { MapPoint } from '../types.ts'
import { findIdx, lowerIdx, uniqSorted, upperIdx } from './coordinates.ts'
import { Heap } from './heap.ts'

/** Where a search may begin or end. `dir` -1: in any direction. `bias` is the cost of choosing this end. */
export interface SearchEnd {
  point: MapPoint
  dir: number
  bias: number
}

export interface SearchConfig {
  bendPenalty: number
  centerChannels: boolean
  gridStep: number
}

export interface SearchResult {
  pts: MapPoint[]
  /** Which start and which goal the path uses. */
  si: number
  gi: number
  cost: number
}

/** What a found path depends on: shapes that touch no part of it cannot change the path. */
export interface Reach {
  /** Absent: on every shape of the page. */
  region?: BoxBounds
  /** The first region tried in vain while shapes lay outside it; without any such shape the search would have gone on differently. */
  narrower?: BoxBounds
}

export interface OrthoResult {
  found?: SearchResult
  reach: Reach
}

const ANY = -1
const SAME = 1e-9
const BORDER = 1e-6
const DX = [1, 0, -1, 0]
const DY = [0, 1, 0, -1]

const POINT_BLOCKED = 1
const RIGHT_BLOCKED = 2
const DOWN_BLOCKED = 4
const IS_GOAL = 8

// Kept between searches: allocating and clearing them took half the time.
// A state's cost counts only when its mark is that of the running search.
let marks = new Int32Array(0)
let costs = new Float64Array(0)
let before = new Int32Array(0)
let flags = new Uint8Array(0)
let estimates = new Float64Array(0)
let run = 0
const heap = new Heap()

function reserve(points: number, states: number): void {
  if (marks.length < states) {
    const size = Math.ceil(states * 1.5)
    marks = new Int32Array(size)
    costs = new Float64Array(size)
    before = new Int32Array(size)
  }
  if (flags.length < points) {
    const size = Math.ceil(points * 1.5)
    flags = new Uint8Array(size)
    estimates = new Float64Array(size)
  }
  flags.fill(0, 0, points)
  estimates.fill(-1, 0, points)
  if (++run === 0x7fffffff) {
    marks.fill(0)
    run = 1
  }
  heap.size = 0
}

const within = (value: number, low: number, high: number) => value > low && value < high

/** The lines on which a route may turn, and which of them are preferred. */
function gridLines(
  ends: readonly number[],
  edges: readonly number[],
  low: number,
  high: number,
  preferred: readonly number[],
  cfg: SearchConfig,
): { lines: number[]; liked: Uint8Array } {
  const clip = [low, ...uniqSorted(edges).filter((value) => within(value, low, high)), high]
  const favourites = preferred.filter((value) => within(value, low, high))
  if (cfg.centerChannels) {
    for (let i = 0; i + 1 < clip.length; i++) {
      const a = clip[i]!
      const b = clip[i + 1]!
      const middle = (a + b) / 2
      const snapped = cfg.gridStep > 0 ? Math.round(middle / cfg.gridStep) * cfg.gridStep : middle
      favourites.push(within(snapped, a + BORDER, b - BORDER) ? snapped : middle)
    }
  }
  const lines = uniqSorted([...ends, ...clip, ...favourites])
  const liked = new Uint8Array(lines.length)
  for (const value of favourites) {
    const at = findIdx(lines, value)
    if (at >= 0) liked[at] = 1
  }
  return { lines, liked }
}

function block(xs: readonly number[], ys: readonly number[], obstacles: readonly BoxBounds[]): void {
  const nx = xs.length
  for (const box of obstacles) {
    const x1 = lowerIdx(xs, box.x1)
    const x2 = upperIdx(xs, box.x2)
    const y1 = lowerIdx(ys, box.y1)
    const y2 = upperIdx(ys, box.y2)
    if (x1 > x2 || y1 > y2) continue
    const insideX1 = xs[x1]! <= box.x1 + BORDER ? x1 + 1 : x1
    const insideX2 = xs[x2]! >= box.x2 - BORDER ? x2 - 1 : x2
    const insideY1 = ys[y1]! <= box.y1 + BORDER ? y1 + 1 : y1
    const insideY2 = ys[y2]! >= box.y2 - BORDER ? y2 - 1 : y2
    for (let y = insideY1; y <= insideY2; y++) {
      const row = y * nx
      for (let x = x1; x < x2; x++) flags[row + x]! |= RIGHT_BLOCKED
      for (let x = insideX1; x <= insideX2; x++) flags[row + x]! |= POINT_BLOCKED
    }
    for (let y = y1; y < y2; y++) {
      const row = y * nx
      for (let x = insideX1; x <= insideX2; x++) flags[row + x]! |= DOWN_BLOCKED
    }
  }
}

export function searchGrid(
  starts: readonly SearchEnd[],
  goals: readonly SearchEnd[],
  obstacles: readonly BoxBounds[],
  region: BoxBounds,
  prefX: readonly number[],
  prefY: readonly number[],
  cfg: SearchConfig,
): SearchResult | undefined {
  const ends = [...starts, ...goals]
  const obstacleXs: number[] = []
  const obstacleYs: number[] = []
  for (const box of obstacles) {
    obstacleXs.push(box.x1, box.x2)
    obstacleYs.push(box.y1, box.y2)
  }
  const columns = gridLines(
    ends.map((end) => end.point.x),
    obstacleXs,
    region.x1,
    region.x2,
    prefX,
    cfg,
  )
  const rows = gridLines(
    ends.map((end) => end.point.y),
    obstacleYs,
    region.y1,
    region.y2,
    prefY,
    cfg,
  )
  const xs = columns.lines
  const ys = rows.lines
  const nx = xs.length
  const ny = ys.length
  const points = nx * ny
  const states = 4 * points + goals.length
  reserve(points, states)
  block(xs, ys, obstacles)

  const place = (end: SearchEnd) => {
    const x = findIdx(xs, end.point.x)
    const y = findIdx(ys, end.point.y)
    return x < 0 || y < 0 ? -1 : y * nx + x
  }
  const goalAt = goals.map(place)
  if (goalAt.every((at) => at < 0)) return undefined
  for (const at of goalAt) if (at >= 0) flags[at]! |= IS_GOAL

  const { bendPenalty } = cfg
  const estimate = (point: number): number => {
    const known = estimates[point]!
    if (known >= 0) return known
    const x = xs[point % nx]!
    const y = ys[(point / nx) | 0]!
    let least = Number.POSITIVE_INFINITY
    for (let k = 0; k < goals.length; k++) {
      if (goalAt[k]! < 0) continue
      const goal = goals[k]!
      const dx = Math.abs(goal.point.x - x)
      const dy = Math.abs(goal.point.y - y)
      const bend = dx > BORDER && dy > BORDER ? bendPenalty : 0
      const cost = dx + dy + goal.bias + bend
      if (cost < least) least = cost
    }
    estimates[point] = least
    return least
  }
  const improve = (state: number, cost: number, from: number, f: number) => {
    if (marks[state] === run && cost >= costs[state]! - SAME) return
    marks[state] = run
    costs[state] = cost
    before[state] = from
    heap.push(f, cost, state)
  }

  const startAt = starts.map(place)
  for (let k = 0; k < starts.length; k++) {
    const at = startAt[k]!
    const start = starts[k]!
    if (at < 0 || flags[at]! & POINT_BLOCKED) continue
    for (let dir = 0; dir < 4; dir++) {
      if (start.dir === ANY || start.dir === dir) improve(at * 4 + dir, start.bias, -1, start.bias + estimate(at))
    }
  }

  // Enough for any path that is worth finding; bounds the time of one search.
  const most = Math.max(20_000, 3 * states)
  for (let taken = 0; ; ) {
    const state = heap.pop()
    if (state < 0) return undefined
    const g = heap.cost
    if (g > costs[state]! + SAME) continue
    if (++taken > most) return undefined
    if (state >= 4 * points) return tracePath(state, state - 4 * points, g, starts, startAt, goals, xs, ys)

    const point = state >> 2
    const dir = state & 3
    const here = flags[point]!
    if (here & IS_GOAL) {
      for (let k = 0; k < goals.length; k++) {
        if (goalAt[k] !== point) continue
        const goal = goals[k]!
        let arrival = bendPenalty + 1
        if (goal.dir === ANY || goal.dir === dir) arrival = 0
        else if (goal.dir === ((dir + 2) & 3)) arrival = 2 * bendPenalty + 2
        const cost = g + arrival + goal.bias
        improve(4 * points + k, cost, state, cost)
      }
    }
    const x = point % nx
    const y = (point / nx) | 0
    for (let to = 0; to < 4; to++) {
      if (to === ((dir + 2) & 3)) continue
      const x2 = x + DX[to]!
      const y2 = y + DY[to]!
      if (x2 < 0 || y2 < 0 || x2 >= nx || y2 >= ny) continue
      const next = y2 * nx + x2
      const there = flags[next]!
      if (there & POINT_BLOCKED) continue
      const barred =
        to === 0 ? here & RIGHT_BLOCKED : to === 1 ? here & DOWN_BLOCKED : to === 2 ? there & RIGHT_BLOCKED : there & DOWN_BLOCKED
      if (barred) continue
      let cost = g + Math.abs(xs[x2]! - xs[x]!) + Math.abs(ys[y2]! - ys[y]!)
      if (to !== dir) cost += (to & 1 ? columns.liked[x] : rows.liked[y]) ? bendPenalty : bendPenalty + 1
      const nextState = next * 4 + to
      if (marks[nextState] === run && cost >= costs[nextState]! - SAME) continue
      improve(nextState, cost, state, cost + estimate(next))
    }
  }
}

function tracePath(
  last: number,
  gi: number,
  cost: number,
  starts: readonly SearchEnd[],
  startAt: readonly number[],
  goals: readonly SearchEnd[],
  xs: readonly number[],
  ys: readonly number[],
): SearchResult | undefined {
  const nx = xs.length
  const pts: MapPoint[] = []
  let first = before[last]!
  for (let state = first; state >= 0; state = before[state]!) {
    const point = state >> 2
    pts.push({ x: xs[point % nx]!, y: ys[(point / nx) | 0]! })
    first = state
  }
  pts.reverse()
  let si = -1
  for (let k = 0; k < starts.length; k++) {
    const start = starts[k]!
    if (startAt[k] !== first >> 2 || (start.dir !== ANY && start.dir !== (first & 3))) continue
    if (si < 0 || start.bias < starts[si]!.bias) si = k
  }
  if (si < 0) return undefined
  // A path of one point is start and goal at once.
  if (pts.length === 1) pts.push(goals[gi]!.point)
  pts[0] = starts[si]!.point
  pts[pts.length - 1] = goals[gi]!.point
  return { pts, si, gi, cost }
}

export const insideRegion = (result: Pick<SearchResult, 'pts'>, r: BoxBounds) =>
  result.pts.every((p) => p.x >= r.x1 - 0.5 && p.x <= r.x2 + 0.5 && p.y >= r.y1 - 0.5 && p.y <= r.y2 + 0.5)

export function boundsOf(boxes: readonly BoxBounds[]): BoxBounds {
  const bounds = { x1: Number.POSITIVE_INFINITY, y1: Number.POSITIVE_INFINITY, x2: Number.NEGATIVE_INFINITY, y2: Number.NEGATIVE_INFINITY }
  for (const box of boxes) {
    bounds.x1 = Math.min(bounds.x1, box.x1)
    bounds.y1 = Math.min(bounds.y1, box.y1)
    bounds.x2 = Math.max(bounds.x2, box.x2)
    bounds.y2 = Math.max(bounds.y2, box.y2)
  }
  return bounds
}

export const spot = (p: MapPoint): BoxBounds => ({ x1: p.x, y1: p.y, x2: p.x, y2: p.y })

const PADS = [80, 400]

/** Searches near the two ends first and further out only when there is no way. */
export function searchOrtho(
  starts: readonly SearchEnd[],
  goals: readonly SearchEnd[],
  obstacles: readonly BoxBounds[],
  focus: BoxBounds,
  prefX: readonly number[],
  prefY: readonly number[],
  cfg: SearchConfig,
): OrthoResult {
  if (!starts.length || !goals.length) return { reach: {} }
  const ends = [...starts, ...goals]
  const anchor = boundsOf([focus, ...ends.map((end) => spot(end.point))])
  const holdsEnd = (box: BoxBounds) => ends.some((end) => strictlyInside(end.point, box))
  const search = (region: BoxBounds, near: readonly BoxBounds[]) => {
    const found = searchGrid(starts, goals, near, region, prefX, prefY, cfg)
    return found && insideRegion(found, region) ? found : undefined
  }
  let narrower: BoxBounds | undefined
  for (const pad of PADS) {
    const region = inflate(anchor, pad)
    const touching = obstacles.filter((box) => rectsTouch(box, region))
    const near = touching.filter((box) => !holdsEnd(box))
    const found = search(region, near)
    if (found) return { found, reach: { region, narrower } }
    if (touching.length === obstacles.length) {
      // Nothing new lies further out, only more room to go round.
      return { found: search(inflate(anchor, 3 * pad + 200), near), reach: {} }
    }
    narrower ??= region
  }
  const all = obstacles.filter((box) => !holdsEnd(box))
  return { found: search(inflate(boundsOf([anchor, ...all]), 40), all), reach: {} }
}
