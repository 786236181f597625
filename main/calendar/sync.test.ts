// Feeds and linked calendars, read from and written to a server on this computer.
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { parseIcs } from '../../shared/ics/parse.ts'
import { type AccountProvider, isMoved } from '../../shared/records/calendar.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { readJsonFile } from '../db/userData.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import {
  accessTokenFor,
  describeProviderConfig,
  listAccounts,
  listRemoteCalendars,
  readTokens,
  saveTokens,
  setProviderConfig,
} from './accounts.ts'
import { createTimeBlock, deleteTimeBlock, getTimeBlock, updateTimeBlock } from './blocks.ts'
import { readCalendarFile } from './calendarFile.ts'
import { ensureDefaultInternalCalendar, getCalendar, listCalendars, listEvents, updateCalendar } from './calendars.ts'
import { buildMeetingIcs } from './invite.ts'
import { providers } from './providers.ts'
import { connectCalendarAccount } from './signIn.ts'
import { addCalendar, pushNow, syncAll, syncCalendar } from './sync.ts'

interface Asked {
  method: string
  path: string
  query: URLSearchParams
  body: string
  headers: IncomingMessage['headers']
}
type Answer = { status?: number; type?: string; body: unknown }

let workspace: TestDatabase
let core: StandIn
let server: Server
let base: string
let asked: Asked[]
let answer: (asked: Asked) => Answer
const usual = structuredClone({ google: { ...providers.google, calendar: null }, microsoft: { ...providers.microsoft, calendar: null } })
const calendarOf = { google: providers.google.calendar, microsoft: providers.microsoft.calendar }

