import { statSync } from 'node:fs'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { EventInput } from '../../shared/records/calendar.ts'
import { createNode } from '../db/nodes.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { createTimeBlock, materializeRecurringBlocks, updateTimeBlock } from './blocks.ts'
import {
  createCalendar,
  deleteCalendar,
  ensureDefaultInternalCalendar,
  getCalendar,
  listCalendars,
  listEvents,
  listInternalCalendars,
  replaceEventsInWindow,
  setDefaultInternalCalendar,
  updateCalendar,
} from './calendars.ts'
import { createContact, deleteContact, linkContact, listContacts, listContactsForNode, updateContact } from './contacts.ts'
import { addMeetingIcs, buildMeetingIcs } from './invite.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())

test('there is always one own calendar for new blocks, and each kind of calendar does what it can', () => {
  const own = ensureDefaultInternalCalendar()
  expect(own).toMatchObject({ name: 'Ombrix', color: '#2563eb', isDefault: true, syncMode: 'read' })
  expect(listInternalCalendars()).toEqual([own])
  const make = (provider: 'ics' | 'internal' | 'google') => createCalendar({ provider, name: provider, sourceRef: 'x' })
  const [feed, second, linked] = [make('ics'), make('internal'), make('google')]
  workspace.db.exec("UPDATE external_calendars SET sync_mode = 'both'")
  expect(listCalendars().map(({ syncMode }) => syncMode)).toEqual(['write', 'read', 'write', 'both'])
  expect(updateCalendar(linked.id, { syncMode: 'write' })?.syncMode).toBe('write')

  setDefaultInternalCalendar(feed.id)
  expect(ensureDefaultInternalCalendar().id).toBe(own.id)
  const [before, series] = ['once', 'weekly'].map((recurrence) =>
    createTimeBlock({ startMs: Date.now(), durationMin: 30, recurrence: recurrence === 'weekly' ? recurrence : null }),
  )
  setDefaultInternalCalendar(second.id)
  expect(listInternalCalendars().filter(({ isDefault }) => isDefault)).toEqual([getCalendar(second.id)])
  const block = createTimeBlock({ startMs: 0, durationMin: 30 })
  // Only new blocks land there, and a series goes on where it was.
  materializeRecurringBlocks(Date.now() + 300 * 86_400_000)
  const calendarsOf = (condition: string) =>
    workspace.db.prepare(`SELECT DISTINCT calendar_id AS id FROM time_blocks WHERE ${condition}`).all()
  expect(calendarsOf(`id = '${before?.id}' OR series_id = '${series?.id}'`)).toEqual([{ id: own.id }])
  expect(block.calendarId).toBeNull()

  updateTimeBlock(block.id, { calendarId: second.id })
  deleteCalendar(second.id)
  expect(updateTimeBlock(block.id, {})?.calendarId).toBeNull()
})

test('the copy of a calendar follows it, and only differences are written', () => {
  const { id } = createCalendar({ provider: 'google', name: 'Work', sourceRef: 'w' })
  const event = (uid: string, startMs: number, more: Partial<EventInput> = {}): EventInput => ({
    uid,
    title: uid,
    startMs,
    endMs: startMs + 10,
    ...more,
  })
  replaceEventsInWindow(id, 0, 1000, [
    event('a', 100),
    event('b', 200),
    event('b', 200, { title: 'again' }),
    event('edge', 995),
    event('out', 2000),
  ])
  const written = () => workspace.db.prepare('SELECT total_changes()').pluck().get()
  const attendees = [{ email: 'kim@example.org', name: null, response: 'accepted', optional: false, organizer: true, self: false }]
  replaceEventsInWindow(id, 0, 1000, [event('a', 100, { attendees }), event('b', 200, { title: 'again' })])
  const before = written()
  replaceEventsInWindow(id, 0, 1000, [event('a', 100, { attendees }), event('b', 200, { title: 'again', attendees: [] })])
  expect(written()).toBe(before)
  expect(listEvents(0, 5000).map(({ uid, title, attendees }) => [uid, title, attendees.length])).toEqual([
    ['a', 'a', 1],
    ['b', 'again', 0],
    ['out', 'out', 0],
  ])

  // Nor does one that was taken from a letter as well.
  createTimeBlock({ title: ' Again', startMs: 200, durationMin: 5, fileUid: 'b@example.org', fileSequence: 0 })
  expect(listEvents(0, 5000).map(({ uid }) => uid)).toEqual(['a', 'out'])

  // A block that was written to that calendar does not stand beside itself.
  const block = createTimeBlock({ startMs: 100, durationMin: 5 })
  updateTimeBlock(block.id, { externalEventId: 'a', externalCalendarId: id })
  expect(listEvents(0, 150)).toEqual([])
  updateCalendar(id, { enabled: false })
  expect(listEvents(0, 5000)).toEqual([])
})

test('contacts are on desks, once each', () => {
  const desk = createNode({ kind: 'task', title: 'Trip' })
  const contact = createContact({ name: '  ', email: ' a@b.c ', tags: ['a', 'b'], nodeId: desk.id })
  expect(contact).toMatchObject({ name: 'Unnamed', email: 'a@b.c', phone: null, kind: 'guest', tags: ['a', 'b'] })
  expect(linkContact(contact.id, desk.id)).toBe(false)
  createContact({ name: 'zoe' })
  createContact({ name: 'Ann' })
  expect(listContacts().map(({ name }) => name)).toEqual(['Ann', 'Unnamed', 'zoe'])
  expect(updateContact(contact.id, { tags: ['x,y'], name: 'Bo' })).toMatchObject({ name: 'Bo', tags: ['x', 'y'], email: 'a@b.c' })
  expect(listContactsForNode(desk.id)).toHaveLength(1)
  expect([deleteContact(contact.id), deleteContact(contact.id)]).toEqual([true, false])
  expect(listContactsForNode(desk.id)).toEqual([])
})

test('a meeting opens in the program for calendars, and nobody else on the computer can read its link', async () => {
  expect(
    buildMeetingIcs({ uid: 'u', title: 'Plan, review; ship', startMs: Date.UTC(2024, 0, 2, 3), durationMin: 0 })
      .split('\r\n')
      .slice(6, 11),
  ).toEqual(['UID:u', 'DTSTAMP:20240102T030000Z', 'DTSTART:20240102T030000Z', 'DTEND:20240102T030100Z', 'SUMMARY:Plan\\, review\\; ship'])
  const core = createStandInPlatform({ folder: workspace.folder })
  setPlatform(core)
  expect(await addMeetingIcs({ roomId: '../r 1', title: '', startMs: 0, durationMin: 30 })).toEqual({ ok: true })
  const file = String(core.asked.at(-1)?.[1])
  expect(file).toMatch(/ombri-meeting-r1\.ics$/)
  expect(statSync(file).mode & 0o777).toBe(0o600)
  const meeting = { roomId: 'r', title: 'Plan', startMs: 0, durationMin: 30 }
  for (const missing of ['roomId', 'startMs']) {
    expect(await addMeetingIcs({ ...meeting, [missing]: undefined })).toEqual({
      ok: false,
      error: expect.stringMatching(/^This meeting has no /),
    })
  }
  setPlatform(null)
})
