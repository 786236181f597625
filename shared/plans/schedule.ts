// The schedule of a plan: when each task can start, how long it could wait, and which tasks decide when the plan ends.
import { dayOf, startOfDay } from './days.ts'
import { clampDuration, type Graph, type Link, makeGraph } from './graph.ts'
import type { PlanTaskInput, ProjectSchedule, TaskDrift } from './types.ts'

type DayToMs = (offset: number) => number
const plainDays =
  (startMs: number): DayToMs =>
  (offset) =>
    startOfDay(dayOf(startMs) + offset)

/** When a task of that length can start because of one link. */
export function startAfter({ type, lag }: Link, start: number, finish: number, days: number): number {
  if (type === 'SS') return start + lag
  if (type === 'FF') return finish + lag - days
  if (type === 'SF') return start + lag - days
  return finish + lag
}
/** By when it has to be finished so that the task after the link is not late. */
function finishBefore({ type, lag }: Link, latestStart: number, latestFinish: number, days: number): number {
  if (type === 'SS') return latestStart - lag + days
  if (type === 'FF') return latestFinish - lag
  if (type === 'SF') return latestFinish - lag + days
  return latestStart - lag
}

/** The first day on which the links and dates of a task let it start. */
export function earliestStartOf(input: PlanTaskInput, links: readonly Link[], days: number, starts: number[], finishes: number[]): number {
  if (input.mustStartDay !== undefined) return input.mustStartDay
  let start = input.minStartDay ?? 0
  for (const link of links) start = Math.max(start, startAfter(link, starts[link.to] as number, finishes[link.to] as number, days))
  return Math.max(0, start)
}

export function computeSchedule(
  inputs: readonly PlanTaskInput[],
  startMs: number,
  dayToMs: DayToMs = plainDays(startMs),
  graph: Graph = makeGraph(inputs),
): ProjectSchedule {
  const days = inputs.map(clampDuration)
  const starts = inputs.map(() => 0)
  const finishes = inputs.map(() => 0)
  let end = 0
  for (const place of graph.order) {
    const own = days[place] as number
    const start = earliestStartOf(inputs[place] as PlanTaskInput, graph.before[place] as Link[], own, starts, finishes)
    starts[place] = start
    finishes[place] = start + own
    end = Math.max(end, start + own)
  }
  const latestStarts = inputs.map(() => end)
  const latestFinishes = inputs.map(() => end)
  for (let k = graph.order.length - 1; k >= 0; k--) {
    const place = graph.order[k] as number
    const own = days[place] as number
    let finish = end
    for (const link of graph.after[place] as Link[]) {
      finish = Math.min(finish, finishBefore(link, latestStarts[link.to] as number, latestFinishes[link.to] as number, own))
    }
    latestFinishes[place] = finish
    latestStarts[place] = finish - own
  }
  const tasks = inputs.map(({ id, isMilestone, deadlineDay }, place) => {
    const earliestStart = starts[place] as number
    const earliestFinish = finishes[place] as number
    const latestStart = latestStarts[place] as number
    const slackDays = latestStart - earliestStart
    return {
      id,
      isMilestone,
      durationDays: days[place] as number,
      earliestStart,
      earliestFinish,
      latestStart,
      latestFinish: latestFinishes[place] as number,
      slackDays,
      critical: slackDays <= 0,
      deadlineMiss: deadlineDay !== undefined && earliestFinish > deadlineDay,
      startMs: dayToMs(earliestStart),
      endMs: dayToMs(earliestFinish),
    }
  })
  const isCritical = (place: number) => tasks[place]?.critical === true
  return {
    tasks,
    projectDurationDays: end,
    projectEndMs: dayToMs(end),
    criticalPath: longestCriticalChain(graph, isCritical, finishes).map((place) => inputs[place]?.id as string),
    hasCycle: graph.hasCycle,
  }
}

/** The chain with the most tasks; of equally long ones the one that ends last, then the first. */
function longestCriticalChain(graph: Graph, isCritical: (place: number) => boolean, finishes: readonly number[]): number[] {
  const lengths = finishes.map(() => 0)
  const previous = finishes.map(() => -1)
  for (const place of graph.order) {
    if (!isCritical(place)) continue
    // A task of a circle that has not had its turn has no length yet, so that no chain leads back into itself.
    for (const { to } of graph.before[place] as Link[]) {
      if ((lengths[to] as number) > Math.max(0, (lengths[place] as number) - 1)) {
        lengths[place] = (lengths[to] as number) + 1
        previous[place] = to
      }
    }
    lengths[place] ||= 1
  }
  let last = -1
  lengths.forEach((length, place) => {
    const longer = length - (lengths[last] ?? 0)
    if (longer > 0 || (longer === 0 && length > 0 && (finishes[place] as number) > (finishes[last] as number))) last = place
  })
  const chain: number[] = []
  for (let place = last; place >= 0; place = previous[place] as number) chain.push(place)
  return chain.reverse()
}

/** The tasks that were finished later than planned. `finished` has the first free day after each finished task. */
export function detectDrift(schedule: ProjectSchedule, finished: ReadonlyMap<string, number>): TaskDrift[] {
  return schedule.tasks.flatMap(({ id, earliestFinish, slackDays }) => {
    const slipDays = (finished.get(id) ?? 0) - earliestFinish
    return slipDays > 0 ? [{ id, slipDays, pushesSuccessors: slipDays > slackDays }] : []
  })
}

/** Plans anew around what took longer: a late task keeps its start and grows, and what waits for it moves on. */
export function rescheduleOnDrift(
  inputs: readonly PlanTaskInput[],
  startMs: number,
  finished: ReadonlyMap<string, number>,
  dayToMs?: DayToMs,
): ProjectSchedule {
  const graph = makeGraph(inputs)
  const starts = inputs.map(() => 0)
  const finishes = inputs.map(() => 0)
  const adjusted = [...inputs]
  for (const place of graph.order) {
    const input = inputs[place] as PlanTaskInput
    const planned = clampDuration(input)
    const start = earliestStartOf(input, graph.before[place] as Link[], planned, starts, finishes)
    const days = input.isMilestone ? 0 : Math.max(planned, (finished.get(input.id) ?? 0) - start)
    starts[place] = start
    finishes[place] = start + days
    // Without the start held, a link between two ends would move the longer task back to an earlier start.
    if (days > planned) adjusted[place] = { ...input, durationDays: days, minStartDay: start }
  }
  return computeSchedule(adjusted, startMs, dayToMs, graph)
}
