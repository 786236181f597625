/*
 * Exercises the plan views from two sides: pure helpers get hand-made tasks and dates, and
 * rendered views run against a fake core whose recorded calls show what would have been stored.
 * The variables core and plan are shared by the tests and set anew before each one. The fake reads
 * plan when it is asked, so a test may put another plan there before it renders. The stores
 * outlive a test, hence the clearing before and after.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { DEFAULT_CALENDAR } from '../../../shared/plans/calendar.ts'
import { dayOf, endOfDay } from '../../../shared/plans/days.ts'
import type { PlanTask, ProjectPlan } from '../../../shared/plans/types.ts'
import type { Node } from '../../../shared/records/node.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { useNoticeStore } from '../lib/notice/notices.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import { describeBar } from './gantt/GanttBar.tsx'
import { barWidth, dropIndex } from './gantt/geometry.ts'
import { PlanCalendarView } from './PlanCalendarView.tsx'
import { PlanDetail } from './PlanDetail.tsx'
import { nextMilestone } from './PlanOverview.tsx'
import PlansView from './PlansView.tsx'
import { groupByPerson } from './PlanWorkloadView.tsx'
import { changeTask, moveTaskTo } from './planActions.ts'
import { lateTasks, type PlanViewProps } from './planFacts.ts'
import { usePlanStore } from './planStore.ts'

/**
 * Months count from 1 here, and the time is local: at(3, 2) is midnight at the start of Monday, 2
 * March 2026.
 */
const at = (month: number, day: number, hour = 0) => new Date(2026, month - 1, day, hour).getTime()
/**
 * A task of one day on 2 March: its last day is the 2nd, its scheduled end the midnight after. The
 * fields are laid over these defaults and nothing is worked out from them, so a test that moves
 * scheduledStartMs has to move lastDayMs too.
 */
const task = (id: string, fields: Partial<PlanTask> = {}) =>
  ({
    id,
    title: id,
    status: 'open',
    isMilestone: false,
    planStart: at(3, 2),
    planDue: null,
    estimateMinutes: null,
    assignee: null,
    progressPct: 0,
    completedAt: null,
    scheduledStartMs: at(3, 2),
    scheduledEndMs: at(3, 3),
    lastDayMs: at(3, 2),
    durationDays: 1,
    slackDays: 2,
    critical: false,
    deps: [],
    baselineStartMs: null,
    baselineEndMs: null,
    mustStartMs: null,
    deadlineMs: null,
    deadlineMiss: false,
    cost: null,
    ...fields,
  }) as PlanTask
/**
 * The dates of the plan do not follow from the tasks put into it. It begins on 2 March unless the
 * fields say otherwise.
 */
const planOf = (tasks: PlanTask[], fields: Partial<ProjectPlan> = {}): ProjectPlan => ({
  projectId: 'plan',
  title: 'Kiln',
  anchorMs: at(3, 2),
  projectEndMs: at(3, 3),
  tasks,
  deps: [],
  criticalPath: [],
  hasCycle: false,
  drift: [],
  hasBaseline: false,
  totalCost: 0,
  lastDayMs: at(3, 2),
  calendar: DEFAULT_CALENDAR,
  ...fields,
})
const props = (plan: ProjectPlan): PlanViewProps => ({ plan, selectedId: null, onSelect() {}, critical: new Set(), late: new Set() })

let core: FakeCore
let plan: ProjectPlan
// Node B is left out of the node store on purpose of no test below: what is looked up there is A.
beforeEach(() => {
  plan = planOf([task('A'), task('B')])
  core = answerCalls({ projects: { plan: () => plan, setTaskPlan: () => true }, people: { setDirectory: () => {} } })
  useNodeStore.setState({ nodes: [{ id: 'plan', isPlan: true } as Node, { id: 'A' } as Node], loaded: true })
  // Tests below expect an empty list of past steps, so none may be left from the test before.
  useUndoStore.getState().clear()
})
// Views are unmounted first, so the resets after that do not draw them again.
afterEach(() => {
  cleanup()
  useNoticeStore.getState().clear()
  usePlanStore.setState({ planId: null, plan: null, error: null })
})

