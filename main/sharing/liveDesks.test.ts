import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearSession, forgetSession, markUiVisible, saveSession } from '../db/session.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { createLiveDesk, getLiveDesk, publishLiveBundle, publishProjection, setLivePaused, stopLiveDesk } from './liveDesks.ts'

let workspace: TestDatabase
let server: Server
let answer: [status: number, json: object]
let asked: string[]
beforeEach(async () => {
  workspace = openTestDatabase()
  setPlatform(createStandInPlatform({ folder: workspace.folder }))
  forgetSession()
  markUiVisible()
  asked = []
  server = createServer((request, response) => {
    asked.push(`${request.method} ${request.url} ${request.headers['if-match'] ?? ''}`.trim())
    request.resume().on('end', () => response.writeHead(answer[0]).end(JSON.stringify(answer[1])))
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  vi.stubEnv('ZV_SIGNAL_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
  await saveSession('session', 'ada@example.org')
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await new Promise((done) => server.close(done))
  workspace.end()
})

test('a page follows its desk, one revision after the other, until it is stopped', async () => {
  expect(await publishProjection('d', {})).toEqual({ ok: false, error: 'This desk is not published.' })
  expect(asked).toEqual([])
  answer = [200, { token: 'a/b' }]
  expect(await createLiveDesk('d', 'ada')).toEqual({ ok: true, token: 'a/b' })
  answer = [412, { revision: 7 }]
  expect(await publishProjection('d', {})).toEqual({ ok: false, error: 'A newer version was published elsewhere.' })
  answer = [400, { error: 'No', details: ['the title'] }]
  expect(await publishProjection('d', {})).toEqual({ ok: false, error: 'No: the title' })
  expect(getLiveDesk('d')).toMatchObject({ revision: 7, lastError: 'No: the title' })
  answer = [200, { revision: 8 }]
  await publishProjection('d', {})
  expect(getLiveDesk('d')).toMatchObject({ revision: 8, lastError: null })
  expect(asked.slice(1)).toEqual(['"0"', '"7"', '"7"'].map((revision) => `PUT /shares/desks/a%2Fb/projection ${revision}`))
  answer = [200, {}]
  await setLivePaused('d', true)
  expect(await publishProjection('d', {})).toMatchObject({ error: 'Publishing is paused for this desk.' })
  answer = [500, {}]
  expect([await stopLiveDesk('d'), getLiveDesk('d')?.token]).toEqual([{ ok: false, error: 'HTTP 500' }, 'a/b'])
  answer = [404, {}]
  expect([await stopLiveDesk('d'), getLiveDesk('d')]).toEqual([{ ok: true }, null])
})

test('nothing is sent without a session, and a service without copies says so', async () => {
  answer = [200, { token: 't' }]
  workspace.db.exec("INSERT INTO nodes (id, kind, title, created_at, updated_at) VALUES ('d', 'task', 'Kiln', 1, 1)")
  await createLiveDesk('d')
  answer = [404, { message: 'Route PUT /x not found' }]
  expect(await publishLiveBundle('d')).toMatchObject({ unsupported: true })
  clearSession()
  asked = []
  expect(await publishProjection('d', {})).toMatchObject({ error: 'Sign in to publish a desk to the web.' })
  expect(asked).toEqual([])
})
