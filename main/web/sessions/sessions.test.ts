import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { forgetSettings } from '../../db/settings.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { type Cookie, type Guest, platform, setPlatform } from '../../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../../platform/standIn.ts'
import { guestRules } from '../../window/guests.ts'
import { cookieKey, KEEP_SECONDS, planKeeping } from './keeping.ts'
import { logConnectedAppSignedOut, setKeepSignedIn, startSessionPersistence } from './persistence.start.ts'

const APP = 'persist:connectedapp-mail'
const now = new Date(2026, 5, 12, 9).getTime()
const soon = now / 1000
const cookie = (more: Partial<Cookie> = {}): Cookie => ({
  ...{ name: 'sid', value: 'a', domain: 'mail.example', path: '/', secure: true, httpOnly: true, hostOnly: true },
  ...more,
})
const key = cookieKey(APP, cookie())
const kept = soon + KEEP_SECONDS

test.each<[string, Partial<Cookie>, Record<string, number>, number, boolean]>([
  ['one that would end with the browser gets a date', {}, {}, 1, true],
  ['what the site has dated is left alone', { expires: soon + 60 }, {}, 0, false],
  ['a date of the site replaces ours', { expires: soon + 60 }, { [key]: kept }, 0, false],
  ['ours is known again, although it comes back rounded', { expires: kept + 0.4 }, { [key]: kept }, 0, true],
  ['ours moves on with use', { expires: kept - 172_800 }, { [key]: kept - 172_800 }, 1, true],
  ['without a domain it cannot be set', { domain: '' }, {}, 0, false],
])('%s', (_, more, before, extended, isKept) => {
  const plan = planKeeping(APP, [cookie(more)], before, soon)
  expect([plan.extend.length, key in plan.kept]).toEqual([extended, isKept])
})

let workspace: TestDatabase
let desktop: StandIn
let end: () => void
beforeEach(() => {
  vi.useFakeTimers({ now })
  vi.spyOn(console, 'log').mockImplementation(() => {})
  workspace = openTestDatabase()
  forgetSettings()
  desktop = createStandInPlatform()
  setPlatform(desktop)
  end = startSessionPersistence()
})
afterEach(() => {
  end()
  workspace.end()
  forgetSettings()
  vi.useRealTimers()
  vi.restoreAllMocks()
})
function visit(name: string) {
  const session = platform().guests.session(name)
  guestRules.prepare({ session, window: desktop.window, onGone: () => () => {} } as unknown as Guest)
  return session
}
const expiry = async (name: string) => (await platform().guests.session(name).cookies())[0]?.expires

test('a sign-in outlives the launch until the user wants it otherwise', async () => {
  for (const name of [APP, 'persist:webview-default']) {
    await visit(name).setCookie(cookie())
    await desktop.emit(`${name}.cookie`, cookie(), 'set')
  }
  await vi.advanceTimersByTimeAsync(2000)
  expect(await expiry(APP)).toBeCloseTo(kept, -1)
  expect(await expiry('persist:webview-default')).toBeUndefined()
  expect(desktop.asked.filter(([what]) => what === 'session.flush')).toHaveLength(2)

  // The next launch knows which dates are its own.
  end()
  end = startSessionPersistence()
  expect(await setKeepSignedIn(false)).toEqual({ keep: false })
  expect(await expiry(APP)).toBeUndefined()
  visit(APP)
  await vi.advanceTimersByTimeAsync(61_000)
  expect(await expiry(APP)).toBeUndefined()
})

test('the log names the application and the page, and nothing of the address beyond its path', async () => {
  await logConnectedAppSignedOut('ab/../c', 'https://mail.example/login?token=x', 'redirect')
  await logConnectedAppSignedOut('/..', 'https://mail.example/', 'redirect')
  expect(vi.mocked(console.log).mock.calls).toEqual([
    [
      '[session] connected app abc looks signed out at https://mail.example/login (signal: redirect); keep-signed-in on; cookies now unknown; no count from a previous launch',
    ],
  ])
})