test('a bar says where it stands and lands on whole days', () => {
  // Both ends count: 5 to 10 March are six days of 24 each. The result has to be exact even where
  // the clocks change on 8 March and the span is an hour shorter.
  const bar = { scheduledStartMs: at(3, 5), lastDayMs: at(3, 10) }
  // Thursday to Tuesday, over the weekend.
  expect(barWidth(plan, task('', bar))).toBe(6 * 24)
  // Position, distance dragged and expected day, with days 20 wide. Half a day is enough to reach
  // the next: 10 gives 1, 9 gives 0. 40 - 100 lies before the first day and stops at 0; 40 + 31 =
  // 71 is 3.55 days and lands on 4.
  const drops = [
    [0, 10, 1],
    [0, 9, 0],
    [40, -100, 0],
    [40, 31, 4],
  ]
  for (const [x = 0, distance = 0, index] of drops) expect(dropIndex(x, distance, 20)).toBe(index)
  // The second case says "critical" although the field critical is false: a slack of 0 decides. In
  // the third, "finished late" takes the place of the percentage.
  const ends: [Partial<PlanTask>, late: boolean, end: string][] = [
    [{ progressPct: 40 }, false, ', 2d slack, 40% done (drag to reschedule)'],
    [{ slackDays: 0 }, true, ', critical, running late, 0% done (drag to reschedule)'],
    [{ status: 'done' }, true, ', 2d slack, finished late (drag to reschedule)'],
  ]
  for (const [fields, late, end] of ends) {
    const { label, tip } = describeBar(task('A', fields), late)
    // The tip begins with the label, so the expected ends need not spell out what the label holds.
    expect(tip).toBe(label + end)
  }
})

test('late, next and busy are what people mean by them', () => {
  // Nine in the morning, not midnight: a task whose last day is today has a lastDayMs before now,
  // and still must not be late.
  const now = at(3, 12, 9)
  // The day serves as the id, so the expected lists can be read as dates.
  const on = (day: number, fields: Partial<PlanTask> = {}) =>
    task(`${day}`, { scheduledStartMs: at(3, day), lastDayMs: at(3, day), ...fields })
  const drift = [{ id: '9', slipDays: 1, pushesSuccessors: false }]
  const tasks = [on(9, { status: 'done' }), on(10, { status: 'done' }), on(11), on(12), on(13)]
  // Both 9 and 10 are done, but drift names only 9. Of the open ones 11 is over, while 12 is today
  // and 13 is to come. 9 stands first because the set starts from drift.
  expect([...lateTasks(planOf(tasks, { drift }), now)]).toEqual(['9', '11'])
  const milestone = { isMilestone: true }
  // Given out of order, the nearest milestone that is not before today wins, and today itself
  // counts: 12, not 11 or 13.
  expect(nextMilestone([on(13, milestone), on(11, milestone), on(12, milestone)], now)?.id).toBe('12')
  // The load is the sum of days, so Ben's one task weighs 3 and puts him first. The space before
  // Ana is trimmed. The milestone on the 3rd has no owner, yet it adds neither load nor an open
  // task to Unassigned, which has 1 from the task on the 4th.
  const people = groupByPerson([on(1, { assignee: ' Ana' }), on(2, { assignee: 'Ben', durationDays: 3 }), on(3, milestone), on(4)])
  expect(people.map(({ name, load, open }) => [name, load, open])).toEqual([
    ['Ben', 3, 1],
    ['Ana', 1, 1],
    ['Unassigned', 1, 1],
  ])
})

test('a day of the calendar shows three tasks and counts the rest', () => {
  const long = task('long', { scheduledStartMs: at(3, 6), lastDayMs: at(3, 10) })
  const busy = ['a', 'b', 'c'].map((id) => task(id, { scheduledStartMs: at(3, 9), lastDayMs: at(3, 9) }))
  render(<PlanCalendarView {...props(planOf([long, ...busy]))} />)
  // One button for each day from 6 to 10 March. On the 9th four tasks meet, so "long" has to be
  // among the three shown there for the count to reach five.
  expect(screen.getAllByRole('button', { name: 'long' })).toHaveLength(5)
  // getByText fails on a second match, so this also says that no other day has a "+1 more".
  expect(screen.getByText('+1 more')).toBeTruthy()
})