beforeEach(async () => {
  workspace = openTestDatabase()
  core = createStandInPlatform({ folder: workspace.folder })
  setPlatform(core)
  // The reader's process, without the process.
  core.workers.start = () => {
    let tell = (_: unknown) => {}
    return {
      post: (message) => {
        const { text, from, to } = message as { text: string; from: number; to: number }
        queueMicrotask(() => tell(parseIcs(text, from, to)))
      },
      onMessage: (run) => {
        tell = run
        return () => {}
      },
      onOutput: () => () => {},
      onExit: () => () => {},
      stop: () => {},
    }
  }
  asked = []
  server = createServer(async (request, reply) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://server')
    let body = ''
    for await (const piece of request) body += piece
    const one = { method: request.method ?? '', path: pathname, query: searchParams, body, headers: request.headers }
    asked.push(one)
    const { status = 200, type = 'application/json', body: said } = answer(one)
    reply.writeHead(status, { 'Content-Type': type }).end(typeof said === 'string' ? said : JSON.stringify(said))
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  for (const name of ['google', 'microsoft'] as const) {
    const own = { authorise: `${base}/authorise`, token: `${base}/token`, whoami: `${base}/whoami`, calendars: `${base}/calendars` }
    Object.assign(providers[name], own, { calendar: (id: string) => `${base}/${name}/${encodeURIComponent(id)}` })
  }
})
afterEach(() => {
  for (const name of ['google', 'microsoft'] as const) Object.assign(providers[name], usual[name], { calendar: calendarOf[name] })
  server.close()
  server.closeAllConnections()
  setPlatform(null)
  workspace.end()
})

const day = (offset: number) => new Date(Date.now() + offset * 86_400_000).toISOString()
const stamp = (offset: number) => day(offset).replace(/[-:]|\.\d+/g, '')
const titles = () => listEvents(0, Date.now() * 2).map(({ title }) => title)

async function link(provider: AccountProvider, expiresIn = 3600): Promise<string> {
  return saveTokens(provider, {
    accessToken: 'old',
    refreshToken: 'again',
    expiresAt: Date.now() + expiresIn * 1000,
    email: 'kim@example.org',
  })
}

test('a feed shows its events, and keeps them when it answers with something else', async () => {
  let body = [
    'BEGIN:VCALENDAR',
    'BEGIN:VEVENT',
    'UID:a',
    `DTSTART:${stamp(1)}`,
    'RRULE:FREQ=DAILY;COUNT=3',
    'SUMMARY:Kiln',
    'END:VEVENT',
    'END:VCALENDAR',
  ].join('\n')
  answer = () => ({ type: 'text/calendar', body })
  const added = await addCalendar({ provider: 'ics', name: 'Studio', sourceRef: ` ${base}/secret.ics ` })
  expect(added).toMatchObject({ ok: true, result: { ok: true, events: 3, warnings: [] }, calendar: { lastSyncError: null } })
  expect(asked[0]?.headers['user-agent']).toBe('OmbriDesk Calendar Sync')
  const id = added.ok ? added.calendar.id : ''

  body = '<html>Sign in</html>'
  const [one, other] = await Promise.all([syncCalendar(id), syncCalendar(id)])
  expect(one.error).toMatch(/^That URL returned a page, not a calendar feed/)
  expect([other === one, asked.length]).toEqual([true, 2])
  expect(titles()).toEqual(['Kiln', 'Kiln', 'Kiln'])
  answer = () => ({ status: 404, body: '' })
  expect((await syncCalendar(id)).error).toBe('The calendar service answered 404 Not Found.')
  expect(getCalendar(id)?.lastSyncError).toBe('The calendar service answered 404 Not Found.')
  const away = await addCalendar({ provider: 'ics', name: 'Away', sourceRef: 'http://127.0.0.1:1/a.ics' })
  expect(away).toMatchObject({ result: { error: 'The calendar service could not be reached.' } })
  updateCalendar((away.ok && away.calendar.id) || '', { enabled: false })
  const again = await addCalendar({ provider: 'ics', name: 'Club', sourceRef: 'http://127.0.0.1:1/a.ics' })
  expect(again).toMatchObject({ calendar: { id: away.ok && away.calendar.id, name: 'Club', enabled: true } })
})

test.each([
  ['nonsense', 'That does not look like a URL.'],
  ['ftp://example.org/a.ics', 'A calendar feed must be an http(s) or webcal address.'],
])('the address "%s" adds no calendar', async (sourceRef, error) => {
  expect(await addCalendar({ provider: 'ics', name: 'x', sourceRef })).toEqual({ ok: false, error })
  expect(listCalendars()).toEqual([])
})

test('a calendar file is known again, and what it calls off can be taken away', async () => {
  const words = (start: string, method = 'REQUEST') =>
    ['BEGIN:VCALENDAR', `METHOD:${method}`, 'BEGIN:VEVENT', 'UID:u', `DTSTART:${start}`, 'DURATION:PT1H', 'SUMMARY:Lunch']
      .concat(method === 'CANCEL' ? 'STATUS:CANCELLED' : 'LOCATION:https://meet.jit.si/lunch', 'END:VEVENT', 'END:VCALENDAR')
      .join('\r\n')
  const now = Date.UTC(2027, 0, 1)
  const read = async (text: string) => {
    const answer = await readCalendarFile(text, now)
    return answer.ok ? answer.file : answer.error
  }
  const first = await read(words('20270104T120000Z'))
  const event = typeof first === 'string' ? undefined : first.events[0]
  expect(event).toMatchObject({
    title: 'Lunch',
    startMs: Date.UTC(2027, 0, 4, 12),
    durationMin: 60,
    joinUrl: 'https://meet.jit.si/lunch',
    known: null,
  })
  createTimeBlock({ id: event?.id, title: 'Lunch', startMs: event?.startMs ?? 0, durationMin: 60 })
  const known = { id: event?.id, startMs: event?.startMs, durationMin: 60 }
  expect(await read(words('20270105T120000Z'))).toMatchObject({ cancelled: false, events: [{ startMs: Date.UTC(2027, 0, 5, 12), known }] })
  expect(await read(words('20270104T120000Z', 'CANCEL'))).toMatchObject({ cancelled: true, events: [{ known }] })
  expect(await read('Hello')).toBe('This is no calendar file.')
})

test('a series that its organiser moves, or calls off by its name alone, is the one on the calendar', async () => {
  const words = (start: string, rest: string[], method = 'REQUEST') =>
    ['BEGIN:VCALENDAR', `METHOD:${method}`, 'BEGIN:VEVENT', 'UID:series', `DTSTART:${start}`, 'DURATION:PT1H', 'SUMMARY:Committee', ...rest]
      .concat('END:VEVENT', 'END:VCALENDAR')
      .join('\r\n')
  const weekly = 'RRULE:FREQ=WEEKLY;COUNT=4'
  const read = async (text: string) => {
    const answer = await readCalendarFile(text, Date.UTC(2027, 0, 1))
    return answer.ok ? answer.file.events : []
  }
  const first = await read(words('20270105T100000Z', [weekly]))
  for (const { id, title, startMs, durationMin, uid, sequence } of first)
    createTimeBlock({ id, title, startMs, durationMin, fileUid: uid, fileSequence: sequence })
  const ids = first.map(({ id }) => id)
  expect(ids).toHaveLength(4)
  const moved = await read(words('20270106T110000Z', [weekly, 'SEQUENCE:2']))
  expect(moved.map(({ known, sequence }) => [known?.id, sequence])).toEqual(ids.map((id) => [id, 2]))
  const off = await read(words('20270105T100000Z', ['STATUS:CANCELLED'], 'CANCEL'))
  expect(off.map(({ known }) => known?.id)).toEqual(ids)
})

describe('what others write about a meeting', () => {
  const now = Date.UTC(2027, 0, 1)
  const read = async (text: string) => {
    const answer = await readCalendarFile(text, now)
    if (!answer.ok) throw new Error(answer.error)
    return answer.file
  }
  const take = async (text: string) => {
    for (const { id, title, startMs, durationMin, uid, sequence } of (await read(text)).events)
      createTimeBlock({ id, title, startMs, durationMin, fileUid: uid, fileSequence: sequence })
  }
  const file = (method: string, ...lines: string[]) =>
    ['BEGIN:VCALENDAR', `METHOD:${method}`, 'BEGIN:VEVENT', 'UID:m', 'SUMMARY:Committee', ...lines, 'END:VEVENT', 'END:VCALENDAR'].join(
      '\r\n',
    )
  const usualZone = process.env.TZ
  beforeEach(() => {
    process.env.TZ = 'Europe/Berlin'
  })
  afterEach(() => {
    if (usualZone) process.env.TZ = usualZone
    else delete process.env.TZ
  })

  test.each([
    ['called off', 1, true],
    ['deleted by the user', 0, false],
  ])('what was %s is offered by its first letter: %#', async (_how, fileSequence, isOff) => {
    const letter = file('REQUEST', 'DTSTART:20270104T120000Z', 'DURATION:PT1H')
    await take(letter)
    const id = (await read(letter)).events[0]?.known?.id ?? ''
    updateTimeBlock(id, { fileSequence })
    deleteTimeBlock(id)
    expect((await read(letter)).events[0]).toMatchObject({ known: null, isOff })
  })

  test('whole days end at midnight, also when the clocks change', async () => {
    const { events } = await read(file('REQUEST', 'DTSTART;VALUE=DATE:20270327', 'DTEND;VALUE=DATE:20270329'))
    expect(events[0]).toMatchObject({ startMs: new Date(2027, 2, 27).getTime(), durationMin: 47 * 60 })
  })

  test('a day that a series loses is off, and the letter before it changes nothing', async () => {
    const weekly = ['DTSTART:20270105T100000Z', 'RRULE:FREQ=WEEKLY;COUNT=4']
    const before = file('REQUEST', ...weekly, 'DTSTAMP:20270101T080000Z')
    await take(before)
    const without = await read(file('REQUEST', ...weekly, 'EXDATE:20270112T100000Z', 'DTSTAMP:20270101T090000Z'))
    expect(without.dropped.map(({ startMs }) => startMs)).toEqual([Date.UTC(2027, 0, 12, 10)])
    expect(without.events.filter(isMoved)).toEqual([])
    const oneDay = ['DTSTART:20270119T160000Z', 'RECURRENCE-ID:20270119T100000Z', 'DTSTAMP:20270101T100000Z']
    const moved = await read(file('REQUEST', ...oneDay))
    expect([moved.events.filter(isMoved).length, moved.dropped]).toEqual([1, []])
    const [event] = moved.events
    updateTimeBlock(event?.known?.id ?? '', { startMs: event?.startMs, fileSequence: event?.sequence })
    expect((await read(before)).events.filter(isMoved)).toEqual([])
  })

  test('a guest’s answer brings no second meeting, nor does the user’s own invitation', async () => {
    const meeting = { roomId: 'room', invitees: ['helen@example.org'] }
    const { id } = createTimeBlock({ title: 'Site meeting', startMs: Date.UTC(2027, 0, 5, 10), durationMin: 60, meeting })
    const invitation = buildMeetingIcs({ uid: 'room@ombridesk', title: 'Site meeting', startMs: Date.UTC(2027, 0, 5, 10), durationMin: 60 })
    expect((await read(invitation)).events.map(({ known }) => known?.id)).toEqual([id])
    updateTimeBlock(id, { startMs: Date.UTC(2027, 0, 6, 10) })
    expect((await read(invitation)).events.filter(isMoved)).toEqual([])
    const answer = invitation
      .replace('METHOD:PUBLISH', 'METHOD:REPLY')
      .replace('END:VEVENT', 'ATTENDEE;PARTSTAT=DECLINED;CN="Helen Brackett":mailto:helen@example.org\r\nEND:VEVENT')
    expect((await read(answer)).answer).toEqual({ name: 'Helen Brackett', answer: 'declined' })
  })

  test('guests have a series at its hour the whole year, and only what was called off is off', async () => {
    const startMs = new Date(2027, 2, 23, 10).getTime()
    const about = { uid: 'room@ombridesk', title: 'Committee', startMs, durationMin: 60, organizer: 'a@x.org', guests: ['b@x.org'] }
    process.env.TZ = 'America/New_York'
    const invitation = buildMeetingIcs({ ...about, recurrence: 'weekly' }, now)
    process.env.TZ = 'Europe/Berlin'
    const hours = parseIcs(invitation, startMs, startMs + 15 * 86_400_000).events.map(({ start }) => new Date(start).getHours())
    expect(hours).toEqual([10, 11, 11])
    await take(invitation)
    const all = (await read(invitation)).events.length
    const occurrence = startMs + 7 * 86_400_000
    const off = (more: object) => read(buildMeetingIcs({ ...about, occurrence, cancelled: true, sequence: 9, ...more }, now))
    expect((await off({})).events.filter(({ known }) => known)).toHaveLength(1)
    expect((await off({ andLater: true })).events.filter(({ known }) => known)).toHaveLength(all - 1)
  })
})

test('an account is linked in the browser, and linked again it stays the same account', async () => {
  expect(await connectCalendarAccount('google')).toEqual({ ok: false, error: 'No Google client ID is configured yet.' })
  await setProviderConfig('google', ' own ', 'hush')
  await setProviderConfig('google', 'own')
  expect(describeProviderConfig('google')).toEqual({ configured: true, clientId: 'own', hasSecret: true })
  expect(JSON.stringify(readJsonFile('calendar-oauth.json'))).not.toContain('hush')

  answer = ({ path }) => ({
    body: path === '/token' ? { access_token: 'fresh', refresh_token: 'r', expires_in: 3600 } : { email: 'kim@example.org' },
  })
  let query = (state: string) => `code=c&state=${state}`
  const pages: string[] = []
  core.system.openAddress = async (address) => {
    const { searchParams } = new URL(address)
    const redirect = searchParams.get('redirect_uri')
    void (async () => {
      expect((await fetch(`${redirect}/favicon.ico`)).status).toBe(404)
      pages.push(await (await fetch(`${redirect}/?${query(searchParams.get('state') ?? '')}`)).text())
    })()
    return { ok: true }
  }
  const first = await connectCalendarAccount('google')
  const second = await connectCalendarAccount('google')
  expect([first, second]).toEqual([first, { ok: true, accountId: listAccounts()[0]?.id, email: 'kim@example.org' }])
  expect(listAccounts()).toHaveLength(1)
  const form = new URLSearchParams(asked[0]?.body)
  expect([form.get('client_secret'), form.get('code'), form.get('code_verifier')?.length]).toEqual(['hush', 'c', 86])

  query = () => 'error=access_denied'
  expect(await connectCalendarAccount('google')).toEqual({ ok: false, error: 'The provider returned: access_denied' })
  query = () => 'code=c&state=wrong'
  expect(await connectCalendarAccount('google')).toEqual({ ok: false, error: 'No authorisation code came back.' })
  await expect
    .poll(() => pages.map((page) => /<h1>(.*?)<\/h1>/.exec(page)?.[1]))
    .toEqual([...['Calendar connected', 'Calendar connected', 'Connection cancelled', 'Connection cancelled']])
  core.system.openAddress = async () => ({ ok: true })
  expect(await connectCalendarAccount('google', 20)).toEqual({ ok: false, error: 'Sign-in timed out after five minutes.' })
})

test('a token that is about to end is renewed once, however many ask', async () => {
  await setProviderConfig('microsoft', 'own')
  const id = await link('microsoft', 59)
  answer = () => ({ body: { access_token: 'new' } })
  expect(await Promise.all([accessTokenFor(id), accessTokenFor(id)])).toEqual([
    { ok: true, token: 'new' },
    { ok: true, token: 'new' },
  ])
  expect(asked).toHaveLength(1)
  expect((await readTokens(id))?.tokens).toMatchObject({ accessToken: 'new', refreshToken: 'again' })
  expect(await accessTokenFor(null)).toEqual({ ok: false, error: 'This calendar is not linked to an account.' })
  answer = () => ({ body: { value: [{ id: 'a', name: 'Work', hexColor: 'auto', isDefaultCalendar: true }] } })
  expect(await listRemoteCalendars(id)).toEqual({ ok: true, calendars: [{ id: 'a', name: 'Work', color: null, primary: true }] })
})

test('linked calendars are read page by page, and half a reading changes nothing', async () => {
  const accountId = await link('google')
  const meeting = (id: string) => ({
    id,
    summary: id,
    start: { dateTime: day(1) },
    end: { dateTime: day(1.1) },
    attendees: [{ email: 'kim@example.org', self: true, responseStatus: 'accepted' }],
    hangoutLink: 'https://meet.google.com/x',
  })
  let broken = false
  answer = ({ query }) => {
    if (!query.get('pageToken')) return { body: { items: [meeting('one'), { id: 'no time' }], nextPageToken: 'next' } }
    return broken ? { status: 500, body: 'no' } : { body: { items: [meeting('two')] } }
  }
  const added = await addCalendar({ provider: 'google', name: 'Work', sourceRef: 'kim/1', accountId, syncMode: 'both' })
  expect(added).toMatchObject({ ok: true, result: { events: 2 } })
  expect(asked[0]).toMatchObject({ path: '/google/kim%2F1/events', headers: { authorization: 'Bearer old' } })
  expect(listEvents(0, Date.now() * 2)[0]).toMatchObject({ selfResponse: 'accepted', conferenceKind: 'meet', allDay: false })
  broken = true
  expect(await syncAll()).toMatchObject([{ ok: false, error: 'The calendar service answered 500 Internal Server Error.' }])
  expect(titles()).toEqual(['one', 'two'])

  answer = () => ({
    body: {
      value: [
        {
          ...{ id: 'm', subject: 'Plan', start: { dateTime: day(2).replace('Z', '0000') }, end: { dateTime: day(2.1) } },
          attendees: [{ emailAddress: { address: 'ann@example.org' }, status: { response: 'none' }, type: 'optional' }],
        },
      ],
      '@odata.nextLink': 'https://elsewhere.example/steal',
    },
  })
  await addCalendar({ provider: 'microsoft', name: 'Office', sourceRef: 'o', accountId: await link('microsoft') })
  expect(listEvents(0, Date.now() * 2)[2]).toMatchObject({ title: 'Plan', attendees: [{ response: 'needsAction', optional: true }] })
})

test('blocks appear in the linked calendar, and are written anew when they were deleted there', async () => {
  const accountId = await link('google')
  answer = () => ({ body: { items: [] } })
  const added = await addCalendar({ provider: 'google', name: 'Work', sourceRef: 'w', accountId })
  const own = ensureDefaultInternalCalendar()
  updateCalendar(own.id, { syncMode: 'write', pushTargetId: added.ok ? added.calendar.id : null })
  const block = createTimeBlock({ title: 'Write', startMs: Date.now(), durationMin: 30 })
  let made = 0
  answer = ({ method }) => (method === 'POST' ? { body: { id: `event ${++made}` } } : { body: '' })
  expect(await pushNow(own.id)).toMatchObject({ ok: true, created: 1, updated: 0 })
  expect(await pushNow(own.id)).toMatchObject({ ok: true, created: 0, updated: 1 })
  expect(asked.at(-1)).toMatchObject({ method: 'PATCH', path: '/google/w/events/event%201' })
  expect(JSON.parse(asked.at(-1)?.body ?? '')).toMatchObject({
    summary: 'Write',
    extendedProperties: { private: { ombrixBlockId: block.id } },
  })
  answer = ({ method }) => (method === 'POST' ? { body: { id: `event ${++made}` } } : { status: 410, body: { error: { message: 'Gone' } } })
  expect(await pushNow(own.id)).toMatchObject({ ok: true, created: 1 })
  expect(getTimeBlock(block.id)?.externalEventId).toBe('event 2')
  answer = () => ({ status: 403, body: { error: { message: 'Not yours' } } })
  expect(await pushNow(own.id)).toMatchObject({ ok: false, error: 'The calendar service answered 403: Not yours.' })
})

test.each(['google', 'microsoft'] as const)(
  'a block whose answer never came, or that two write out at once, stands once at %s',
  async (provider) => {
    const accountId = await link(provider)
    answer = () => ({ body: { items: [], value: [] } })
    const added = await addCalendar({ provider, name: 'Work', sourceRef: 'w', accountId })
    const own = ensureDefaultInternalCalendar()
    updateCalendar(own.id, { syncMode: 'write', pushTargetId: added.ok ? added.calendar.id : null })
    const block = createTimeBlock({ title: 'Write', startMs: Date.now(), durationMin: 30 })
    const there: string[] = []
    let isCut = true
    answer = ({ method, body }) => {
      if (method === 'GET') return { body: { [provider === 'google' ? 'items' : 'value']: there.map((id) => ({ id })) } }
      // The line breaks after the first one was taken.
      if (method === 'POST') there.push(body.includes(block.id) ? 'event' : 'other')
      return isCut ? { status: 504, body: '' } : { body: { id: 'event' } }
    }
    expect(await pushNow(own.id)).toMatchObject({ ok: false })
    isCut = false
    expect(await Promise.all([pushNow(own.id), pushNow(own.id)])).toMatchObject([{ updated: 1 }, { updated: 1 }])
    expect([there, getTimeBlock(block.id)?.externalEventId]).toEqual([['event'], 'event'])
    const asks = asked.filter(({ method, path }) => method === 'GET' && path.endsWith('/events') && path.includes('w')).at(-1)
    expect(`${asks?.query}`).toContain(encodeURIComponent(block.id))
    createTimeBlock({ title: 'Read', startMs: Date.now(), durationMin: 30 })
    await Promise.all([pushNow(own.id), pushNow(own.id)])
    expect(there).toHaveLength(2)
  },
)
