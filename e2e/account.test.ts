// Two computers of one person, and the real account service between them.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { timeCode } from '../service/accounts/secondFactor.ts'
import { startServices, type TestServices } from '../service/test/services.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'
import { type Line, startLine } from './line.ts'
import { PASSWORD, sendLogIn } from './people.ts'

const EMAIL = 'ada@example.org'

let services: TestServices
let keyring: Keyring | null
let line: Line
let studio: Application
let home: Application
let recoveryCode = ''
beforeAll(async () => {
  ;[services, keyring] = await Promise.all([startServices(), startKeyring()])
  line = await startLine(services.first.url)
  const env = { ...keyring?.env, OMBRI_E2E_REQUIRE_ACCOUNT: '1' }
  // They reach different processes of the service.
  studio = await startApplication({ env: { ...env, ZV_SIGNAL_URL: services.second.url } })
  home = await startApplication({ env: { ...env, ZV_SIGNAL_URL: line.url } })
}, 240_000)
afterAll(async () => {
  await Promise.all([studio?.end(), home?.end()])
  line?.end()
  keyring?.end()
  await services?.stop()
})

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const note = (page: Page, words: string) => page.locator('[data-widget-kind=sticky]').filter({ hasText: words })
const state = (page: Page) => page.getByTestId('footer-sync-chip').getAttribute('data-sync-state')

test('one signs up, turns on the second factor, goes out and comes in again', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const { page } = studio
  await page.getByLabel('First name').fill('Ada')
  await page.getByLabel('Last name').fill('Lovelace')
  await page.getByLabel('Email').fill(EMAIL)
  await page.getByLabel('Password').fill(PASSWORD)
  await button(page, 'Create account').click()
  await page.getByRole('textbox', { name: 'Code' }).fill(await services.mailbox.codeFor(EMAIL))
  await page.getByTestId('verify-email').waitFor({ state: 'detached' })
  await expect.poll(() => state(page)).toBe('ok')
  // Somebody new is offered a first desk, once.
  await button(page, 'Start blank').click()

  await page.keyboard.press('Control+,')
  await button(page, 'Account').click()
  await page.getByTestId('two-factor').click()
  const secret = (await page.getByTestId('two-factor-secret').textContent()) ?? ''
  const step = () => Math.floor(Date.now() / 30_000)
  await page.getByLabel('Code', { exact: true }).fill(timeCode(secret, step()))
  await button(page, 'Verify and turn on').click()
  recoveryCode = (await page.getByTestId('recovery-codes').getByRole('listitem').first().textContent()) ?? ''
  await button(page, 'I saved them').click()
  await button(page, 'Sign out').click()
  await expect.poll(() => state(page)).toBe('disabled')

  await sendLogIn(page, EMAIL, 'something else')
  await page.getByText('Invalid email or password.').waitFor()
  await sendLogIn(page, EMAIL)
  // Each code serves once.
  await page.getByLabel('Authentication code').fill(timeCode(secret, step() + 1))
  await page.getByTestId('footer-account').waitFor()
  await page.keyboard.press('Escape')
  await page.getByTestId('account').waitFor({ state: 'detached' })
})

test('a desk is the same on both computers, also after both worked without a line', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const there = studio.page
  const here = home.page
  await sendLogIn(here, EMAIL)
  await button(here, 'Use a recovery code').click()
  await here.getByLabel('Recovery code').fill(recoveryCode)
  await here.getByLabel('Recovery code').press('Enter')
  await here.getByTestId('footer-account').waitFor()

  await button(there, 'Make your first desk').click()
  await there.getByLabel('Name').fill('Opening night')
  await button(there, 'Create desk').click()
  await there.getByTestId('desk-canvas').waitFor()
  await button(here, 'Desks').click()
  await here.getByRole('main').getByText('Opening night').first().click()
  await here.getByTestId('desk-canvas').waitFor()

  await there.keyboard.press('s')
  await there.locator('[data-widget-kind=sticky] textarea').waitFor()
  await there.keyboard.type('Ask the florist')
  await note(here, 'Ask the florist').waitFor()
  await there.keyboard.type(' about roses')
  await note(here, 'Ask the florist about roses').waitFor()
  await there.keyboard.press('Escape')

  line.cut()
  await here.keyboard.press('s')
  await here.locator('[data-widget-kind=sticky] textarea').waitFor()
  await here.keyboard.type('Bring the lamps')
  await here.keyboard.press('Escape')
  await expect.poll(() => state(here)).toBe('offline')
  await there.keyboard.press('s')
  await there.locator('[data-widget-kind=sticky] textarea').waitFor()
  await there.keyboard.type('Order the wine')
  await there.keyboard.press('Escape')
  line.mend()
  for (const page of [there, here])
    for (const words of ['Ask the florist about roses', 'Bring the lamps', 'Order the wine']) await note(page, words).waitFor()
  await expect.poll(() => state(here)).toBe('ok')
})

test('a document shared on one computer is the shared one on the other, too', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const [there, here] = [studio.page, home.page]
  const inPage = <T>(page: Page, code: string) => page.evaluate(code) as Promise<T>
  const open = (page: Page) => inPage(page, `__zvView.getState().go({ kind: 'document', documentId: '${id}' })`)
  const text = (page: Page) => page.getByTestId('live-document').getByTestId('doc-text')
  const id = await inPage<string>(there, `api.documents.create({ docType: 'doc', title: 'Songs' }).then(({ id }) => id)`)
  await expect.poll(() => inPage(here, `api.documents.get('${id}').then(Boolean)`), { timeout: 60_000 }).toBe(true)

  await open(there)
  await button(there, 'Share this file').click()
  await there.getByTestId('people-query').fill('ben@example.org')
  await there.getByTestId('people-share').click()
  // That nobody has this address yet is told before.
  await button(there, 'Open the shared document').click()
  await text(there).click()
  await there.keyboard.type('First song')
  await open(here)
  await text(here).getByText('First song').click()
  await here.keyboard.press('Control+End')
  await here.keyboard.type(', second song')
  await text(there).getByText('First song, second song').waitFor()
})
