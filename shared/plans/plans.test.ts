/*
 * Checks the calendar arithmetic, the scheduler, the levelling and the moving of dates, partly on
 * small plans worked out by hand and partly on random ones from fast-check. `task` builds the
 * scheduler's input, `plans` builds whole lists of it with people, and `spans` and
 * `expectLinksKept` read the resulting schedules. The random tests compare a result with a slower
 * second way to get it, or feed it back in and expect no further change. The time zone is shared
 * state: the first test switches it and leaves a fixed one for the tests after it.
 */
import fc from 'fast-check'
import { afterAll, expect, test } from 'vitest'
import {
  DEFAULT_CALENDAR,
  finishOffset,
  isWorking,
  makeDayToMs,
  type ProjectCalendar,
  workingDaysBetween,
  workingOffset,
} from './calendar.ts'
import { dayOf, endOfDay, startOfDay } from './days.ts'
import { topoSort } from './graph.ts'
import { levelTasks } from './level.ts'
import { keepAnchor, moveTask } from './moves.ts'
import { computeSchedule, detectDrift, rescheduleOnDrift } from './schedule.ts'
import type { LinkType, PlanTask, PlanTaskInput, ProjectPlan, ProjectSchedule } from './types.ts'

const home = process.env.TZ
// Values in `process.env` are strings, so assigning undefined would leave the text "undefined" as
// the zone. A zone that was not set is therefore deleted.
afterAll(() => {
  if (home === undefined) delete process.env.TZ
  else process.env.TZ = home
})
/**
 * Months count from 1 here, so `at(3, 2)` is 2 March. The result is local time in whatever zone is
 * set when it is called.
 */
const at = (month: number, day: number, hour = 0) => new Date(2026, month - 1, day, hour).getTime()

/**
 * Holidays lie at 15:00, so a day off has to be recognised by its date and not by an equal
 * timestamp. The week may come out without a working day, which the property has to rule out
 * itself.
 */
const calendars = fc.record({
  workingDays: fc.array(fc.boolean(), { minLength: 7, maxLength: 7 }),
  holidays: fc.array(
    fc.integer({ min: -3, max: 400 }).map((day) => new Date(2026, 0, 1 + day, 15).getTime()),
    { maxLength: 30 },
  ),
})

test('working days are counted as if walking from day to day, in every part of the world', () => {
  for (const zone of ['UTC', 'Europe/Berlin', 'America/New_York', 'Australia/Sydney', 'Africa/Cairo', 'Pacific/Apia']) {
    process.env.TZ = zone
    fc.assert(
      fc.property(calendars, fc.integer({ min: 0, max: 365 }), fc.integer({ min: 0, max: 40 }), (calendar, day, offset) => {
        // `walk` ends only once enough working days have turned up. A week without one is left to
        // the next test.
        fc.pre(calendar.workingDays.includes(true))
        const anchor = new Date(2026, 0, 1 + day, 9).getTime()
        // Only working days use up the count, because `left--` stands behind `isWorking`. With a
        // Monday to Friday week and no holidays, a count of 2 from a Friday passes Friday and
        // Monday and returns Tuesday; a count of 0 gives the first working day from the anchor on.
        const walk = (count: number) => {
          for (let [further, left] = [0, count]; ; further++) {
            // Each date is built from its parts, since adding 24 hours at a time would drift off
            // midnight when the clocks change.
            const date = new Date(2026, 0, 1 + day + further).getTime()
            if (isWorking(date, calendar) && left-- === 0) return date
          }
        }
        const found = makeDayToMs(anchor, calendar)(offset)
        expect(found).toBe(walk(offset))
        expect(workingOffset(anchor, found, calendar)).toBe(offset)
        expect(workingDaysBetween(anchor, found, calendar)).toBe(found > anchor ? offset : 0)
        // A finish is the first free day: work that ends on the evening of offset 0 has finish 1.
        expect(finishOffset(anchor, endOfDay(dayOf(found)), calendar)).toBe(offset + 1)
      }),
      { numRuns: 60 },
    )
  }
  // The loop ends in Pacific/Apia; the tests below get one fixed zone instead.
  process.env.TZ = 'Europe/Berlin'
})

