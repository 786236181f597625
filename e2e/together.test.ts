// People at three computers in one document, over a line that loses every tenth frame, and one who may only read.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startFaults } from '../service/test/faults.ts'
import { ask, chat, startServices, type TestPerson, type TestServices } from '../service/test/services.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'
import { logIn } from './people.ts'

let services: TestServices
let keyring: Keyring | null
let lines: Awaited<ReturnType<typeof startFaults>>[] = []
let people: TestPerson[] = []
let windows: Application[] = []
beforeAll(async () => {
  ;[services, keyring] = await Promise.all([startServices(), startKeyring()])
  const { first, second } = services
  lines = await Promise.all([first, second, first].map(({ url }) => startFaults(url, { loseEvery: 10 })))
  people = await Promise.all(['Ada', 'Ben', 'Cleo'].map((firstName) => services.signUp({ firstName, lastName: 'Lind' })))
  const env = { ...keyring?.env, OMBRI_E2E_REQUIRE_ACCOUNT: '1' }
  if (!keyring) return
  windows = await Promise.all(lines.map(({ url }) => startApplication({ env: { ...env, ZV_SIGNAL_URL: url } })))
  await Promise.all(windows.map(({ page }, at) => logIn(page, people[at]?.email ?? '')))
}, 240_000)
afterAll(async () => {
  await Promise.all(windows.map((window) => window.end()))
  for (const line of lines) line.stop()
  keyring?.end()
  await services?.stop()
})

const text = (page: Page) => page.getByTestId('doc-text')
/** Without the names at the carets. */
const wordsOf = (page: Page) =>
  text(page).evaluate((element) =>
    Array.from(element.querySelectorAll('p'), (line) => {
      const copy = line.cloneNode(true) as HTMLElement
      for (const caret of copy.querySelectorAll('[data-testid=other-person]')) caret.remove()
      return (copy.textContent ?? '').replaceAll('\u2060', '')
    }).join('|'),
  )

async function open(page: Page, title: string): Promise<void> {
  await page.keyboard.press('Control+k')
  await page.getByRole('combobox', { name: 'Search or run a command' }).fill('Collaborations')
  await page
    .getByRole('option', { name: /^Collaborations/ })
    .first()
    .click()
  await page.getByTestId('collaboration').filter({ hasText: title }).first().click()
  await page.getByTestId('live-document').waitFor()
}
async function share(docType: string, title: string, body: object): Promise<void> {
  const [owner, ...editors] = people as [TestPerson, ...TestPerson[]]
  const { json } = await ask(services.first.url, 'POST /livedocs', owner.token, { docType, title, body: JSON.stringify(body) })
  for (const { handle } of editors) await ask(services.first.url, `POST /livedocs/${json.id}/invite`, owner.token, { handle })
}

test('two write in one document, and whoever may only read cannot', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const [ada, ben, cleo] = windows.map(({ page }) => page) as [Page, Page, Page]
  const [owner, editor, viewer] = people as [TestPerson, TestPerson, TestPerson]

  const body = JSON.stringify({ type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'Plan' }] }] })
  const { json } = await ask(services.first.url, 'POST /livedocs', owner.token, { docType: 'doc', title: 'Summer party', body })
  await ask(services.first.url, `POST /livedocs/${json.id}/invite`, owner.token, { handle: editor.handle })
  await ask(services.first.url, `POST /livedocs/${json.id}/invite`, owner.token, { handle: viewer.handle, role: 'viewer' })
  for (const page of [ada, ben, cleo]) {
    await open(page, 'Summer party')
    await text(page).getByText('Plan').waitFor()
  }

  await text(ada).click()
  await ada.keyboard.press('Control+End')
  await ada.keyboard.press('Enter')
  await text(ben).getByText('Plan').click()
  // Right after the focus, the editor takes a caret at the very beginning for the browser's own doing and puts it back.
  await ben.waitForTimeout(300)
  await ben.keyboard.press('Control+Home')
  await Promise.all([ada.keyboard.type('Ask the florist about roses', { delay: 40 }), ben.keyboard.type('Our best ', { delay: 90 })])
  const whole = 'Our best Plan|Ask the florist about roses'
  for (const page of [ada, ben, cleo]) await expect.poll(() => wordsOf(page)).toBe(whole)
  await ada.getByTestId('other-person').filter({ hasText: 'Ben Lind' }).waitFor()

  expect(await text(cleo).getAttribute('contenteditable')).toBe('false')
  await text(cleo).click()
  await cleo.keyboard.type('No!')
  await ada.keyboard.type('.')
  for (const page of [ada, ben, cleo]) await expect.poll(() => wordsOf(page)).toBe(`${whole}.`)
  await expect.poll(() => ada.getByTestId('live-state').textContent()).toBe('Saved')
}, 240_000)

