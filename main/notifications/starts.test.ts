import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { EventInput } from '../../shared/records/calendar.ts'
import { createTimeBlock, updateTimeBlock } from '../calendar/blocks.ts'
import { createCalendar, replaceEventsInWindow, updateCalendar } from '../calendar/calendars.ts'
import { createNode, updateNode } from '../db/nodes.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { beginningOf } from './starts.ts'
import { runSweepOnce } from './sweep.ts'

const NINE = new Date(2026, 11, 7, 9).getTime()
const MINUTE = 60_000
let workspace: TestDatabase
let desktop: StandIn
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: NINE })
  workspace = openTestDatabase()
  desktop = createStandInPlatform()
  vi.spyOn(desktop.windows, 'focused').mockReturnValue(null)
  setPlatform(desktop)
})
afterEach(() => {
  setPlatform(null)
  workspace.end()
  vi.useRealTimers()
})

/** What a sweep says at that minute after nine. */
function toldAt(minute: number): string[] {
  vi.setSystemTime(NINE + minute * MINUTE)
  const before = desktop.asked.length
  runSweepOnce()
  return desktop.asked.slice(before).map(([, title, body]) => `${title}: ${body}`)
}

test('what begins is told ahead and at its time, in every calendar that is shown', () => {
  const event = (title: string, minute: number, more: Partial<EventInput> = {}): EventInput => ({
    ...{ uid: title, title, startMs: NINE + minute * MINUTE, endMs: NINE + (minute + 30) * MINUTE, allDay: false },
    ...more,
  })
  const work = createCalendar({ provider: 'ics', name: 'Work', sourceRef: 'a' })
  const hidden = createCalendar({ provider: 'ics', name: 'Hidden', sourceRef: 'b' })
  updateCalendar(hidden.id, { enabled: false })
  const events = [
    event('Client', 13, { conferenceUrl: 'https://call.example.org/1' }),
    event('Holiday', 13, { allDay: true }),
    event('Off', 13, { status: 'CANCELLED' }),
    event('Not mine', 13, { selfResponse: 'declined' }),
  ]
  replaceEventsInWindow(work.id, 0, NINE + 1e9, events)
  replaceEventsInWindow(hidden.id, 0, NINE + 1e9, [event('Secret', 13)])
  const block = createTimeBlock({ title: 'Write', startMs: NINE + 13 * MINUTE, durationMin: 30 })
  updateTimeBlock(block.id, { startMs: NINE + 20 * MINUTE })

  expect([0, 8, 8.5, 13, 13.5, 15, 20, 20.5].map(toldAt)).toEqual([
    [],
    ['Client: Starts in 5 minutes.'],
    [],
    ['Client: Starts now.'],
    [],
    ['Write: Starts in 5 minutes.'],
    ['Write: Starts now.'],
    [],
  ])
})

test('a reminder calls planned time, and the desk it is for, by the name of now', () => {
  const desk = createNode({ kind: 'task', title: 'Kiln' })
  const named = createTimeBlock({ title: 'Write', startMs: NINE + 10 * MINUTE, durationMin: 30 })
  createTimeBlock({ title: '', taskId: desk.id, startMs: NINE + 20 * MINUTE, durationMin: 30 })
  toldAt(0)
  updateTimeBlock(named.id, { title: 'Draw' })
  updateNode(desk.id, { title: 'New kiln' })
  expect([5, 15].map(toldAt)).toEqual([['Draw: Starts in 5 minutes.'], ['New kiln: Starts in 5 minutes.']])
})

test('whoever looks at the window is told there, with the way in, and not by the system as well', () => {
  vi.mocked(desktop.windows.focused).mockRestore()
  const meeting = { roomId: 'r', invitees: [], joinUrl: 'https://call.example.org/1', location: null, agenda: null }
  createTimeBlock({ title: 'Client', startMs: NINE + 13 * MINUTE, durationMin: 30, meeting })
  const work = createCalendar({ provider: 'ics', name: 'Work', sourceRef: 'a' })
  const twin = { uid: 'twin', title: 'client', startMs: NINE + 13 * MINUTE, endMs: NINE + 43 * MINUTE, allDay: false }
  replaceEventsInWindow(work.id, 0, NINE + 1e9, [twin])
  expect(toldAt(13)).toEqual([])
  expect(desktop.sent.filter(({ channel }) => channel === 'notifications:remind').map(({ values }) => values[0])).toMatchObject([
    { title: 'Client', body: 'Starts now.', about: 'time', joinUrl: 'https://call.example.org/1' },
  ])
  const room = createTimeBlock({ title: 'Tea', startMs: NINE, durationMin: 30, meeting: { roomId: 'meet-a', invitees: [] } })
  expect(beginningOf(room.id).joinUrl).toBe('ombrix://meet?room=meet-a')
})