test('days at the edges of the calendar', () => {
  // The year 2, as a slip of the keyboard makes it.
  const early = new Date(2000, 5, 15).setFullYear(2)
  // The `Date` constructor reads years 0 to 99 as 1900 to 1999, so a conversion that passes the
  // year through it would return 1902 here.
  expect(startOfDay(dayOf(early))).toBe(early)
  const none: ProjectCalendar = { workingDays: Array(7).fill(false), holidays: [at(3, 3)] }
  // With no working day in the week, plain days are counted and the holiday on 3 March is not
  // skipped: 1 March plus 4 is 5 March.
  expect(makeDayToMs(at(3, 1), none)(4)).toBe(at(3, 5))
  // A Saturday as the anchor.
  const days = makeDayToMs(at(3, 7), DEFAULT_CALENDAR)
  // Offset 0 is Monday the 9th, a negative offset stops there too, and five working days later it
  // is Monday the 16th.
  expect([days(-1), days(0), days(5)]).toEqual([at(3, 9), at(3, 9), at(3, 16)])
})

/**
 * A link can be as short as `['a']`, which means finish to start without lag. `more` is spread
 * last and so overrides the defaults.
 */
const task = (id: string, durationDays: number, links: [string, LinkType?, number?][] = [], more: Partial<PlanTaskInput> = {}) => ({
  id,
  durationDays,
  deps: [],
  links: links.map(([from, type = 'FS', lag = 0]) => ({ id: from, type, lag })),
  isMilestone: false,
  ...more,
})
const spans = ({ tasks }: ProjectSchedule) => Object.fromEntries(tasks.map((one) => [one.id, [one.earliestStart, one.earliestFinish]]))

test('a link places the later task by its type and lag', () => {
  // Here `a` runs from 0 to 3 and `b` takes 2 days. FF gives 3 - 2 = 1; SF gives 0 - 2 = -2, which
  // is raised to 0.
  const cases: [LinkType, number, start: number][] = [
    ['FS', 0, 3],
    ['FS', -2, 1],
    ['SS', 1, 1],
    ['FF', 0, 1],
    ['SF', 0, 0],
  ]
  for (const [type, lag, start] of cases) {
    expect(spans(computeSchedule([task('a', 3), task('b', 2, [['a', type, lag]])], 0)).b).toEqual([start, start + 2])
  }
  // `mustStartDay` beats the link, so `b` runs from 1 to 3 and misses deadline 2. For that `a`
  // would have to finish by day 1, hence start on -2, which is its slack.
  const fixed = computeSchedule([task('a', 3), task('b', 2, [['a']], { mustStartDay: 1, deadlineDay: 2 })], 0)
  expect(fixed.tasks.map(({ earliestStart, slackDays, deadlineMiss }) => [earliestStart, slackDays, deadlineMiss])).toEqual([
    [0, -2, false],
    [1, 0, true],
  ])
})

test('circles, wild numbers and empty plans end well', () => {
  expect(computeSchedule([], 0)).toMatchObject({ tasks: [], projectDurationDays: 0, criticalPath: [], hasCycle: false })
  const circle = [task('a', 1, [['b']]), task('c', 1), task('b', 1, [['a']])]
  // `c` is free and goes first; the tasks of the circle follow in the order of the list.
  expect(topoSort(circle)).toEqual({ order: ['c', 'a', 'b'], hasCycle: true })
  // `a` goes first and runs from 0 to 1, as `b` has no finish yet; `b` then runs from 1 to 2. `c`
  // has a day to spare and stays out.
  expect(new Set(computeSchedule(circle, 0).criticalPath).size).toBe(2)
  // Lengths and lags are capped at 36,500 and NaN becomes 0, so `b` lands on 36,500 + 36,500.
  // Links to itself or to an unknown task do not hold `x` back.
  const wild = computeSchedule([task('a', 1e12), task('b', Number.NaN, [['a', 'FS', 2e8]]), task('x', 1, [['x'], ['gone']])], 0)
  expect(spans(wild)).toEqual({ a: [0, 36_500], b: [73_000, 73_000], x: [0, 1] })
  // A walk that called itself for each task could run out of stack on a chain this long.
  const chain = Array.from({ length: 20_000 }, (_, k) => task(`t${k}`, 1, k ? [[`t${k - 1}`]] : []))
  expect(computeSchedule(chain, 0).criticalPath).toHaveLength(20_000)
})

