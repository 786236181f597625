// People who talk, in real windows with the browser's made-up devices: how soon the other side is seen, what it costs, and whether the
// desk below keeps up.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { type Application, startApplication } from '../e2e/application.ts'
import { startKeyring } from '../e2e/keyring.ts'
import { browserWithDevices, logIn } from '../e2e/people.ts'
import { ask, startServices } from '../service/test/services.ts'
import { processorShare } from './processes.ts'
import type { Row } from './row.ts'

export const title = 'Calls and rooms'

const NAMES = ['Anna', 'Ben', 'Cleo', 'Dan'] as const
/** Until the line has found its speed, and the pictures their size. */
const SETTLE_MS = 12_000
const MEASURED_SEC = 10
/** One picture more may be late by chance. */
const FRAME_MS = 17
const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))
const largest = (values: readonly number[]) => Math.max(...values)

/** When the other side moves for the first time, on the clock that all windows share. */
const FIRST_PICTURE = `new Promise((done) => {
  const look = () => {
    const video = document.querySelector('[data-testid=other-picture] video')
    if (video?.getVideoPlaybackQuality().totalVideoFrames > 0) done(performance.timeOrigin + performance.now())
    else setTimeout(look, 5)
  }
  look()
})`

async function timeToPicture(anna: Page, ben: Page): Promise<number> {
  await anna.evaluate('__zvView.getState().goPeopleMap()')
  await anna.getByRole('button', { name: 'Call Ben', exact: true }).first().click()
  const accept = ben.getByRole('button', { name: 'Accept', exact: true })
  await accept.waitFor()
  // The caller's devices have opened while it rang.
  await pause(2000)
  const seen = [anna, ben].map((page) => page.evaluate(FIRST_PICTURE) as Promise<number>)
  await ben.evaluate(
    `addEventListener('click', () => { window.acceptedAt = performance.timeOrigin + performance.now() }, { capture: true, once: true })`,
  )
  await accept.click()
  const last = largest(await Promise.all(seen))
  return last - Number(await ben.evaluate('window.acceptedAt'))
}

async function openDesk(page: Page): Promise<void> {
  await page.evaluate(`(async () => {
    const desk = await __zvNodes.getState().create({ kind: 'task', title: 'Desk' })
    for (let k = 0; k < 100; k++) {
      await api.widgets.create({ taskId: desk.id, kind: 'note', title: 'Card', content: 'Doors at 11.', x: 20 + (k % 10) * 320, y: 20 + Math.floor(k / 10) * 260, width: 300, height: 240 })
    }
    __zvView.getState().goTask(desk.id)
  })()`)
  await page.getByTestId('desk-canvas').waitFor()
  await pause(2000)
}
/** Milliseconds between two pictures of the desk while it is moved: nineteen of twenty take no longer. */
async function pictureOfDesk(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  await page.evaluate(`(() => {
    const gaps = (globalThis.deskGaps = [])
    let last = performance.now()
    const tick = (now) => { gaps.push(now - last); last = now; globalThis.deskWatch = requestAnimationFrame(tick) }
    globalThis.deskWatch = requestAnimationFrame(tick)
  })()`)
  for (let step = 0; step < 240; step++) {
    const way = step % 120 < 60 ? 1 : -1
    void devtools
      .send('Input.dispatchMouseEvent', { type: 'mouseWheel', x: 700, y: 400, deltaX: 20 * way, deltaY: 12 * way })
      .catch(() => {})
    await pause(16)
  }
  const gaps = (await page.evaluate('(cancelAnimationFrame(deskWatch), deskGaps.slice(2))')) as number[]
  await devtools.detach()
  return gaps.sort((a, b) => a - b)[Math.floor(gaps.length * 0.95)] ?? Number.NaN
}

async function measure(applications: readonly Application[]): Promise<Row[]> {
  const [anna, ben] = applications.map(({ page }) => page) as [Page, Page]
  const shares = (some: readonly Application[]) => Promise.all(some.map(({ pid }) => processorShare(pid, MEASURED_SEC)))
  await openDesk(anna)
  const quiet = await pictureOfDesk(anna)
  const picture = await timeToPicture(anna, ben)
  await pause(SETTLE_MS)
  const call = await shares(applications.slice(0, 2))
  await anna.evaluate(`(async () => __zvView.getState().goTask((await api.nodes.list()).find(({ title }) => title === 'Desk').id))()`)
  await pause(2000)
  const busy = await pictureOfDesk(anna)
  await anna.getByRole('button', { name: 'End call', exact: true }).click()
  await ben.getByTestId('call-window').waitFor({ state: 'detached' })

  const room = await anna.evaluate(`__zvMeetingRoom.getState().start('Four')`)
  for (const { page } of applications.slice(1)) await page.evaluate(`__zvMeetingRoom.getState().join('${room}', 'Four')`)
  for (const { page } of applications) {
    await page.evaluate('__zvView.getState().goMeetings()')
    while ((await page.getByTestId('member-tile').locator('video').count()) < applications.length - 1) await pause(100)
  }
  await pause(SETTLE_MS)
  const together = await shares(applications)
  return [
    { name: 'both pictures, after accepting', value: picture, unit: 'ms', target: 1500 },
    { name: 'a call, the dearer side', value: largest(call), unit: '% of a core', target: 60 },
    { name: 'a picture of the moved desk without a call (95 %)', value: quiet, unit: 'ms' },
    { name: 'the same below a call', value: busy, unit: 'ms', target: quiet + FRAME_MS },
    { name: 'a room of four, the dearest side', value: largest(together), unit: '% of a core', target: 100 },
  ]
}

export async function run(): Promise<Row[]> {
  const keyring = process.platform === 'linux' ? await startKeyring() : null
  if (!keyring) return []
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-calls-'))
  const services = await startServices()
  const applications: Application[] = []
  try {
    const people = await Promise.all(NAMES.map((firstName) => services.signUp({ firstName })))
    const [owner, ...others] = people
    const org = (await ask(services.first.url, 'POST /orgs', owner?.token ?? '', { name: 'Studio' })).json.id
    if (owner) for (const other of others) await services.hire(owner, org, other)
    const env = { ...keyring.env, OMBRIX_BROWSER: browserWithDevices(folder), ZV_SIGNAL_URL: services.first.url }
    for (const { email } of people) {
      const application = await startApplication({ env })
      applications.push(application)
      await logIn(application.page, email)
    }
    return await measure(applications)
  } finally {
    await Promise.all(applications.map((application) => application.end()))
    keyring.end()
    await services.stop()
    rmSync(folder, { recursive: true, force: true })
  }
}
