import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test } from 'vitest'
import { DEFAULT_CALENDAR } from '../../shared/plans/calendar.ts'
import { dayOf, endOfDay } from '../../shared/plans/days.ts'
import type { TaskPlanPatch } from '../../shared/plans/types.ts'
import type { NodeDraft } from '../../shared/records/node.ts'
import { handlers } from '../calls/projects.ts'
import { createNode, getNode, updateNode } from '../db/nodes.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { trashNode } from '../db/trash.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { loadProjectCalendar } from './planRows.ts'
import { captureBaseline, getProjectPlan, levelResources, listProjectSummaries, rescheduleProject } from './plans.ts'
import { addDependency, saveProjectCalendar, setDependency, setTaskPlan } from './planWrites.ts'

// Where the clock changes within the plan, days of 24 hours go wrong.
const home = process.env.TZ
process.env.TZ = 'Europe/Berlin'
afterAll(() => {
  if (home === undefined) delete process.env.TZ
  else process.env.TZ = home
})

const at = (month: number, day: number, hour = 0) => new Date(2026, month - 1, day, hour).getTime()
const dueOn = (month: number, day: number) => endOfDay(dayOf(at(month, day)))
const NOW = at(3, 23, 9)

let database: TestDatabase
let plan: string
beforeEach(() => {
  database = openTestDatabase()
  plan = createNode({ kind: 'folder', title: 'Kiln', isPlan: true }).id
})
afterEach(() => database.end())

const add = (title: string, patch: TaskPlanPatch = {}, draft: Partial<NodeDraft> = {}) => {
  const { id } = createNode({ kind: 'task', title, parentId: plan, ...draft })
  setTaskPlan(id, patch)
  return id
}
const shown = () =>
  getProjectPlan(plan, NOW).tasks.map(({ title, scheduledStartMs, lastDayMs }) => {
    const day = (time: number) => `${new Date(time).getDate()}/${new Date(time).getMonth() + 1}`
    return `${title} ${day(scheduledStartMs)}-${day(lastDayMs)}`
  })

test('a task lasts as its dates say, else as its estimate', () => {
  const cases: [TaskPlanPatch, days: number][] = [
    [{ estimateMinutes: 481 }, 2],
    [{ estimateMinutes: 0 }, 1],
    [{ planStart: at(3, 23), planDue: at(3, 30) }, 5],
    [{ planStart: at(3, 23), planDue: dueOn(3, 27) }, 5],
    [{ planStart: at(3, 23), planDue: dueOn(3, 23) }, 1],
    [{ planStart: at(3, 23, 8), planDue: at(3, 23), estimateMinutes: 1000 }, 3],
    // Over the change of the clock.
    [{ planStart: at(3, 27), planDue: dueOn(3, 31) }, 3],
    [{ isMilestone: true, estimateMinutes: 900 }, 0],
  ]
  const ids = cases.map(([patch]) => add('', patch))
  const { tasks } = getProjectPlan(plan, NOW)
  expect(ids.map((id) => tasks.find((task) => task.id === id)?.durationDays)).toEqual(cases.map(([, days]) => days))
})

test('tasks at any depth belong to the plan, and parents in a circle do not stop it', () => {
  const inner = createNode({ kind: 'folder', parentId: plan }).id
  const task = add('A', {}, { parentId: inner })
  add('B', {}, { parentId: task })
  trashNode(add('gone'))
  database.db.prepare('UPDATE nodes SET parent_id = ? WHERE id = ?').run(inner, plan)
  expect(getProjectPlan(plan, NOW).tasks.map(({ title }) => title)).toEqual(['A', 'B'])
  expect(getProjectPlan('unknown', NOW)).toMatchObject({ title: 'Project', tasks: [], anchorMs: at(3, 23), projectEndMs: at(3, 23) })
})

test('fields are stored within their bounds, and only those of tasks', () => {
  const id = add('A')
  expect([setTaskPlan(plan, { cost: 1 }), setTaskPlan(id, {})]).toEqual([false, false])
  const cases: [TaskPlanPatch, object][] = [
    [{ assignee: '  ' }, { assignee: null }],
    [{ assignee: ` ${'x'.repeat(300)}` }, { assignee: 'x'.repeat(200) }],
    [{ progressPct: 150 }, { progressPct: 100 }],
    [{ progressPct: 33.4 }, { progressPct: 33 }],
    [{ cost: '12' as unknown as number }, { cost: null }],
    [{ planStart: 1e300 }, { planStart: null }],
  ]
  for (const [patch, stored] of cases) {
    expect(setTaskPlan(id, patch)).toBe(true)
    expect(getNode(id)).toMatchObject(stored)
  }
})

