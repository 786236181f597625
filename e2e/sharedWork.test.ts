// What two people share is one thing: the same words for both, wherever they open it, also after a restart and under each other's hands.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startServices, type TestPerson, type TestServices } from '../service/test/services.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'

let services: TestServices
let keyring: Keyring | null
let ada: TestPerson
let ben: TestPerson
let studio: Application
let shop: Application
let env: Record<string, string>

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const inPage = <T>(page: Page, code: string) => page.evaluate(code) as Promise<T>
const text = (page: Page) => page.getByTestId('doc-text')
const collaboration = (page: Page, title: string) => page.getByTestId('collaboration').filter({ hasText: title })

/** `isKnown`: the computer remembers whose it is, and asks for the password alone. */
async function logIn(page: Page, { email }: TestPerson, isKnown = false): Promise<void> {
  if (!isKnown) {
    await button(page, 'Log in').click()
    await page.getByLabel('Email').fill(email)
  }
  await page.getByLabel('Password').fill('correct horse')
  await page.getByLabel('Password').press('Enter')
  await page.getByTestId('footer-account').waitFor()
}
const go = (page: Page, view: object) => inPage(page, `__zvView.getState().go(${JSON.stringify(view)})`)

async function shareWith(page: Page, { email }: TestPerson): Promise<void> {
  await page.getByTestId('people-query').fill(email)
  await page.getByTestId('people-share').click()
}

beforeAll(async () => {
  ;[services, keyring] = await Promise.all([startServices(), startKeyring()])
  if (!keyring) return
  ;[ada, ben] = await Promise.all([
    services.signUp({ firstName: 'Ada', lastName: 'Lind' }),
    services.signUp({ firstName: 'Ben', lastName: 'Holm' }),
  ])
  env = { ...keyring.env, OMBRI_E2E_REQUIRE_ACCOUNT: '1' } as Record<string, string>
  studio = await startApplication({ env: { ...env, ZV_SIGNAL_URL: services.first.url } })
  shop = await startApplication({ env: { ...env, ZV_SIGNAL_URL: services.second.url } })
  await Promise.all([logIn(studio.page, ada), logIn(shop.page, ben)])
}, 240_000)
afterAll(async () => {
  await Promise.all([studio?.end(), shop?.end()])
  keyring?.end()
  await services?.stop()
})

test('a shared document stays one document: written by both, opened from where it always was', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const there = shop.page
  const { page: here } = studio
  const id = await inPage<string>(here, `api.documents.create({ docType: 'doc', title: 'Menu' }).then(({ id }) => id)`)
  await go(here, { kind: 'document', documentId: id })
  await text(here).click()
  await here.keyboard.type('Soup')
  await button(here, 'Share this file').click()
  await shareWith(here, ben)
  await here.getByTestId('live-document').waitFor()
  await text(here).getByText('Soup').waitFor()

  await go(there, { kind: 'collaborations' })
  await collaboration(there, 'Menu').click()
  await text(there).getByText('Soup').click()
  await there.keyboard.press('Control+End')
  await there.keyboard.type(' and bread')
  await text(here).getByText('Soup and bread').waitFor()
  // The stored document has the others' words too: searches, desks and exports read it.
  await expect
    .poll(() => inPage(here, `api.documents.get('${id}').then((document) => JSON.stringify(document.body))`))
    .toContain('and bread')

  // Elsewhere than in its editor, as on a desk.
  await go(here, { kind: 'home' })
  await inPage(
    here,
    `api.documents.get('${id}').then(({ body, bodyRev }) => {
      const next = JSON.parse(JSON.stringify(body).replace('Soup and bread', 'Soup and bread, twice'))
      return api.documents.updateBody('${id}', next, bodyRev)
    })`,
  )
  await text(there).getByText('Soup and bread, twice').waitFor()

  const { folder } = studio
  await studio.stop()
  await text(there).click()
  await there.keyboard.press('Control+End')
  await there.keyboard.type('!')
  studio = await startApplication({ folder, env: { ...env, ZV_SIGNAL_URL: services.first.url } })
  const again = studio.page
  await logIn(again, ada, true)
  await go(again, { kind: 'documents' })
  await again.getByTestId('doc-recent-card').filter({ hasText: 'Menu' }).getByRole('button').first().click()
  await again.getByTestId('live-document').waitFor()
  await text(again).getByText('Soup and bread, twice!').waitFor()

  // Shared again, it is the same one.
  await go(again, { kind: 'documents' })
  await again.getByTestId('doc-collaborate').first().click()
  await again.getByTestId('live-document').waitFor()
  await go(there, { kind: 'collaborations' })
  await collaboration(there, 'Menu').waitFor()
  expect(await collaboration(there, 'Menu').count()).toBe(1)
})

