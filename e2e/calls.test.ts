// Two applications with data of their own are two people; the real account service passes on what they tell each other.
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { speechModelFile, WHISPER_WORDS } from '../main/ai/device/testModels/speech.ts'
import { type ProviderServer, startProviderServer } from '../main/ai/runtime/testing/index.ts'
import { ask, startServices, type TestServices } from '../service/test/services.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'
import { type Line, startLine } from './line.ts'
import { browserWithDevices, logIn } from './people.ts'

const SUMMARY = 'The report goes out on Friday.'
/** Answers each question about a meeting. */
const ANSWER = JSON.stringify({
  summary: SUMMARY,
  deliverables: [{ kind: 'create-document', docType: 'doc', title: 'Report', reason: 'It was promised for Friday' }],
  spans: [{ tier: 'inferred', text: SUMMARY, segmentId: null, section: 'Decisions' }],
  commitments: [{ title: 'Send the report', ownerAccountId: null, ownerName: null, dueAt: null, intentClass: 'to_do', segmentId: null }],
})
// The stand-in for the browser is a shell script.
const isPossible = process.platform !== 'win32'
const folder = mkdtempSync(join(tmpdir(), 'ombrix-calls-'))
let services: TestServices
let provider: ProviderServer
let models: Server
let keyring: Keyring | null = null
let line: Line
let anna: Application
let ben: Application

beforeAll(async () => {
  if (!isPossible) return
  const browser = browserWithDevices(folder)
  ;[services, keyring] = await Promise.all([startServices(), startKeyring()])
  if (!keyring) return
  line = await startLine(services.first.url)
  const people = [await services.signUp({ firstName: 'Anna' }), await services.signUp({ firstName: 'Ben' })] as const
  const org = (await ask(services.first.url, 'POST /orgs', people[0].token, { name: 'Studio' })).json.id
  await services.hire(people[0], org, people[1])
  provider = await startProviderServer()
  provider.answer(ANSWER)
  models = createServer(({ url = '' }, response) => {
    const bytes = speechModelFile(url)
    response.writeHead(bytes ? 200 : 404, { 'content-length': bytes?.length ?? 0 }).end(bytes)
  })
  await new Promise<void>((ready) => models.listen(0, '127.0.0.1', ready))
  const speech = `http://127.0.0.1:${(models.address() as AddressInfo).port}`
  const env = { ...keyring.env, OMBRIX_BROWSER: browser, OMBRIX_SPEECH_BASE_URL: speech, ANTHROPIC_API_KEY: 'k' }
  anna = await startApplication({ env: { ...env, ZV_SIGNAL_URL: services.second.url } })
  ben = await startApplication({ env: { ...env, ZV_SIGNAL_URL: line.url } })
  await logIn(anna.page, people[0].email)
  await logIn(ben.page, people[1].email)
  await Promise.all([watchDevices(anna), watchDevices(ben)])
}, 240_000)
afterAll(async () => {
  await Promise.all([anna?.end(), ben?.end()])
  line?.end()
  keyring?.end()
  await provider?.end()
  models?.closeAllConnections()
  models?.close()
  await services?.stop()
  rmSync(folder, { recursive: true })
})

// What one journey leaves open must not end the next.
afterEach(async () => {
  if (!anna || !ben) return
  for (const { page } of [anna, ben]) {
    const end = page.getByRole('button', { name: /^(End call|Leave|End session)$/ })
    if (await end.count()) await end.first().click()
    await page.evaluate('__zvWrapup.getState().dismiss()')
  }
})

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

/** Whoever opens a device leaves its tracks here: none may be live once the talk is over. */
const watchDevices = ({ page }: Application) =>
  page.evaluate(`(() => {
    const { mediaDevices } = navigator
    const ask = mediaDevices.getUserMedia.bind(mediaDevices)
    globalThis.opened = []
    mediaDevices.getUserMedia = async (wish) => {
      const stream = await ask(wish)
      opened.push(...stream.getTracks())
      return stream
    }
    // There is no screen to capture without a display.
    mediaDevices.getDisplayMedia = async () => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 })
      const paint = canvas.getContext('2d')
      setInterval(() => paint.fillRect(Math.random() * 600, 0, 9, 360), 100)
      return canvas.captureStream(10)
    }
  })()`)
const openDevices = ({ page }: Application) => page.evaluate<number>(`opened.filter(({ readyState }) => readyState === 'live').length`)

const frames = (page: Page, where: string) =>
  page.evaluate<number>(`document.querySelector('[data-testid="${where}"] video')?.getVideoPlaybackQuality().totalVideoFrames ?? 0`)
/** Moving pictures: the fake camera draws a new one each time. */
async function sees({ page }: Application, where: string): Promise<void> {
  await expect.poll(() => frames(page, where)).toBeGreaterThan(0)
  const before = await frames(page, where)
  await expect.poll(() => frames(page, where)).toBeGreaterThan(before)
}
async function call(): Promise<void> {
  await anna.page.evaluate('__zvView.getState().goPeopleMap()')
  await button(anna.page, 'Call Ben').first().click()
  await button(ben.page, 'Accept').click()
  await Promise.all([sees(anna, 'other-picture'), sees(ben, 'other-picture')])
}