test('links are refused with a reason', () => {
  const [a, b, c] = [add('A'), add('B'), add('C')]
  const gone = add('gone')
  trashNode(gone)
  expect(addDependency(a, b, 'XX', 2.7)).toMatchObject({ ok: true, dep: { type: 'FS', lag: 2 } })
  expect(addDependency(b, c, 'SS', -1.5)).toMatchObject({ ok: true, dep: { type: 'SS', lag: -1 } })
  const refused = [addDependency(a, a), addDependency(a, gone), addDependency(a, b), addDependency(c, a)]
  expect(refused.map((answer) => !answer.ok && answer.reason)).toEqual(['self', 'missing', 'duplicate', 'cycle'])
  expect([setDependency(a, b, 'FF', 1), setDependency(a, c, 'FF', 1)]).toEqual([true, false])
})

test('rescheduling makes room for what took longer, once', () => {
  const [late, next] = [add('Glaze', { planStart: at(3, 26), planDue: dueOn(3, 26) }), add('Fire', { estimateMinutes: 960 })]
  const fair = add('Fair', { isMilestone: true })
  addDependency(late, next)
  addDependency(next, fair)
  updateNode(late, { status: 'done' })
  database.db.prepare('UPDATE nodes SET completed_at = ? WHERE id = ?').run(at(3, 31, 15), late)
  expect(getProjectPlan(plan, NOW).drift).toEqual([{ id: late, slipDays: 2, pushesSuccessors: true }])
  rescheduleProject(plan, NOW)
  const once = shown()
  expect(once).toEqual(['Glaze 26/3-30/3', 'Fire 31/3-1/4', 'Fair 2/4-2/4'])
  // It never had a day of its own to be ready.
  expect([getNode(late)?.dueDate, getNode(next)?.dueDate]).toEqual([dueOn(3, 30), null])
  const rows = () => database.db.prepare('SELECT * FROM nodes ORDER BY id').all()
  const stored = rows()
  rescheduleProject(plan, NOW + 5)
  expect(rows()).toEqual(stored)
  expect(shown()).toEqual(once)
})

test('a task that is only due ends on that day, and a milestone stands there, whatever happens around it', () => {
  const late = add('Glaze', { planStart: at(3, 23), planDue: dueOn(3, 24) })
  addDependency(late, add('Fire'))
  // At five, on a Saturday, and on a day that was over when the plan began.
  const dues = [at(4, 9, 17), at(4, 4, 17), at(3, 20, 17)]
  const [order, , past] = ['Order', 'Sell', 'Clean'].map((title, index) => add(title, { planDue: dues[index], estimateMinutes: 960 }))
  add('Fair', { planDue: dueOn(4, 10), isMilestone: true })
  add('Feast', { planStart: at(3, 23), planDue: dueOn(4, 10), isMilestone: true })
  const places = ['Clean 23/3-24/3', 'Sell 2/4-3/4', 'Order 8/4-9/4', 'Fair 10/4-10/4', 'Feast 10/4-10/4']
  expect(shown()).toEqual(expect.arrayContaining(places))
  updateNode(late, { status: 'done' })
  database.db.prepare('UPDATE nodes SET completed_at = ? WHERE id = ?').run(at(3, 27, 15), late)
  rescheduleProject(plan, NOW)
  expect(shown()).toEqual(expect.arrayContaining([...places, 'Fire 27/3-27/3']))
  expect([order, past].map((id) => getNode(id as string)?.dueDate)).toEqual([dues[0], dues[2]])
})

test('levelling keeps working days, and tasks without a date in their place', () => {
  const friday = { planStart: at(3, 27), planDue: dueOn(3, 27), assignee: 'Ana' }
  add('A', friday)
  add('B', { ...friday, assignee: ' Ana ' })
  add('C', { ...friday, mustStartMs: at(3, 27) })
  levelResources(plan, NOW)
  expect(shown()).toEqual(['A 27/3-27/3', 'C 27/3-27/3', 'B 30/3-30/3'])

  plan = createNode({ kind: 'folder', isPlan: true }).id
  for (const title of ['A', 'B', 'C']) add(title, { assignee: 'Ana' })
  add('D')
  levelResources(plan, NOW)
  expect(shown()).toEqual(['A 23/3-23/3', 'D 23/3-23/3', 'B 24/3-24/3', 'C 25/3-25/3'])
})

