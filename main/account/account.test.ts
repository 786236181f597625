import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type AuthHandoff, auth } from '../../bridge/families/auth.ts'
import { realtime } from '../../bridge/families/realtime.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { offlineSignInEmail, rememberOfflineSignIn, verifyOfflineSignIn } from './offlineSignIn.ts'
import { addressOnService, serviceAddress, setServiceAddress } from './serviceAddress.ts'
import { askService } from './serviceRequests.ts'
import { openServiceSocket } from './serviceSockets.ts'
import { beginSignIn, forgetSignIns, takePendingSignIn, takeSignInLink } from './signInLinks.ts'

let workspace: TestDatabase
let platform: StandIn
beforeEach(() => {
  workspace = openTestDatabase()
  platform = createStandInPlatform({ folder: workspace.folder })
  setPlatform(platform)
  vi.stubEnv('ZV_SIGNAL_URL', '')
  forgetSignIns()
})
afterEach(() => {
  vi.unstubAllEnvs()
  workspace.end()
})

test.each([
  ['desk.example.org', 'https://desk.example.org'],
  ['https://desk.example.org/v1/', 'https://desk.example.org/v1'],
  ['http://localhost:8790', 'http://localhost:8790'],
  ['127.0.0.1:8790', 'http://127.0.0.1:8790'],
  ['http://desk.example.org', null],
  ['ftp://desk.example.org', null],
  ['https://', null],
])('the address “%s” is kept as %s', (typed, kept) => {
  expect(setServiceAddress(typed)).toMatchObject(kept ? { ok: true, address: kept } : { ok: false })
  expect(serviceAddress().address).toBe(kept ?? '')
})

test('no path leads away from the service, and no session leaves it', async () => {
  const asked: string[] = []
  const server = createServer((request, response) => {
    asked.push(`${request.url} ${request.headers.authorization}`)
    if (request.url === '/moved') response.writeHead(307, { location: 'https://example.org/' }).end()
    else response.end('{}')
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  vi.stubEnv('ZV_SIGNAL_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
  for (const path of ['//example.org/x', '/\\example.org', 'https://example.org', '@example.org/', '.example.org/'])
    expect(addressOnService(path)).toBeNull()
  const ask = (path: string) => askService({ method: 'POST', path, headers: { authorization: 'Bearer s' }, body: '{}' })
  expect(await ask('/items')).toMatchObject({ status: 200 })
  expect(await ask('/moved')).toMatchObject({ unreachable: expect.any(String) })
  expect(asked).toEqual(['/items Bearer s', '/moved Bearer s'])
  await new Promise((done) => server.close(done))
  expect(await ask('/items')).toMatchObject({ unreachable: expect.any(String) })
})

test('without a service a socket says at once that it is closed', () => {
  openServiceSocket(platform.window, 'one', '/ws')
  expect(platform.sent).toMatchObject([{ channel: realtime.onClosed.event, values: ['one', 1006] }])
})

test('the last password opens the workspace without a line, and nothing else does', async () => {
  expect(await rememberOfflineSignIn('Dana@x.org ', 'first')).toBe(true)
  expect(await rememberOfflineSignIn('Dana@x.org ', 'correct horse')).toBe(true)
  expect(await offlineSignInEmail()).toBe('dana@x.org')
  const tries = [
    ['dana@x.org', 'correct horse'],
    ['dana@x.org', 'first'],
    ['dana@x.org', ''],
    ['eve@x.org', 'correct horse'],
  ] as const
  expect(await Promise.all(tries.map(([email, password]) => verifyOfflineSignIn(email, password)))).toEqual([true, false, false, false])
  platform.secretsAvailable = false
  expect([await rememberOfflineSignIn('dana@x.org', 'x'), await offlineSignInEmail()]).toEqual([false, null])
})

test('a link signs in without a question only when this computer began it, and only once', async () => {
  vi.stubEnv('ZV_SIGNAL_URL', 'https://desk.example.org')
  await beginSignIn()
  const page = new URL(String(platform.asked.find(([what]) => what === 'system.openAddress')?.[1]))
  const state = page.searchParams.get('state')
  expect([page.origin, page.pathname, page.searchParams.get('challenge')?.length]).toEqual(['https://desk.example.org', '/sign-in', 43])
  /** Whether the window would have to ask; undefined when no sign-in came. */
  const arrive = async (query: string) => {
    platform.sent.length = 0
    takeSignInLink(new URL(`ombrix://auth?${query}`))
    await new Promise((done) => setTimeout(done))
    const told = platform.sent.find(({ channel }) => channel === auth.onIncomingToken.event)?.values[0] as AuthHandoff | undefined
    return (takePendingSignIn() ?? told)?.startedHere
  }
  expect(await arrive('token=t&state=guessed')).toBe(false)
  expect(await arrive(`token=t&state=${state}`)).toBe(true)
  expect(await arrive(`token=t&state=${state}`)).toBe(false)
  expect(await arrive(`code=c&state=${state}`)).toBeUndefined()
  expect(platform.sent).toMatchObject([{ channel: auth.onNotice.event, values: [{ title: 'This sign-in link was not opened' }] }])
})
