// Two people on two computers, and the real account service between them: they talk, and see where their team is.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ask, chat, startServices, type TestPerson, type TestServices } from '../service/test/services.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'
import { type Line, startLine } from './line.ts'
import { logIn } from './people.ts'

let services: TestServices
let keyring: Keyring | null
let line: Line
let studio: Application
let shop: Application
let ada: TestPerson
let nora: TestPerson

const OFFICES = [
  { name: 'Mill Lane', city: 'London', lat: 51.5, lng: -0.1, tzOffsetMin: 0 },
  { name: 'Queen Street', city: 'Toronto', lat: 43.65, lng: -79.4, tzOffsetMin: -300 },
  { name: 'Yanaka', city: 'Tokyo', lat: 35.7, lng: 139.8, tzOffsetMin: 540 },
]

/** An organisation with three offices, a channel in it, and both people in all of that. */
async function makeTeam(services: TestServices): Promise<void> {
  const { url } = services.first
  const { json: made } = await ask(url, 'POST /orgs', ada.token, { name: 'Fern & Field' })
  const org = made.id
  await services.hire(ada, org, nora)
  const offices = await Promise.all(OFFICES.map(async (office) => (await ask(url, `POST /orgs/${org}/offices`, ada.token, office)).json.id))
  const place = (person: TestPerson, officeId: string | undefined) =>
    ask(url, `POST /orgs/${org}/members/${person.id}/profile`, ada.token, { officeId })
  await Promise.all([place(ada, offices[0]), place(nora, offices[1])])
  const channelId = await chat(url, 'createChannel', ada.token, { orgId: org, name: 'Studio opening' })
  await chat(url, 'joinChannel', nora.token, { channelId })
}

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' })
const message = (page: Page, words: string) => page.getByTestId('message').filter({ hasText: words })
const field = (page: Page) => page.getByRole('textbox', { name: 'Message', exact: true })

async function say(page: Page, words: string): Promise<void> {
  await field(page).fill(words)
  await field(page).press('Enter')
}

beforeAll(async () => {
  ;[services, keyring] = await Promise.all([startServices(), startKeyring()])
  if (!keyring) return
  ada = await services.signUp({ firstName: 'Ada', lastName: 'Lind' })
  nora = await services.signUp({ firstName: 'Nora', lastName: 'Bell' })
  await makeTeam(services)
  line = await startLine(services.first.url)
  const env = { ...keyring.env, OMBRI_E2E_REQUIRE_ACCOUNT: '1' }
  studio = await startApplication({ env: { ...env, ZV_SIGNAL_URL: line.url } })
  shop = await startApplication({ env: { ...env, ZV_SIGNAL_URL: services.second.url } })
  await logIn(studio.page, ada.email)
  await logIn(shop.page, nora.email)
}, 240_000)
afterAll(async () => {
  await Promise.all([studio?.end(), shop?.end()])
  line?.end()
  keyring?.end()
  await services?.stop()
})

test('they talk: a thread, a reaction, a file, and a line that breaks off', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const here = studio.page
  const there = shop.page
  for (const page of [here, there]) {
    await button(page, /^Chat/).click()
    await button(page, /^Studio opening/).click()
    await field(page).waitFor()
  }

  await say(here, 'The first kiln load is out, @nora. <b>Nothing</b> cracked.')
  const kiln = message(there, '<b>Nothing</b> cracked.')
  await kiln.hover()
  await kiln.getByRole('button', { name: 'Add reaction' }).click()
  await button(there, 'React with 🎉').click()
  await message(here, 'The first kiln load').getByRole('button', { name: '🎉 1' }).waitFor()
  await kiln.hover()
  await kiln.getByRole('button', { name: 'Reply in thread' }).click()
  await there.getByRole('textbox', { name: 'Reply…' }).fill('Were they on the new shelf?')
  await there.getByRole('textbox', { name: 'Reply…' }).press('Enter')
  await message(here, 'The first kiln load').getByRole('button', { name: '1 reply' }).click()
  await here.getByRole('complementary', { name: 'Thread' }).getByText('Were they on the new shelf?').waitFor()

  const notes = { name: 'glaze.txt', mimeType: 'text/plain', buffer: Buffer.from('Two parts ash.') }
  await there.locator('section input[type=file]').setInputFiles(notes)
  await there.getByText('glaze.txt').waitFor()
  // The words go on in the field: whoever has chosen a file types and sends.
  await there.keyboard.type('The recipe')
  await there.keyboard.press('Enter')
  await message(here, 'The recipe').getByText('glaze.txt').waitFor()

  line.cut()
  await say(here, 'I will bring ten chairs.')
  await message(here, 'I will bring ten chairs.').getByText('Not sent. It is kept here.').waitFor()
  await say(there, 'And I the lamps.')
  line.mend()
  await message(there, 'I will bring ten chairs.').waitFor()
  await message(here, 'And I the lamps.').waitFor()
  await expect.poll(() => message(here, 'Not sent.').count()).toBe(0)
  expect(await message(here, 'I will bring ten chairs.').count()).toBe(1)
})

test('the map shows three offices, and who of them is there', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const { page } = studio
  await button(page, 'People').click()
  await page
    .getByTestId('segment-ombripeople')
    .getByRole('button', { name: /^Directory/ })
    .click()
  await page.getByTestId('people-home').getByText('Nora Bell').first().waitFor()
  await button(page, 'Organisation map').click()
  for (const { name } of OFFICES) await page.getByRole('heading', { name }).waitFor()
  await page.getByRole('tab', { name: 'Global' }).click()
  await button(page, /^Yanaka — 0 people/).waitFor()
  await button(page, /^Mill Lane — 1 person/).waitFor()
  await button(page, /^Queen Street — 1 person/).click()
  const card = page.getByRole('region', { name: 'Queen Street' })
  await card.getByRole('button', { name: 'Message Nora Bell' }).click()
  await say(page, 'Good morning, Toronto')
  await button(shop.page, /^Ada Lind/)
    .first()
    .click()
  await message(shop.page, 'Good morning, Toronto').waitFor()
})

test('where there is little room the tools of a message lie on the next one, and can be pressed', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const { page } = studio
  await page.setViewportSize({ width: 1100, height: 680 })
  await say(page, 'At ten?')
  await say(page, 'No, at eleven.')
  await message(page, 'No, at eleven.').waitFor()
  const first = message(page, 'At ten?')
  await first.hover()
  await first.getByRole('button', { name: 'Message actions' }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).waitFor()
})