test('working days and baselines are read back, whatever is stored', () => {
  expect(loadProjectCalendar(plan)).toEqual(DEFAULT_CALENDAR)
  saveProjectCalendar(plan, { workingDays: [true], holidays: [at(3, 24), 'x' as unknown as number] })
  expect(loadProjectCalendar(plan)).toEqual({ ...DEFAULT_CALENDAR, holidays: [at(3, 24)] })
  const id = add('A', { planStart: at(3, 23), planDue: dueOn(3, 24) })
  expect(captureBaseline(plan, '  ', NOW).name).toBe('Baseline')
  setTaskPlan(id, { planStart: at(3, 26) })
  expect(getProjectPlan(plan, NOW)).toMatchObject({ hasBaseline: true, tasks: [{ baselineStartMs: at(3, 23), baselineEndMs: at(3, 25) }] })
  database.db.exec("UPDATE zv_project_baselines SET tasks_json = '{'; UPDATE zv_project_calendars SET working_days = '['")
  expect(getProjectPlan(plan, NOW).hasBaseline).toBe(false)
  expect(loadProjectCalendar(plan)).toEqual(DEFAULT_CALENDAR)
})

test('the list sums up every plan that has tasks', () => {
  const [first] = [add('A'), add('B'), add('C')]
  updateNode(first, { status: 'done' })
  createNode({ kind: 'folder', title: 'Empty', isPlan: true })
  expect(listProjectSummaries(NOW)).toEqual([
    {
      id: plan,
      title: 'Kiln',
      taskCount: 3,
      doneCount: 1,
      percentComplete: 33,
      startMs: expect.any(Number),
      endMs: at(3, 24),
      lastDayMs: at(3, 23),
      hasDrift: expect.any(Boolean),
      hasCycle: false,
    },
  ])
})

test('the exported file is well-formed and holds every task', async () => {
  updateNode(plan, { title: 'Äpfel & "Birnen"/<2026>' })
  const [a, b] = [
    add('Cut <wood> & "glue"\u0000\u001b it’s', { planStart: at(3, 23), planDue: dueOn(3, 25), cost: 12.5, assignee: ' Ana' }),
    add('', { assignee: 'Ana' }),
  ]
  add('Fair', { isMilestone: true, deadlineMs: at(4, 1), assignee: ' ' })
  addDependency(a, b, 'SS', 2)
  const answers = createStandInPlatform()
  const path = join(database.folder, 'plan.xml')
  let proposed = ''
  setPlatform({
    ...answers,
    dialogs: {
      ...answers.dialogs,
      async saveAs({ startAt }) {
        proposed = startAt ?? ''
        return path
      },
    },
  })
  expect(await handlers.exportXml.call({} as never, plan)).toEqual({ ok: true, path })
  expect(proposed).toMatch(/pfel {2}Birnen2026\.xml$/)
  const text = readFileSync(path, 'utf8')
  const open: string[] = []
  for (const [, closing, name] of text.slice(text.indexOf('?>') + 2).matchAll(/<(\/?)([A-Za-z]+)[^<>]*>/g)) {
    if (closing) expect(open.pop()).toBe(name)
    else open.push(name as string)
  }
  expect(open).toEqual([])
  const one = (tag: string) => [...text.matchAll(new RegExp(`<${tag}>([^<]*)</${tag}>`, 'g'))].map((match) => match[1])
  expect({ names: one('Name'), lag: one('LinkLag'), type: one('Type'), cost: one('Cost'), length: one('Duration') }).toEqual({
    names: ['Äpfel &amp; &quot;Birnen&quot;/&lt;2026&gt;', 'Cut &lt;wood&gt; &amp; &quot;glue&quot; it’s', 'Fair', 'Untitled', 'Ana'],
    lag: ['9600'],
    type: ['3', '1'],
    cost: ['1250'],
    length: ['PT24H0M0S', 'PT0H0M0S', 'PT8H0M0S'],
  })
  expect([one('Start')[0], one('Finish')[0], one('Deadline')[0]]).toEqual([
    '2026-03-23T08:00:00',
    '2026-03-26T17:00:00',
    '2026-04-01T17:00:00',
  ])
  expect(one('Assignment')).toEqual([])
  expect(text.match(/<ResourceUID>1</g)).toHaveLength(2)
})

test('whoever opens a plan in another zone finds it on the same days', () => {
  const task = add('Fire', { planStart: at(3, 30), planDue: dueOn(4, 2), mustStartMs: at(3, 30), deadlineMs: dueOn(4, 9) })
  saveProjectCalendar(plan, { holidays: [at(4, 1)] })
  for (const zone of ['Europe/London', 'Europe/Helsinki', 'America/Los_Angeles', 'Asia/Tokyo', 'Europe/Berlin']) {
    process.env.TZ = zone
    const { planStart, dueDate, deadline } = getNode(task) ?? {}
    const days = [planStart, dueDate, deadline, ...(loadProjectCalendar(plan).holidays ?? [])].map((time) =>
      new Date(time ?? 0).toDateString(),
    )
    expect([zone, shown(), days]).toEqual([
      zone,
      ['Fire 30/3-2/4'],
      ['Mon Mar 30 2026', 'Thu Apr 02 2026', 'Thu Apr 09 2026', 'Wed Apr 01 2026'],
    ])
  }
})
