/*
 * Works the day planner through examples with known answers: free windows are found around booked
 * blocks, tasks are placed into them for a day or over a week, and phrases are read for days,
 * hours and a topic. Small builders supply unremarkable blocks and tasks, so that a case states
 * just what matters to it. The present moment is handed to the planning calls as an argument,
 * usually six on a fixed Monday. Expected times are compared as local text and follow from the
 * default settings: nine to eighteen, blocks of 45 minutes, gaps of ten.
 */
import { beforeAll, expect, test } from 'vitest'
import type { WorkItem } from '../records/workItem.ts'
import { findFreeWindows, type PlannedTime } from './freeTime.ts'
import { parseDayMentions, parseMoveRequest, parseTargetDay, parseTimeWindow, topicOf } from './intent.ts'
import { placeItemsInWindows, reorderKeepingSlots, spreadAcrossWeek } from './place.ts'
import { DEFAULT_PLANNER_SETTINGS as usual } from './settings.ts'

beforeAll(() => {
  process.env.TZ = 'Europe/Berlin'
})
/**
 * Month 0 makes each of these days one in January 2024, in local time.
 */
const on = (day: number, hour = 0, minute = 0) => new Date(2024, 0, day, hour, minute).getTime()
/**
 * The Swedish form is "2024-01-08 09:00:00", so the slice leaves day and time, "08 09:00".
 */
const shown = (ms: number) => new Date(ms).toLocaleString('sv').slice(8, 16)
/** The eighth is a Monday. */
const MONDAY = on(8)
/**
 * Three hours before the working day begins, so that the present moment does not cut into Monday's
 * free time.
 */
const EARLY = on(8, 6)
/**
 * The length is worked out from the two ends, ten to eleven giving 60. Fields in `more` are spread
 * last and win over the defaults.
 */
const block = (from: number, to: number, more: Partial<PlannedTime> = {}): PlannedTime => ({
  startMs: from,
  durationMin: (to - from) / 60_000,
  status: 'planned',
  meeting: null,
  taskId: null,
  ...more,
})
/**
 * The cast lets a task carry only the fields given here. All start with the same timestamps, so a
 * case about age has to set its own.
 */
const item = (id: string, more: Partial<WorkItem> = {}) =>
  ({
    id,
    title: id,
    kind: 'work_item',
    workItemState: 'open',
    intentClass: 'to_do',
    parentId: null,
    updatedAt: EARLY,
    createdAt: EARLY,
    ...more,
  }) as WorkItem

test('free time keeps its distance from what is booked', () => {
  const windows = (...blocks: PlannedTime[]) =>
    findFreeWindows(blocks, MONDAY, usual, EARLY).map(({ startMs, endMs }) => `${shown(startMs).slice(3)}-${shown(endMs).slice(3)}`)
  expect(windows()).toEqual(['09:00-18:00'])
  // A block with a meeting, even an empty object, keeps 15 minutes on both sides instead of ten.
  expect(windows(block(on(8, 10), on(8, 11), { meeting: {} }))).toEqual(['09:00-09:45', '11:15-18:00'])
  // Finished work still takes up its hour but needs no gap, while a missed block gives its hour
  // back.
  expect(windows(block(on(8, 10), on(8, 11), { status: 'done' }))).toEqual(['09:00-10:00', '11:00-18:00'])
  expect(windows(block(on(8, 10), on(8, 11), { status: 'missed' }))).toEqual(['09:00-18:00'])
  // One inside another, and a rest of exactly ten minutes and of nine.
  expect(windows(block(on(8, 9), on(8, 17, 40)), block(on(8, 10), on(8, 11)))).toEqual(['17:50-18:00'])
  // Ending at 17:41 plus the gap of ten leaves nine minutes, one below MIN_SLOT_MIN. Ending at
  // 17:40 leaves exactly ten, which still counts.
  expect(windows(block(on(8, 9), on(8, 17, 41)))).toEqual([])
  expect(findFreeWindows([], MONDAY, usual, on(8, 18))).toEqual([])
  // The night in which clocks change does not move the working day.
  expect(shown(findFreeWindows([], new Date(2024, 2, 31).getTime(), usual, 0)[0]?.startMs ?? 0)).toBe('31 09:00')
})