test('of two equally long chains the first one counts', () => {
  // `late` ends on day 5 like `d` and is critical too, but a chain of one task loses to `c` and
  // `d`. `a` and `b` have 2 days of slack.
  const fixed = task('late', 1, [], { mustStartDay: 4 })
  const plan = [task('a', 2), task('b', 1, [['a']]), task('c', 1), task('d', 4, [['c']]), fixed]
  expect(computeSchedule(plan, 0).criticalPath).toEqual(['c', 'd'])
  expect(computeSchedule([task('a', 1), task('b', 1)], 0).criticalPath).toEqual(['a'])
})

/** Tasks that may wait for earlier ones of the list, which is then put into another order. */
const plans = fc
  .array(
    fc.record({
      days: fc.integer({ min: 0, max: 9 }),
      min: fc.option(fc.integer({ min: 0, max: 12 }), { nil: undefined }),
      links: fc.array(
        fc.tuple(fc.nat(), fc.constantFrom('FS' as const, 'SS' as const, 'FF' as const, 'SF' as const), fc.integer({ min: -4, max: 5 })),
        { maxLength: 3 },
      ),
      person: fc.constantFrom('Ana', 'Ben', null),
      turn: fc.nat(),
    }),
    { minLength: 1, maxLength: 25 },
  )
  .map((tasks) => {
    const people = new Map(tasks.map(({ person }, k) => [`t${k}`, person]))
    // Task k links only to tasks with a smaller number, so no circle can arise. The first one gets
    // no links, since `from % 0` would be NaN.
    const inputs = tasks.map(({ days, min, links, turn }, k) => ({
      turn,
      ...task(`t${k}`, days, k ? links.map(([from, type, lag]) => [`t${from % k}`, type, lag] as [string, LinkType, number]) : [], {
        isMilestone: days === 0,
        minStartDay: min,
      }),
    }))
    // Sorting by the random `turn` puts tasks ahead of those they wait for, so nothing may depend
    // on the order of the list.
    return { people, inputs: inputs.sort((a, b) => a.turn - b.turn) as PlanTaskInput[] }
  })

/**
 * Suits only inputs without `mustStartDay`, which is allowed to break links.
 */
function expectLinksKept(inputs: readonly PlanTaskInput[], schedule: ProjectSchedule) {
  const tasks = new Map(schedule.tasks.map((one) => [one.id, one]))
  for (const { id, links = [], minStartDay = 0 } of inputs) {
    const own = tasks.get(id)
    expect(own?.earliestStart).toBeGreaterThanOrEqual(minStartDay)
    for (const link of links) {
      const before = tasks.get(link.id)
      // The first letter of the type picks the end of the earlier task, the last letter that of
      // the later one. For SF with lag 2 and an earlier start on 3, the own finish must be 5 or
      // more.
      const from = link.type.startsWith('F') ? before?.earliestFinish : before?.earliestStart
      const to = link.type.endsWith('S') ? own?.earliestStart : own?.earliestFinish
      expect(to).toBeGreaterThanOrEqual((from ?? 0) + link.lag)
    }
  }
}

test('no task starts before its links allow, and its slack is exactly what it can wait', () => {
  fc.assert(
    fc.property(plans, fc.nat(), ({ inputs }, pick) => {
      const schedule = computeSchedule(inputs, 0)
      expectLinksKept(inputs, schedule)
      for (const id of schedule.criticalPath) expect(schedule.tasks.find((one) => one.id === id)?.slackDays).toBe(0)
      const chosen = schedule.tasks[pick % inputs.length]
      if (!chosen) return
      // Finds the effect of waiting by planning everything again with the task held back,
      // independently of the backward pass that yields the slack.
      const endWhenWaiting = (days: number) =>
        computeSchedule(
          inputs.map((input) => (input.id === chosen.id ? { ...input, minStartDay: chosen.earliestStart + days } : input)),
          0,
        ).projectDurationDays
      expect(endWhenWaiting(chosen.slackDays)).toBe(schedule.projectDurationDays)
      // One day beyond the slack must move the end by exactly one day, so a slack that is too
      // small fails as well.
      expect(endWhenWaiting(chosen.slackDays + 1)).toBe(schedule.projectDurationDays + 1)
    }),
  )
})