test.runIf(isPossible)('a call outlives the line to the service, and nothing is open once somebody hangs up', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  await call()
  line.cut()
  await ben.page.evaluate('__zvView.getState().goHome()')
  await sees(anna, 'other-picture')
  line.mend()
  await sees(ben, 'other-picture')
  await button(ben.page, 'Turn camera off').click()
  await expect.poll(() => openDevices(ben)).toBe(1)
  await anna.page.getByTestId('other-picture').waitFor({ state: 'detached' })
  await button(ben.page, 'Turn camera on').click()
  await sees(anna, 'other-picture')
  await button(anna.page, 'End call').click()
  for (const application of [anna, ben]) await expect.poll(() => openDevices(application)).toBe(0)
  await ben.page.getByTestId('call-window').waitFor({ state: 'detached' })
})

test.runIf(isPossible)(
  'two people meet and share their screens at the same time; the meeting goes on beside other work',
  async ({ skip }) => {
    if (!keyring) skip('A session is kept only where there is a keyring.')
    await anna.page.evaluate('__zvView.getState().goMeetings()')
    await button(anna.page, 'Meet now').click()
    await button(anna.page, 'Invite').click()
    await anna.page.getByRole('menuitem', { name: 'Ben' }).click()
    await ben.page.getByTestId('room-invite').getByRole('button', { name: 'Join' }).click()
    await Promise.all([sees(anna, 'member-tile'), sees(ben, 'member-tile')])
    await Promise.all([anna, ben].map(({ page }) => button(page, 'Share your screen').click()))
    await Promise.all([sees(anna, 'shared-screen'), sees(ben, 'shared-screen')])
    // Until the service has given him up: both begin anew.
    line.cut()
    await expect.poll(() => anna.page.getByTestId('member-tile').count(), { timeout: 60_000 }).toBe(0)
    line.mend()
    await Promise.all([sees(anna, 'member-tile'), sees(ben, 'member-tile')])
    await anna.page.evaluate('__zvView.getState().goHome()')
    await anna.page.getByTestId('room-card').waitFor()
    await button(anna.page, 'Leave').click()
    await expect.poll(() => openDevices(anna)).toBe(0)
    await expect.poll(() => ben.page.getByTestId('member-tile').count()).toBe(0)
    await button(ben.page, 'Leave').click()
  },
)

test.runIf(isPossible)('a meeting whose window goes keeps what was said and written, and is offered again', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const { page } = anna
  const choose = async (name: string) => {
    await button(page, 'More').click()
    await page.getByRole('menuitem', { name }).click()
  }
  await page.evaluate('__zvView.getState().goMeetings()')
  await button(page, 'Meet now').click()
  await button(page, 'Write notes').click()
  await page.getByLabel('Your notes').fill('Ask Jo')
  await choose('Transcribe this meeting')
  await choose('Show captions')
  await page.getByLabel('Live captions').getByText(WHISPER_WORDS).nth(1).waitFor()
  const kept = 'api.meetings.list().then(([newest]) => newest ? api.meetings.audioInfo(newest.id) : null)'
  await expect.poll(() => page.evaluate(kept)).toMatchObject({ present: true })
  await page.evaluate('void setTimeout(() => location.reload(), 0)')
  await page.getByTestId('way-back').getByRole('button', { name: 'Rejoin' }).waitFor()
  await watchDevices(anna)
  await button(page, 'Rejoin').click()
  await button(page, 'Write notes').click()
  await expect.poll(() => page.getByLabel('Your notes').inputValue()).toBe('Ask Jo')
})

test.runIf(isPossible)('a recorded call ends as a meeting with transcript, summary and commitments in Focus', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  await call()
  await anna.page.getByLabel('Transcribe my calls').click()
  const question = ben.page.getByTestId('call-consent')
  await question.waitFor()
  await question.getByRole('button', { name: 'Yes, transcribe' }).click()
  await anna.page.getByText('Recording · you and Ben consented').waitFor()
  await anna.page.waitForTimeout(3000)
  await button(ben.page, 'End call').click()
  const wrapup = anna.page.getByTestId('wrapup')
  await wrapup.getByText(SUMMARY).waitFor({ timeout: 180_000 })
  await button(anna.page, 'File 1 item').click()
  const [meeting] = await anna.page.evaluate<{ id: string; transcript: string }[]>('api.meetings.list()')
  expect(meeting?.transcript).toContain(`You: ${WHISPER_WORDS}`)
  expect(meeting?.transcript).toContain(`Ben: ${WHISPER_WORDS}`)
  await button(anna.page, 'Done').click()
  await anna.page.evaluate('__zvView.getState().goAttention()')
  await anna.page.getByText('Send the report').first().waitFor()
})

test.runIf(isPossible)('two who look for company see each other, and know nothing but a made-up name', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  for (const { page } of [anna, ben]) {
    await page.keyboard.press('Control+k')
    await page.keyboard.type('body double')
    await page.getByRole('option', { name: /Body double/ }).click()
    await button(page, 'Find a body double').click()
  }
  for (const { page } of [anna, ben]) await page.getByTestId('body-double-card').getByRole('button', { name: 'Join' }).click()
  await Promise.all([sees(anna, 'member-tile'), sees(ben, 'member-tile')])
  await anna.page.getByText('Silent · no microphone, just company').waitFor()
  expect(await anna.page.getByTestId('body-double-card').innerText()).not.toContain('Ben')
  await button(ben.page, 'End session').click()
  await anna.page.getByText('Your body double has left.').waitFor()
  for (const application of [anna, ben]) await expect.poll(() => openDevices(application)).toBe(0)
})