test('what is due comes first, what belongs together stands together, and each says why', () => {
  // The closed, the blocked and the Thursday task must all stay out of Monday's plan. The other
  // three start 55 minutes apart, a block of 45 and a gap of ten.
  const items = [
    item('closed', { workItemState: 'completed' }),
    item('waits', { workItemState: 'blocked' }),
    item('new'),
    item('due', { dueAt: new Date(on(8, 17)).toISOString(), parentId: 'desk' }),
    item('same desk', { parentId: 'desk' }),
    item('on Thursday at two', { intentClass: 'to_meet', dueAt: new Date(on(11, 14)).toISOString() }),
  ]
  const plan = placeItemsInWindows(items, [], usual, MONDAY, EARLY)
  expect(plan.map(({ itemId, startMs, reason }) => [itemId, shown(startMs), reason])).toEqual([
    ['due', '08 09:00', 'Due today'],
    ['new', '08 09:55', 'Everything due already has a slot'],
    ['same desk', '08 10:50', 'Everything due already has a slot'],
  ])
  // Naming a task does not override its state, so the closed one is dropped, and an id given twice
  // is placed once. "same desk" shares its parent with the placed "due", which adds the second
  // half of its reason.
  const beside = placeItemsInWindows(items, [block(on(8, 9), on(8, 10), { taskId: 'due' })], usual, MONDAY, EARLY, {
    onlyItemIds: ['same desk', 'closed', 'same desk', 'new'],
    placedIds: new Set(['due']),
    source: 'intent',
  })
  expect(beside.map(({ itemId, reason }) => [itemId, reason])).toEqual([
    ['same desk', 'Matches your intent · Grouped beside “due”'],
    ['new', 'Matches your intent'],
  ])
  // Nine to fifteen is 360 minutes, the whole daily limit, so nothing is added although three
  // hours are still free.
  expect(placeItemsInWindows(items, [block(on(8, 9), on(8, 15))], usual, MONDAY, EARLY)).toEqual([])
})

test('what is due today is planned by its hours', () => {
  const due = (id: string, hour: number, updatedAt: number) => item(id, { dueAt: new Date(on(8, hour)).toISOString(), updatedAt })
  // The input begins with the task due at 16, and the one due last was touched longest ago.
  // Neither input order nor oldest first would give the expected result.
  const items = [due('bibs', 16, EARLY - 3_600_000), due('call', 11, EARLY), due('tape', 19, EARLY - 7_200_000)]
  expect(placeItemsInWindows(items, [], usual, MONDAY, EARLY).map(({ itemId }) => itemId)).toEqual(['call', 'bibs', 'tape'])
})

test('what was put aside until a day is in the plan of that day', () => {
  // One task sleeps until Tuesday at eight, the other only until ten past six on Monday, before
  // work begins.
  const items = [item('call', { snoozeUntil: on(9, 8) }), item('bins', { snoozeUntil: EARLY + 600_000 })]
  const planned = (day: number) => placeItemsInWindows(items, [], usual, on(day), EARLY).map(({ itemId }) => itemId)
  // The two days are planned independently, so "bins" appears in both. Spreading over the week
  // places it once.
  expect([planned(8), planned(9)]).toEqual([['bins'], ['call', 'bins']])
  expect(spreadAcrossWeek(items, [], usual, MONDAY, EARLY).map(({ itemId, startMs }) => [itemId, shown(startMs)])).toEqual([
    ['bins', '08 09:00'],
    ['call', '09 09:00'],
  ])
})

test('a week is filled from day to day, and weekends stay free', () => {
  // At 45 minutes each, eight tasks fill the daily 360, so 25 need four days: 8, 8, 8 and 1.
  const items = Array.from({ length: 25 }, (_, index) => item(`${index}`))
  const days = (from: number) => [
    ...new Set(spreadAcrossWeek(items, [], usual, from, EARLY).map(({ startMs }) => shown(startMs).slice(0, 2))),
  ]
  // The twelfth is a Friday, and the plan goes on with Monday the fifteenth.
  expect(days(on(12))).toEqual(['12', '15', '16', '17'])
  // Counting distinct ids shows that no task got lost between the days.
  expect(new Set(spreadAcrossWeek(items, [], usual, on(12), EARLY).map(({ itemId }) => itemId)).size).toBe(25)
  // Fills the working day from end to end, leaving no window on it.
  const full = (day: number) => block(on(day, 9), on(day, 18))
  expect(spreadAcrossWeek(items.slice(0, 3), [full(12)], usual, on(12), EARLY)).toHaveLength(3)
  expect(spreadAcrossWeek(items.slice(0, 3), [full(12), full(15)], usual, on(12), EARLY)).toEqual([])
})