test('moving a task is one step that Undo takes back whole, and a failure leaves none', async () => {
  usePlanStore.setState({
    planId: 'plan',
    plan: planOf([task('A', { planDue: endOfDay(dayOf(at(3, 2))) }), task('B', { planStart: null })]),
  })
  const [a] = usePlanStore.getState().plan?.tasks ?? []
  await moveTaskTo(a as PlanTask, at(3, 5))
  // The due date goes along by the same three days as the start, from the end of the 2nd to the
  // end of the 5th.
  expect(core.argsOf('projects:setTaskPlan')).toEqual([
    ['A', { planStart: at(3, 5), planDue: endOfDay(dayOf(at(3, 5))) }],
    // What has no date of its own stays at the beginning of the plan.
    ['B', { planStart: at(3, 2) }],
  ])
  expect(useNodeStore.getState().nodes.find(({ id }) => id === 'A')?.dueDate).toBe(endOfDay(dayOf(at(3, 5))))
  await useUndoStore.getState().undo()
  // The first two calls are the move itself. Undo writes the earlier values back, which for B
  // means null and not the date it was given meanwhile.
  expect(core.argsOf('projects:setTaskPlan').slice(2)).toEqual([
    ['A', { planStart: at(3, 2), planDue: endOfDay(dayOf(at(3, 2))) }],
    ['B', { planStart: null }],
  ])
  // One undo emptied the list, so both writes were recorded as a single step.
  expect(useUndoStore.getState().past).toEqual([])
  core.answer({ projects: { setTaskPlan: () => Promise.reject(new Error('disk full')) } })
  // A refused write does not reject: changeTask answers false and tells the user by a notice.
  expect(await changeTask('A', { cost: 3 })).toBe(false)
  expect(useNoticeStore.getState().notice?.icon).toBe('error')
  expect(useUndoStore.getState().past).toEqual([])
})

test('a task that is put on a free day says why it begins later', async () => {
  usePlanStore.setState({ planId: 'plan', plan: planOf([task('A')]) })
  await moveTaskTo(task('A'), at(3, 7))
  // 7 March is a Saturday, so work begins on Monday the 9th. The pattern leaves open how the date
  // is written before the 9.
  expect(useNoticeStore.getState().notice?.text).toMatch(/^Saturday is no working day. “A” starts on .*9/)
})

test('working days that cannot be stored are put back', async () => {
  core.answer({
    projects: { getCalendar: () => DEFAULT_CALENDAR, setCalendar: () => Promise.reject(new Error('disk full')) },
  })
  const user = userEvent.setup()
  const { PlanCalendarSettings } = await import('./PlanCalendarSettings.tsx')
  render(<PlanCalendarSettings planId="plan" anchor={{ current: document.body }} onClose={() => {}} />)
  const sunday = await screen.findByRole('button', { name: 'Sunday' })
  await user.click(sunday)
  await waitFor(() => expect(useNoticeStore.getState().notice?.icon).toBe('error'))
  // Read without waiting: once the notice is up, the button must already be back to what the
  // calendar says.
  expect(sunday.getAttribute('aria-pressed')).toBe('false')
  core.answer({ projects: { setCalendar: () => true } })
  fireEvent.change(screen.getByLabelText('Date'), { target: { value: '2026-03-05' } })
  await user.click(screen.getByRole('button', { name: 'Add' }))
  // The calendar sent is the default one plus the holiday, so the refused Sunday has left no trace
  // in it. The typed date has to become local midnight; parsed by Date alone, a bare date would be
  // midnight in UTC.
  expect(core.argsOf('projects:setCalendar').at(-1)).toEqual(['plan', { ...DEFAULT_CALENDAR, holidays: [at(3, 5)] }])
})

test('the inspector says why a link is refused, and a due date before the start is not taken', async () => {
  // The refusal is an ordinary answer with a reason, not a rejected promise.
  core.answer({ projects: { addDep: () => ({ ok: false, reason: 'cycle' }) } })
  const user = userEvent.setup()
  render(<PlanDetail planId="plan" />)
  await user.click((await screen.findAllByRole('button', { name: 'A' }))[0] as HTMLElement)
  await user.selectOptions(screen.getByLabelText('Goes before…'), 'B')
  expect(await screen.findByText('That would create a circular dependency.')).toBeTruthy()
  fireEvent.change(screen.getByLabelText('Due'), { target: { value: '2026-02-27' } })
  expect(screen.getByText(/lies before the start/)).toBeTruthy()
  fireEvent.change(screen.getByLabelText('Due'), { target: { value: '2026-03-06' } })
  // The list holds a single write, which shows that 27 February was never sent. The unchanged
  // start goes along with the new due date.
  await waitFor(() =>
    expect(core.argsOf('projects:setTaskPlan')).toEqual([['A', { planStart: at(3, 2), planDue: endOfDay(dayOf(at(3, 6))) }]]),
  )
})

