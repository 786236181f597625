// People at three computers in one document, over a line that loses every tenth frame, and one who may only read.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startFaults } from '../service/test/faults.ts'
import { ask, chat, startServices, type TestPerson, type TestServices } from '../service/test/services.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'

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
  await Promise.all(windows.map(({ page }, at) => logIn(page, people[at] as TestPerson)))
}, 240_000)
afterAll(async () => {
  await Promise.all(windows.map((window) => window.end()))
  for (const line of lines) line.stop()
  keyring?.end()
  await services?.stop()
})

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
async function logIn(page: Page, { email }: TestPerson): Promise<void> {
  const login = button(page, 'Log in')
  await login.click()
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password').fill('correct horse')
  await page.getByLabel('Password').press('Enter')
  await page.getByTestId('footer-account').waitFor()
}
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

test('two write in one document, and whoever may only read cannot', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const [ada, ben, cleo] = windows.map(({ page }) => page) as [Page, Page, Page]
  const [owner, editor, viewer] = people as [TestPerson, TestPerson, TestPerson]

  const body = JSON.stringify({ type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'Plan' }] }] })
  const { json } = await ask(services.first.url, 'POST /livedocs', owner.token, { docType: 'doc', title: 'Summer party', body })
  await ask(services.first.url, `POST /livedocs/${json.id}/invite`, owner.token, { handle: editor.handle })
  await ask(services.first.url, `POST /livedocs/${json.id}/invite`, owner.token, { handle: viewer.handle, role: 'viewer' })
  for (const page of [ada, ben, cleo]) {
    await page.keyboard.press('Control+k')
    await page.getByRole('combobox', { name: 'Search or run a command' }).fill('Collaborations')
    await page
      .getByRole('option', { name: /^Collaborations/ })
      .first()
      .click()
    await page.getByTestId('collaboration').filter({ hasText: 'Summer party' }).first().click()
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

test('three talk at once over such lines, and nobody misses a word', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const [owner, ...others] = people as [TestPerson, TestPerson, TestPerson]
  const { url } = services.first
  const org = (await ask(url, 'POST /orgs', owner.token, { name: 'Party' })).json.id
  for (const { email } of others) await ask(url, `POST /orgs/${org}/members`, owner.token, { email, role: 'member' })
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
  expect(new Set(await Promise.all(pages.map(held))).size).toBe(1)
}, 240_000)