// Expected values are minutes from midnight. In "between 2 and 4pm" the 2 takes over the
// afternoon, giving 840, but 11 before 2pm stays in the morning at 660. Numbers followed by a
// month can be dates, so "from 12 to 19 March" has no hours.
test.each([
  ['between 2 and 4pm', '840-960'],
  ['between 11 and 2pm', '660-840'],
  ['from 10 to 12', '600-720'],
  ['from 10 to 12 March 5', '600-720'],
  ['from 12 to 19 March', 'none'],
  ['between 3 and 3:20pm', 'none'],
  ['after 8pm', '1200-1260'],
  ['before 11:30', '540-690'],
  ['write the report tomorrow morning', '540-720'],
  ['in the late afternoon', '900-1080'],
  ['by noon', '540-720'],
  ['this evening', '1020-1260'],
  ['write the report', 'none'],
])('the hours of "%s"', (text, expected) => {
  const window = parseTimeWindow(text, usual)
  expect(window ? `${window.startMin}-${window.endMin}` : 'none').toBe(expected)
})

test('days are found in words', () => {
  // The present day is itself a Monday, and "next" must lead to the one a week later.
  expect(parseTargetDay('next Monday', EARLY)).toBe(on(15))
  expect(parseTargetDay('tomorrow or friday', EARLY)).toBe(on(9))
  // A span of days counts as its first day, whichever side the month is written on.
  expect(['from 12 to 19 January', 'January 12-19', '12 Jan until 3 Feb'].map((text) => parseTargetDay(text, EARLY))).toEqual(
    Array(3).fill(on(12)),
  )
  expect(parseTargetDay('from Wednesday to Monday', EARLY)).toBe(on(10))
  // Days come back in the order they are mentioned, not by date, and a repeated one is listed
  // once.
  expect(parseDayMentions('on friday or tomorrow, not friday', EARLY)).toEqual([on(12), on(9)])
  expect(parseTargetDay('letters this afternoon', EARLY)).toBe(on(8))
  expect([parseTargetDay('call mum wed morning', EARLY), topicOf('call mum sun evening')]).toEqual([on(10), 'call mum'])
  // An answer of null is better than the nearest Friday, which would be the wrong one.
  expect(parseTargetDay('swim in two weeks on Friday', EARLY)).toBeNull()
  expect(parseTargetDay('yesterdaytoday', EARLY)).toBeNull()
  // The result holds only the day to move to; "today’s" says what is moved and is not a target.
  expect(parseMoveRequest('Move today’s blocks to friday', EARLY)).toEqual([on(12)])
  expect(parseMoveRequest('move the sofa on friday', EARLY)).toBeNull()
})

// Single days, hours and lengths are cut out of the topic, together with the words joining them. A
// span of days stays, since it tells what the task is, and so does a measure such as "3 m".
test.each([
  ['Write the report tomorrow morning', 'Write the report'],
  ['write the report on Friday between 2 and 4pm', 'write the report'],
  ['change the beds on Friday from 10 to 12', 'change the beds'],
  ['call Kim at 3pm', 'call Kim'],
  ['draw the logo for 2 hours', 'draw the logo'],
  ['draw section A 2h Monday morning', 'draw section A'],
  ['cut the 3 m beam', 'cut the 3 m beam'],
  ['the paper for 2 hours this afternoon, then exercises', 'the paper, then exercises'],
  ['tasting on January 20', 'tasting'],
  ['Helen stays from 12 to 19 March', 'Helen stays from 12 to 19 March'],
  ['Helen stays March 12-19 for 2 hours', 'Helen stays March 12-19'],
  ['Helen stays from Monday to Friday', 'Helen stays from Monday to Friday'],
  ['Helen stays from the 12th to the 19th', 'Helen stays from the 12th to the 19th'],
  ['tasting on March 12 - from 10 to 12', 'tasting'],
  ['tasting Monday - 10am', 'tasting'],
  ['plan my day', ''],
  ['spread everything across the week', ''],
  ['something for the first half of tomorrow', ''],
])('the topic of "%s"', (text, topic) => {
  expect(topicOf(text)).toBe(topic)
})

test('a moved proposal takes the slot it lands on', () => {
  // The slots are 0, 10 and 20. They must keep their order while the ids change places.
  const plan = ['a', 'b', 'c'].map((id, index) => ({ id, startMs: index * 10 }))
  const order = (...args: [string, string, 'before' | 'after']) =>
    reorderKeepingSlots(plan, ...args).map(({ id, startMs }) => `${id}${startMs}`)
  expect(order('a', 'c', 'before')).toEqual(['b0', 'a10', 'c20'])
  expect(order('c', 'a', 'after')).toEqual(['a0', 'c10', 'b20'])
  // An unknown target returns the very same array, which `toBe` checks by identity.
  expect(reorderKeepingSlots(plan, 'a', 'x', 'after')).toBe(plan)
})