test('in one deck three write in the same words, and what one deletes while the other writes in it stays', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const pages = windows.map(({ page }) => page)
  const [ada, ben, cleo] = pages as [Page, Page, Page]
  const box = { z: 1, x: 140, w: 1000, h: 160 }
  const words = (text: string) => ({ paragraphs: [{ runs: [{ text, fontSize: 40 }] }] })
  const elements = [
    { ...box, id: 'title', type: 'text', y: 60, ...words('Fair') },
    { ...box, id: 'shape', type: 'shape', shape: 'rect', y: 400, fill: { type: 'solid', color: '#dde7f3' } },
  ]
  await share('slides', 'Spring deck', { schemaVersion: 2, theme: 'plain', slides: [{ id: 's1', schemaVersion: 2, elements }] })
  const element = (page: Page, id: string) => page.locator(`[data-slide-canvas] [data-element-id="${id}"]`).first()
  const wordsOf = async (page: Page, id: string) => ((await element(page, id).textContent()) ?? '').replaceAll(/[\u200b\u2060]/g, '')
  for (const page of pages) await open(page, 'Spring deck')
  for (const page of [ada, ben]) await element(page, 'title').dblclick()
  await Promise.all([ada.keyboard.press('Control+End'), ben.keyboard.press('Control+Home')])
  await Promise.all([ada.keyboard.type(' with roses and tulips', { delay: 60 }), ben.keyboard.type('Our spring ', { delay: 110 })])
  for (const page of [ada, ben])
    await expect.poll(() => wordsOf(page, 'title'), { timeout: 30_000 }).toBe('Our spring Fair with roses and tulips')

  // Each takes back only what they have written.
  await ada.keyboard.press('Control+z')
  for (const page of [ada, ben])
    await expect.poll(() => wordsOf(page, 'title'), { timeout: 30_000 }).toMatch(/^Our spring Fair(?! with roses and tulips)/)
  for (const page of [ada, ben]) await page.keyboard.press('Escape')

  // All begin to write in an empty shape.
  for (const page of pages) await element(page, 'shape').dblclick()
  await Promise.all([ada.keyboard.type('music'), ben.keyboard.type('cakes'), cleo.keyboard.type('games')])
  for (const page of pages) {
    const all = async () => {
      const words = await wordsOf(page, 'shape')
      return ['music', 'cakes', 'games'].filter((word) => words.includes(word)).length
    }
    await expect.poll(all, { timeout: 30_000 }).toBe(3)
  }

  for (const page of [cleo, ada]) await page.keyboard.press('Escape')
  await ada.keyboard.press('Delete')
  for (const word of ' by the gate at noon'.split(/(?= )/)) {
    await ben.keyboard.type(word)
    await ben.waitForTimeout(250)
  }
  for (const page of pages) await expect.poll(() => wordsOf(page, 'shape'), { timeout: 30_000 }).toContain('by the gate at noon')
}, 240_000)

test('in one diagram two write in the same shape and move it', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const [ada, ben] = windows.map(({ page }) => page) as [Page, Page]
  const node = { shape: 'process', color: '#2563eb', width: 260, height: 90 }
  const nodes = [
    { ...node, id: 'a', x: 0, y: 0, label: 'Fair' },
    { ...node, id: 'b', x: 0, y: 240, label: 'Tent' },
  ]
  await share('map', 'Fair plan', { version: 1, viewport: { x: 0, y: 0, zoom: 1 }, nodes, edges: [] })
  const shape = (page: Page, id: string) => page.locator(`[data-diagram-canvas] [data-node="${id}"]`)
  const labelOf = (page: Page, id: string) => shape(page, id).getAttribute('aria-label')
  for (const page of [ada, ben]) await open(page, 'Fair plan')
  for (const page of [ada, ben]) await shape(page, 'a').dblclick()
  await Promise.all([ada.keyboard.press('Control+End'), ben.keyboard.press('Control+Home')])
  await Promise.all([ada.keyboard.type(' with roses', { delay: 70 }), ben.keyboard.type('Our ', { delay: 150 })])
  for (const page of [ada, ben]) await page.keyboard.press('Escape')
  for (const page of [ada, ben]) await expect.poll(() => labelOf(page, 'a'), { timeout: 30_000 }).toBe('Our Fair with roses')

  const drag = async (page: Page, by: number) => {
    const at = await shape(page, 'b').boundingBox()
    if (!at) throw new Error('The shape is not there.')
    await page.mouse.move(at.x + 30, at.y + 20)
    await page.mouse.down()
    await page.mouse.move(at.x + 30 + by, at.y + 60, { steps: 8 })
    await page.mouse.up()
  }
  await Promise.all([drag(ada, 90), drag(ben, -90)])
  const placeOf = (page: Page) => shape(page, 'b').getAttribute('transform')
  await expect.poll(async () => (await placeOf(ada)) === (await placeOf(ben)), { timeout: 30_000 }).toBe(true)
}, 240_000)

test('three talk at once over such lines, and nobody misses a word', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const [owner, ...others] = people as [TestPerson, TestPerson, TestPerson]
  const { url } = services.first
  const org = (await ask(url, 'POST /orgs', owner.token, { name: 'Party' })).json.id
  for (const person of others) await services.hire(owner, org, person)
  const channelId = await chat(url, 'createChannel', owner.token, { orgId: org, name: 'Kitchen' })
  for (const { token } of others) await chat(url, 'joinChannel', token, { channelId })
  const pages = windows.map(({ page }) => page)
  const field = (page: Page) => page.getByRole('textbox', { name: 'Message', exact: true })
  for (const page of pages) {
    await page.evaluate('__zvView.getState().goMessages()')
    await page.getByRole('button', { name: /^Kitchen/ }).click()
    await field(page).waitFor()
  }
  await Promise.all(
    pages.map(async (page, person) => {
      for (let at = 1; at <= 8; at++) {
        await field(page).fill(`line ${person}.${at}`)
        await field(page).press('Enter')
        await page.waitForTimeout(100)
      }
    }),
  )
  const held = (page: Page) =>
    page.evaluate<string>(`__zvMessaging.getState().messagesByConv['${channelId}'].map(({ body }) => body).join()`)
  for (const page of pages) await expect.poll(async () => (await held(page)).split(',').length, { timeout: 60_000 }).toBe(24)
  // One's own line stands last until the service has said when it came.
  await expect.poll(async () => new Set(await Promise.all(pages.map(held))).size).toBe(1)
}, 240_000)