test('a day that is typed counts once it is whole: on the way to the 30th a plan does not move to the 3rd', async () => {
  const user = userEvent.setup()
  render(<PlanDetail planId="plan" />)
  await user.click((await screen.findAllByRole('button', { name: 'A' }))[0] as HTMLElement)
  const start = screen.getByLabelText('Start')
  // Typing 30 passes through 3, which already makes a valid date. A key press comes before each
  // change here; in the other tests a change without one, as from a picker, is taken at once.
  for (const [key, value] of [
    ['3', '2026-03-03'],
    ['0', '2026-03-30'],
  ]) {
    fireEvent.keyDown(start, { key })
    fireEvent.change(start, { target: { value } })
  }
  expect(core.argsOf('projects:setTaskPlan')).toEqual([])
  fireEvent.keyDown(start, { key: 'Enter' })
  // The task has no due date, so the start goes alone.
  await waitFor(() => expect(core.argsOf('projects:setTaskPlan')[0]).toEqual(['A', { planStart: at(3, 30) }]))
})

test('a milestone goes where its due date is put, also to an earlier day', async () => {
  // Put in place before rendering, since the view reads the plan from the fake core.
  plan = planOf([task('A', { isMilestone: true, planDue: endOfDay(dayOf(at(3, 2))) }), task('B')])
  const user = userEvent.setup()
  render(<PlanDetail planId="plan" />)
  await user.click((await screen.findAllByRole('button', { name: 'A' }))[0] as HTMLElement)
  fireEvent.change(screen.getByLabelText('Due'), { target: { value: '2026-02-27' } })
  // For an ordinary task this same date is refused as lying before the start. A milestone takes
  // its start along: midnight of 27 February, due at the end of that day.
  await waitFor(() =>
    expect(core.argsOf('projects:setTaskPlan')).toEqual([['A', { planStart: at(2, 27), planDue: endOfDay(dayOf(at(2, 27))) }]]),
  )
})

test('hours and costs are read as people write them, and what is no amount is not stored', async () => {
  const user = userEvent.setup()
  render(<PlanDetail planId="plan" />)
  await user.click((await screen.findAllByRole('button', { name: 'A' }))[0] as HTMLElement)
  // The comma is a decimal sign here: 4.5 hours times 60 are 270 minutes. In "1,089.90" below it
  // parts the thousands.
  await user.type(screen.getByLabelText('Estimate in hours'), '4,5 hours{Tab}')
  const cost = screen.getByLabelText<HTMLInputElement>('Cost')
  await user.type(cost, 'dear{Enter}')
  // The task has no cost, so the field falls back to empty, and the next amount is typed into a
  // clean field.
  expect(cost.value).toBe('')
  await user.type(cost, '1,089.90{Enter}')
  expect(core.argsOf('projects:setTaskPlan')).toEqual([
    ['A', { estimateMinutes: 270 }],
    ['A', { cost: 1089.9 }],
  ])
})

test('the list sums up the plans and names those in danger', async () => {
  // Shared by both plans, so the totals are twice these: 2 of 6 tasks done.
  const summary = { taskCount: 3, doneCount: 1, startMs: at(3, 2), endMs: at(3, 3), lastDayMs: at(3, 2), hasDrift: false, hasCycle: false }
  core.answer({
    projects: {
      list: () => [
        { ...summary, id: 'plan', title: 'Kiln', percentComplete: 33, hasDrift: true, hasCycle: true },
        { ...summary, id: 'A', title: 'Fair', percentComplete: 50 },
      ],
    },
  })
  render(<PlansView />)
  const tile = (label: string) => screen.getByText(label).parentElement?.querySelector('b')?.textContent
  await screen.findByText('Kiln')
  // The average of 33 and 50 is 41.5, shown as 42%. Kiln has both a cycle and drift but counts
  // once among those at risk.
  expect([tile('Tasks done'), tile('Avg complete'), tile('At risk')]).toEqual(['2/6', '42%', '1'])
  // getAllByText fails when it finds nothing, so a total of two means one of each.
  expect([screen.getAllByText('Cycle'), screen.getAllByText('Drift')].flat()).toHaveLength(2)
})