test('what took longer pushes what waits for it, and doing it again changes nothing', () => {
  const simple = [task('a', 2), task('b', 1, [['a']])]
  const finished = new Map([['a', 4]])
  // `a` was planned to end on 2 and has 0 slack, so a finish on 4 is a slip of 2 that reaches `b`.
  expect(detectDrift(computeSchedule(simple, 0), finished)).toEqual([{ id: 'a', slipDays: 2, pushesSuccessors: true }])
  expect(spans(rescheduleOnDrift(simple, 0, finished))).toEqual({ a: [0, 4], b: [4, 5] })
  // A pause after a task that was on time is no work.
  expect(spans(rescheduleOnDrift([task('a', 2), task('b', 1, [['a', 'FS', 3]])], 0, new Map()))).toEqual({ a: [0, 2], b: [5, 6] })
  fc.assert(
    fc.property(plans, fc.array(fc.integer({ min: 0, max: 40 }), { maxLength: 10 }), ({ inputs }, ends) => {
      // May name tasks that the plan does not have; these must have no effect.
      const late = new Map(ends.map((end, k) => [`t${k}`, end]))
      const first = rescheduleOnDrift(inputs, 0, late)
      expectLinksKept(inputs, first)
      // Writes the new lengths and starts back into the inputs, as if saved. This relies on the
      // schedule keeping the order of the inputs.
      const stored = inputs.map((input, k) => ({
        ...input,
        durationDays: first.tasks[k]?.durationDays ?? 0,
        minStartDay: first.tasks[k]?.earliestStart,
      }))
      expect(spans(rescheduleOnDrift(stored, 0, late))).toEqual(spans(first))
      // Milestones are left out because they keep length 0 and so cannot grow to meet a late
      // finish.
      expect(detectDrift(first, late).filter(({ id }) => !inputs.find((input) => input.id === id)?.isMilestone)).toEqual([])
    }),
  )
})

test('levelled, nobody has two tasks at once, all links hold, and doing it again changes nothing', () => {
  const both = [task('a', 2), task('b', 1), task('c', 1, [['b']])]
  // `a` and `b` both could start on 0; `a` comes first in the list and takes 0 to 2. `c` then
  // starts on 3 through its link alone, so it is not reported as moved.
  expect([...levelTasks(both, () => 'Ana')]).toEqual([['b', 2]])
  fc.assert(
    fc.property(plans, ({ inputs, people }) => {
      const personOf = (id: string) => people.get(id) ?? null
      const moved = levelTasks(inputs, personOf)
      const after = inputs.map((input) => ({ ...input, minStartDay: moved.get(input.id) ?? input.minStartDay }))
      const schedule = computeSchedule(after, 0)
      expectLinksKept(after, schedule)
      for (const person of ['Ana', 'Ben']) {
        // Tasks without length take up no time of a person and may fall inside another task.
        const own = schedule.tasks.filter(({ id, durationDays }) => durationDays && personOf(id) === person)
        own.sort((a, b) => a.earliestStart - b.earliestStart)
        for (const [k, one] of own.entries()) expect(one.earliestStart).toBeGreaterThanOrEqual(own[k - 1]?.earliestFinish ?? 0)
      }
      expect(levelTasks(after, personOf).size).toBe(0)
    }),
  )
})

test('a moved task keeps its length, and the plan its first day', () => {
  const planned = (id: string, more: Partial<PlanTask> = {}) =>
    ({ id, durationDays: 3, planStart: null, planDue: null, mustStartMs: null, scheduledStartMs: at(3, 2), ...more }) as PlanTask
  const [a, b] = [planned('a', { planStart: at(3, 2), planDue: endOfDay(dayOf(at(3, 4))) }), planned('b')]
  const plan = { anchorMs: at(3, 2), calendar: DEFAULT_CALENDAR, tasks: [a, b] } as ProjectPlan
  // Dropped on a Saturday it works from Monday to Wednesday.
  const move = moveTask(a, at(3, 7), plan)
  expect(move).toEqual({ planStart: at(3, 9), planDue: endOfDay(dayOf(at(3, 11))) })
  // Without a due date none is added, while a fixed start moves along with the planned one.
  expect(moveTask(planned('c', { mustStartMs: at(3, 2) }), at(3, 5), plan)).toEqual({ planStart: at(3, 5), mustStartMs: at(3, 5) })
  // Moving `a` takes the earliest date away, so `b`, which has no dates and stands on the first
  // day, receives it.
  expect([...keepAnchor(plan, new Map([['a', move]]))]).toEqual([
    ['a', move],
    ['b', { planStart: at(3, 2) }],
  ])
  // `a` still holds the first day, so nothing is added.
  expect(keepAnchor(plan, new Map([['b', { planStart: at(3, 9) }]])).size).toBe(1)
})
