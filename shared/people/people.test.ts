import { expect, test } from 'vitest'
import { dayBarGradient, equationOfTime, localDay, localHour, skyClassAt, subsolarPoint, sunTimes } from './daylight.ts'
import { activeMentionQuery, completeMention, mentionsHandle, splitAtMentions, uniqueHandles } from './handles.ts'
import {
  buildReportingTree,
  findTimezoneIsolated,
  followTheSunHandoffs,
  overlapHours,
  suggestConnections,
  type TeamMember,
} from './team.ts'
import { LAND, placeOnMap } from './worldMap.ts'

const JUNE = Date.UTC(2026, 5, 21, 12)
const DECEMBER = Date.UTC(2026, 11, 21, 12)
const MARCH = Date.UTC(2026, 2, 20, 12)

const person = (accountId: string, more: Partial<TeamMember> = {}): TeamMember => ({
  accountId,
  handle: accountId,
  firstName: null,
  lastName: null,
  department: null,
  managerAccountId: null,
  lat: 0,
  lng: 0,
  tzOffsetMin: 0,
  workWindow: { start: 9, end: 17 },
  liveStatus: 'online',
  ...more,
})
const ids = (people: readonly TeamMember[]) => people.map(({ accountId }) => accountId)

test('the sun never sets in the far north in June and never rises in December', () => {
  const north = { lat: 80, lng: 0 }
  const june = sunTimes(north, 0, JUNE)
  const december = sunTimes(north, 0, DECEMBER)
  expect([june.polarDay, june.polarNight, june.sunrise]).toEqual([true, false, null])
  expect([december.polarDay, december.polarNight, december.sunset]).toEqual([false, true, null])
  expect(dayBarGradient(june)).toContain('#ffce5a')
  expect(dayBarGradient(december)).toContain('#1a2348')
})

test('sunrise and sunset agree with almanacs, also where they fall on the day before', () => {
  const london = sunTimes({ lat: 51.5, lng: -0.13 }, 60, JUNE)
  // 4:43 and 21:21 by the almanac, which counts refraction: some five minutes on either side.
  expect(london.sunrise).toBeCloseTo(4.8, 0)
  expect(london.sunset).toBeCloseTo(21.3, 0)
  expect(equationOfTime(Date.UTC(2026, 10, 3))).toBeCloseTo(16.4, 0)
  expect(equationOfTime(Date.UTC(2026, 1, 11))).toBeCloseTo(-14.2, 0)
  const shifted = sunTimes({ lat: 0, lng: 0 }, -450, MARCH)
  expect(shifted.sunrise).toBeCloseTo(22.6, 0)
})

test('the sun stands overhead at noon, and half the world is in the dark', () => {
  const sun = subsolarPoint(JUNE)
  expect(sun.lat).toBeCloseTo(23.4, 1)
  expect(Math.abs(sun.lng)).toBeLessThan(1)
  expect(skyClassAt(sun, JUNE)).toBe('lit')
  expect(skyClassAt({ lat: -sun.lat, lng: sun.lng + 180 }, JUNE)).toBe('night')
  expect(localHour(JUNE, -300)).toBe(7)
})

test.each([
  [8.99, 'Early hours'],
  [9, 'Working hours'],
  [17, 'Wrapping up'],
  [20, 'After hours'],
  [6, 'Early hours'],
  [5.99, 'After hours'],
])('at %d the label is “%s”', (hour, label) => {
  // The place moves with the clock, so that the sun is up at all these hours.
  const now = Date.UTC(2026, 5, 21) + hour * 3_600_000
  expect(localDay({ lat: 70, lng: 0 }, 0, now).workLabel).toBe(label)
})
test('whoever sits in the dark or has a night shift is not working', () => {
  expect(localDay({ lat: 80, lng: 0 }, 0, DECEMBER).workLabel).toBe('After hours')
  expect(localDay({ lat: 0, lng: 0 }, 0, JUNE, { start: 22, end: 6 }).working).toBe(false)
})

test('hours are compared on a clock that wraps', () => {
  const tokyo = person('t', { tzOffsetMin: 540 })
  const seattle = person('s', { tzOffsetMin: -480 })
  expect(overlapHours(tokyo, seattle)).toBe(1)
  expect(overlapHours(person('a'), person('b', { tzOffsetMin: 60 }))).toBe(7)
  expect(overlapHours(person('a', { workWindow: { start: 22, end: 6 } }), person('b'))).toBe(0)
})

