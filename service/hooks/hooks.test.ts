import { unzipSync } from 'fflate'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ask, openWindow, startServices, type TestServices } from '../test/services.ts'

let running: TestServices
beforeAll(async () => {
  running = await startServices()
})
afterAll(() => running.stop())

test('what another program sends reaches the open windows, sixty times a minute', async () => {
  const { token } = await running.signUp()
  const url = running.first.url
  const window = await openWindow(running.second.url, token)
  const hook = (await ask(url, 'POST /webhooks', token, { targetKind: 'widget', targetId: 'w1', label: 'Builds' })).json
  expect((await ask(url, `POST /hook/${hook.token}`, '', { state: 'green' })).status).toBe(202)
  const came = await window.next('webhookReceived')
  expect(came).toMatchObject({ targetKind: 'widget', targetId: 'w1', payload: '{"state":"green"}' })
  // It waits until a window has put it into its widget.
  const waiting = async () => (await ask(url, 'GET /webhooks/deliveries', token)).json.deliveries
  expect(await waiting()).toEqual([came])
  await ask(url, 'POST /webhooks/taken', (await running.signUp()).token, { ids: [came.id] })
  expect(await waiting()).toHaveLength(1)
  await ask(url, 'POST /webhooks/taken', token, { ids: [came.id] })
  expect(await waiting()).toEqual([])
  expect((await ask(url, `POST /hook/${hook.token}`, '', 'a'.repeat(300_000))).status).toBe(413)
  const many = await Promise.all(Array.from({ length: 80 }, () => ask(url, `POST /hook/${hook.token}`, '', {})))
  expect(many.filter(({ status }) => status === 429).length).toBeGreaterThan(10)
  await ask(url, `DELETE /webhooks/${hook.id}`, token)
  expect((await ask(url, `POST /hook/${hook.token}`, '', {})).status).toBe(404)
})

test('reports need consent, and turning them off deletes what was sent', async () => {
  const { token } = await running.signUp()
  const url = running.first.url
  expect((await ask(url, 'POST /telemetry', token, { taskCount: 3 })).status).toBe(403)
  expect((await ask(url, 'POST /crash', token, { consent: true, crashes: [{ message: 'a' }, { message: 'b' }] })).status).toBe(200)
  const reports = async () => {
    const zip = await fetch(`${url}/accounts/me/export`, { headers: { authorization: `Bearer ${token}` } }).then((answer) =>
      answer.arrayBuffer(),
    )
    return JSON.parse(Buffer.from(unzipSync(new Uint8Array(zip))['reports.json'] ?? []).toString()).length
  }
  expect(await reports()).toBe(2)
  await ask(url, 'PUT /account/privacy', token, { usageData: true, crashReports: false })
  expect(await reports()).toBe(0)
  expect((await ask(url, 'POST /features/sign/vote', token)).json.count).toBe(1)
  expect((await ask(url, 'POST /features/sign/vote', token)).json.count).toBe(1)
  expect((await ask(url, 'GET /features/votes', token)).json).toEqual({ ok: true, counts: { sign: 1 }, mine: ['sign'] })
  expect((await ask(url, 'DELETE /features/sign/vote', token)).json.count).toBe(0)
})