test('a note that one deletes while the other writes in it stays with its words', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const { page: here } = studio
  const there = shop.page
  await go(here, { kind: 'home' })
  await button(here, 'Make your first desk').click()
  await here.getByLabel('Name').fill('Opening night')
  await button(here, 'Create desk').click()
  await here.getByTestId('desk-canvas').waitFor()
  const deskId = await inPage<string>(here, '__zvView.getState().view.taskId')
  await here.keyboard.press('s')
  await here.locator('[data-widget-kind=sticky] textarea').waitFor()
  await here.keyboard.type('Ask the florist')
  await here.keyboard.press('Escape')
  await here.getByTestId('desk-context-trigger').click()
  await here.getByTestId('desk-context-share').click()
  await shareWith(here, ben)
  await here.getByText('Shared with 1 person.').waitFor()
  await here.keyboard.press('Escape')

  await go(there, { kind: 'collaborations' })
  await collaboration(there, 'Opening night').click()
  const note = there.locator('[data-widget-kind=sticky]')
  await note.click()
  await note.locator('textarea').waitFor()
  await there.keyboard.press('Control+End')
  await there.keyboard.type(' about')
  await here.locator('[data-widget-kind=sticky]').filter({ hasText: 'about' }).waitFor()
  await here.locator('[data-widget-kind=sticky]').click()
  await here.keyboard.press('Escape')
  await here.keyboard.press('Delete')
  await here
    .getByText(/^Delete work widget/)
    .first()
    .click()
  for (const word of ' the white roses for the long table by the window'.split(/(?= )/)) {
    await there.keyboard.type(word)
    await there.waitForTimeout(150)
  }
  await there.getByText(/It is still here, with your words/).waitFor()
  const whole = 'Ask the florist about the white roses for the long table by the window'
  for (const page of [here, there])
    await expect
      .poll(() => inPage(page, `api.widgets.listByTask('${deskId}').then((list) => list.map(({ content }) => content).join('|'))`))
      .toBe(whole)
})

test('in a shared sheet both write, and a comment stands at its cell', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const { page: here } = studio
  const there = shop.page
  const id = await inPage<string>(here, `api.documents.create({ docType: 'sheet', title: 'Costs' }).then(({ id }) => id)`)
  await go(here, { kind: 'document', documentId: id })
  await button(here, 'Share this file').click()
  await shareWith(here, ben)
  await here.getByTestId('live-document').waitFor()
  await go(there, { kind: 'collaborations' })
  await collaboration(there, 'Costs').click()
  await there.getByTestId('live-document').waitFor()
  await expect.poll(() => there.getByTestId('other-person').count()).toBe(1)

  await here.keyboard.type('Tea')
  await here.keyboard.press('Enter')
  await there.keyboard.press('ArrowRight')
  await there.keyboard.type('Milk')
  await there.keyboard.press('Enter')
  await there.keyboard.press('ArrowUp')
  const cells = (page: Page) => inPage(page, `api.documents.get('${id}').then(({ body }) => body.sheets[0].rows[0].slice(0, 2).join('|'))`)
  await expect.poll(() => cells(here)).toBe('Tea|Milk')

  await there
    .getByRole('tab', { name: /Comments/ })
    .or(there.getByRole('button', { name: /Comments/ }))
    .first()
    .click()
  await button(there, 'Add a comment').click()
  await there.getByRole('dialog').getByRole('textbox').fill('Two litres?')
  await there.getByRole('dialog').getByRole('button', { name: 'Comment', exact: true }).click()
  await there.getByText('B1', { exact: true }).waitFor()
  await here.getByTestId('other-person').filter({ hasText: '💬 Ben Holm' }).waitFor()
})