test('two whose day ends have one receiver: the first of them, unless a team fits', () => {
  const now = Date.UTC(2026, 5, 21, 17, 30)
  const early = { tzOffsetMin: -600, lng: -150 }
  const [one, two] = [person('one'), person('two', { department: 'Shop' })]
  expect(followTheSunHandoffs([one, two, person('new', early)], now).map(({ from }) => from.accountId)).toEqual(['one'])
  const both = followTheSunHandoffs([one, two, person('x', early), person('y', { ...early, department: 'Shop' })], now)
  expect(both.map(({ from, to, sameTeam }) => [from.accountId, to.accountId, sameTeam])).toEqual([
    ['two', 'y', true],
    ['one', 'x', false],
  ])
})

test('people of different teams are brought together by their hours, a manager and their report are not', () => {
  const team = [
    person('a', { department: 'Shop' }),
    person('b', { department: 'Studio', managerAccountId: 'a' }),
    person('c', { department: 'Studio', tzOffsetMin: 120 }),
    person('d', { department: 'Shop', tzOffsetMin: 540 }),
    person('e'),
  ]
  expect(suggestConnections(team).map(({ a, b, overlapHours: hours }) => [a.accountId, b.accountId, hours])).toEqual([['a', 'c', 6]])
})

test('somebody whose hours nobody shares is alone, also among two thousand', () => {
  const three = [person('a'), person('b'), person('far', { tzOffsetMin: 720 })]
  expect(findTimezoneIsolated(three)).toEqual([{ person: three[2], medianOverlap: 0 }])
  expect(findTimezoneIsolated(three.slice(1))).toEqual([])
  const many = Array.from({ length: 2000 }, (_, at) => person(`p${at}`, { department: 'One', tzOffsetMin: (at % 3) * 60 }))
  expect(findTimezoneIsolated([...many, person('far', { tzOffsetMin: 720 })]).map((one) => one.person.accountId)).toEqual(['far'])
  expect(suggestConnections(many)).toEqual([])
})

test('a loop of managers stands nowhere, and whoever reports to themselves is a root', () => {
  const tree = buildReportingTree([
    person('self', { managerAccountId: 'self' }),
    person('x', { managerAccountId: 'y' }),
    person('y', { managerAccountId: 'x' }),
    person('child', { managerAccountId: 'self' }),
    person('gone', { managerAccountId: 'nobody' }),
  ])
  expect(ids(tree.roots)).toEqual(['gone', 'self'])
  expect(ids(tree.childrenOf('self'))).toEqual(['child'])
})

test('each dot of land lies back in its own cell', () => {
  expect(LAND.length).toBeGreaterThan(2000)
  for (const { column, row, ...place } of LAND) {
    const { x, y } = placeOnMap(place)
    expect([Math.floor(x * 120), Math.floor(y * 56)]).toEqual([column, row])
  }
  expect(placeOnMap({ lat: 60, lng: 0 }).y).toBeLessThan(placeOnMap({ lat: -30, lng: 0 }).y)
})

test.each([
  ['Thanks, @ada.', 'ada', true],
  ['@Ada-Lind look', 'ada', false],
  ['@ada_l', 'ada', false],
  ['mail@ada', 'ADA', true],
  ['ada', 'ada', false],
])('“%s” mentions %s: %s', (text, handle, is) => {
  expect(mentionsHandle(text, handle)).toBe(is)
})

test('a handle is completed where it is typed, and only there', () => {
  expect([activeMentionQuery('@'), activeMentionQuery('hi @no'), activeMentionQuery('a@no'), activeMentionQuery('@no x')]).toEqual([
    '',
    'no',
    null,
    null,
  ])
  expect(completeMention('hi @no', 'nora')).toBe('hi @nora ')
  expect(splitAtMentions('Ask @nora, not @tom', (handle) => handle === 'nora')).toEqual([
    { text: 'Ask ' },
    { text: '@nora', handle: 'nora' },
    { text: ', not @tom' },
  ])
  expect(uniqueHandles(['Ada', 'x'], ['ada ', 'tom'])).toEqual(['Ada', 'tom'])
})
