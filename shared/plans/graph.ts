// The links between the tasks of a plan, and an order in which every task follows those it waits for.
import { MOST_DAYS } from './days.ts'
import type { LinkType, PlanTaskInput } from './types.ts'

export interface Link {
  /** The position of the other task. */
  to: number
  /**
   * The same link is stored at both of its ends, with `to` pointing to the opposite one each time.
   */
  type: LinkType
  lag: number
}
export interface Graph {
  before: Link[][]
  after: Link[][]
  /**
   * Holds each position once, even when there is a cycle.
   */
  order: number[]
  hasCycle: boolean
}

/**
 * NaN and infinite values become 0, and fractions are cut towards zero: 2.9 days count as 2.
 */
const holdDays = (days: number, least: number) => (Number.isFinite(days) ? Math.min(MOST_DAYS, Math.max(least, Math.trunc(days))) : 0)

export const clampDuration = ({ isMilestone, durationDays }: Pick<PlanTaskInput, 'isMilestone' | 'durationDays'>): number =>
  isMilestone ? 0 : holdDays(durationDays, 0)
/**
 * A negative lag is allowed and lets the tasks overlap.
 */
export const clampLag = (lag: number): number => holdDays(lag, -MOST_DAYS)

/**
 * A filled `links` replaces `deps` entirely; the two are not merged.
 */
const linksOf = ({ links, deps }: PlanTaskInput) => (links?.length ? links : deps.map((id) => ({ id, type: 'FS' as const, lag: 0 })))

export function makeGraph(inputs: readonly PlanTaskInput[]): Graph {
  // If an id occurs twice, links to it lead to the later task.
  const places = new Map(inputs.map(({ id }, place) => [id, place]))
  const before: Link[][] = inputs.map(() => [])
  const after: Link[][] = inputs.map(() => [])
  inputs.forEach((input, place) => {
    for (const { id, type, lag } of linksOf(input)) {
      const from = places.get(id)
      // Links to unknown tasks or to the task itself are dropped, as neither could ever be
      // fulfilled.
      if (from === undefined || from === place) continue
      const held = clampLag(lag)
      before[place]?.push({ to: from, type, lag: held })
      after[from]?.push({ to: place, type, lag: held })
    }
  })
  return { before, after, ...putInOrder(before, after) }
}

/** Of the tasks that wait for nothing any more, the first one of the input goes first. What runs in a circle comes last. */
function putInOrder(before: Link[][], after: Link[][]): Pick<Graph, 'order' | 'hasCycle'> {
  // Counts open links, not tasks, so a doubled link is counted twice here and taken off twice
  // below.
  const waiting = before.map((links) => links.length)
  // The weight is the position itself. If task 0 waits for 2 and 1 is free, the order is 1, 2, 0.
  const ready = new Heap((place) => place)
  waiting.forEach((count, place) => {
    if (!count) ready.push(place)
  })
  const order: number[] = []
  for (let place = ready.pop(); place !== undefined; place = ready.pop()) {
    order.push(place)
    for (const { to } of after[place] as Link[]) if (--(waiting[to] as number) === 0) ready.push(to)
  }
  const hasCycle = order.length < before.length
  if (hasCycle) {
    // Tasks behind a circle are left waiting too, and are added here in input order.
    waiting.forEach((count, place) => {
      if (count) order.push(place)
    })
  }
  return { order, hasCycle }
}

export function topoSort(inputs: readonly PlanTaskInput[]): { order: string[]; hasCycle: boolean } {
  const { order, hasCycle } = makeGraph(inputs)
  return { order: order.map((place) => inputs[place]?.id as string), hasCycle }
}

/** Gives out the waiting task with the least weight; of equal ones the first of the plan. */
export class Heap {
  private readonly places: number[] = []
  /**
   * Asked anew at each comparison, so a weight must not change while its place is in the heap.
   */
  private readonly weigh: (place: number) => number
  constructor(weigh: (place: number) => number) {
    this.weigh = weigh
  }

  private isBefore(a: number, b: number): boolean {
    const difference = this.weigh(a) - this.weigh(b)
    return difference < 0 || (difference === 0 && a < b)
  }

  push(place: number): void {
    const { places } = this
    let at = places.length
    while (at) {
      // The children of position n are at 2n + 1 and 2n + 2.
      const above = (at - 1) >> 1
      if (!this.isBefore(place, places[above] as number)) break
      places[at] = places[above] as number
      at = above
    }
    places[at] = place
  }

  pop(): number | undefined {
    const { places } = this
    const first = places[0]
    const last = places.pop()
    // Covers the empty heap, which gives undefined, and the single entry, which is already
    // removed.
    if (last === undefined || !places.length) return first
    let at = 0
    for (;;) {
      let below = 2 * at + 1
      if (below >= places.length) break
      // Moves to the lighter child, so that the one lifted may stand above the other.
      if (below + 1 < places.length && this.isBefore(places[below + 1] as number, places[below] as number)) below++
      if (!this.isBefore(places[below] as number, last)) break
      places[at] = places[below] as number
      at = below
    }
    // Only now is the gap closed: the former last entry settles where no child comes before it.
    places[at] = last
    return first
  }
}
