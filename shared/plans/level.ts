// Spreads the tasks of each person so that nobody has two at once.
import { clampDuration, Heap, type Link, makeGraph } from './graph.ts'
import { earliestStartOf } from './schedule.ts'
import type { PlanTaskInput } from './types.ts'

interface Span {
  start: number
  finish: number
}

/** The first free span of that length; it is taken at once. */
function takeSpan(taken: Span[], start: number, days: number): number {
  let at = start
  let place = 0
  for (; place < taken.length; place++) {
    const span = taken[place] as Span
    if (span.start >= at + days) break
    if (span.finish > at) at = span.finish
  }
  taken.splice(place, 0, { start: at, finish: at + days })
  return at
}

/**
 * The new first day of each task that has to wait for its person. Tasks go in the order of their starts, equal ones in that of the
 * list. `personOf` gives null for a task that nobody does or that has to stay where it is.
 */
export function levelTasks(inputs: readonly PlanTaskInput[], personOf: (id: string) => string | null): Map<string, number> {
  const { before, after, order } = makeGraph(inputs)
  const starts = inputs.map(() => 0)
  const finishes = inputs.map(() => 0)
  const waiting = before.map((links) => links.length)
  const placed = new Set<number>()
  const taken = new Map<string, Span[]>()
  const moved = new Map<string, number>()
  const ready = new Heap((place) => starts[place] as number)
  const offer = (place: number) => {
    const input = inputs[place] as PlanTaskInput
    starts[place] = earliestStartOf(input, before[place] as Link[], clampDuration(input), starts, finishes)
    ready.push(place)
  }
  const place = (at: number) => {
    placed.add(at)
    const input = inputs[at] as PlanTaskInput
    const days = clampDuration(input)
    const person = personOf(input.id)
    if (person !== null && days) {
      const spans = taken.get(person) ?? []
      taken.set(person, spans)
      const start = takeSpan(spans, starts[at] as number, days)
      if (start > (starts[at] as number)) moved.set(input.id, start)
      starts[at] = start
    }
    finishes[at] = (starts[at] as number) + days
    for (const { to } of after[at] as Link[]) if (--(waiting[to] as number) === 0 && !placed.has(to)) offer(to)
  }
  waiting.forEach((count, at) => {
    if (!count) offer(at)
  })
  // What runs in a circle never gets ready by itself and takes its turn in the order of the plan.
  for (const next of order) {
    for (let at = ready.pop(); at !== undefined; at = ready.pop()) place(at)
    if (placed.has(next)) continue
    offer(next)
  }
  for (let at = ready.pop(); at !== undefined; at = ready.pop()) place(at)
  return moved
}
