// Somebody joins an organisation, works in it and is taken out of it again: lists of its people follow at once, and what it shared leaves
// their computer, but for what they had not sent.
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ask, startServices, type TestPerson, type TestServices } from '../service/test/services.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'
import { type Line, startLine } from './line.ts'
import { logIn } from './people.ts'

let services: TestServices
let keyring: Keyring | null
let line: Line
let ada: TestPerson
let ben: TestPerson
let studio: Application
let shop: Application
/** Where pictures go, when somebody wants to look at them. */
const { PICTURES } = process.env
const picture = async (page: Page, name: string) => {
  if (!PICTURES) return
  for (const colorScheme of ['dark', 'light'] as const) {
    await page.emulateMedia({ colorScheme })
    await page.waitForTimeout(500)
    await page.screenshot({ path: join(PICTURES, `${name}-${colorScheme}.png`) })
  }
}

beforeAll(async () => {
  ;[services, keyring] = await Promise.all([startServices(), startKeyring()])
  if (!keyring) return
  ;[ada, ben] = await Promise.all([
    services.signUp({ firstName: 'Ada', lastName: 'Lind' }),
    services.signUp({ firstName: 'Ben', lastName: 'Holm' }),
  ])
  line = await startLine(services.second.url)
  const env = { ...keyring.env, OMBRI_E2E_REQUIRE_ACCOUNT: '1' }
  studio = await startApplication({ env: { ...env, ZV_SIGNAL_URL: services.first.url } })
  shop = await startApplication({ env: { ...env, ZV_SIGNAL_URL: line.url } })
  await Promise.all([logIn(studio.page, ada.email), logIn(shop.page, ben.email)])
}, 240_000)
afterAll(async () => {
  await Promise.all([studio?.end(), shop?.end()])
  keyring?.end()
  line?.end()
  await services?.stop()
})

const inPage = <T>(page: Page, code: string) => page.evaluate(code) as Promise<T>
const titles = (page: Page) => inPage<string>(page, `api.documents.list().then((list) => list.map(({ title }) => title).sort().join())`)
const openWorkspace = async (page: Page, from: string, to: string) => {
  const trigger = (name: string) => page.getByRole('button', { name: `${name} — switch workspace` }).first()
  await trigger(from).click()
  await page.getByRole('menuitemradio', { name: to }).click()
  await trigger(to).waitFor()
  await page.keyboard.press('Escape')
}

test('people come and go, and with them what the organisation shared', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const here = studio.page
  const there = shop.page
  const { url } = services.first
  const org = (await ask(url, 'POST /orgs', ada.token, { name: 'Studio' })).json.id
  await inPage(here, '__zvView.getState().goOrg()')
  await here.getByText('1 person', { exact: false }).waitFor()

  const own = await inPage<string>(there, `api.documents.create({ docType: 'doc', title: 'Own plan' }).then(({ id }) => id)`)
  await inPage(there, `__zvView.getState().goDocument('${own}')`)
  await there.getByTestId(`tray-item-document:${own}`).getByText('Own plan').waitFor()

  await services.hire(ada, org, ben)
  await here.getByText('2 people', { exact: false }).waitFor()
  await picture(here, 'members')

  // Tabs of one's own workspace wait until it is open again.
  await openWorkspace(there, 'Personal', 'Studio')
  await there.getByTestId(`tray-item-document:${own}`).waitFor({ state: 'detached' })
  await inPage(there, `api.documents.create({ docType: 'doc', title: 'Shared plan' })`)
  await inPage(there, '__zvNodes.getState().refresh()')
  const sent = async () => {
    const { items = [] } = (await ask(url, 'GET /workspace/org/items', ada.token, undefined, { 'x-ombri-org': org })).json
    return items.some(({ body }) => (body as { title?: string } | null)?.title === 'Shared plan')
  }
  await expect.poll(sent, { timeout: 90_000 }).toBe(true)
  await picture(there, 'workspace')

  line.cut()
  await inPage(there, `api.documents.create({ docType: 'doc', title: 'Typed on the train' })`)
  await ask(url, `DELETE /orgs/${org}/members/${ben.id}`, ada.token)
  await here.getByText('1 person', { exact: false }).waitFor()
  line.mend()
  await there.getByRole('button', { name: 'Decide…' }).click({ timeout: 120_000 })
  await there.getByText('Keep what never reached Studio?').waitFor()
  await picture(there, 'question')
  await there.getByText('Keep what is mine').click()
  await there.getByText(/are no longer on this computer/).waitFor()
  await expect.poll(() => titles(there)).toBe('Own plan,Typed on the train')
  await there.getByTestId(`tray-item-document:${own}`).waitFor()
}, 300_000)

test('what is written without a line in a sheet of an organisation reaches whoever has it open, without their doing', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const here = studio.page
  const there = shop.page
  const org = (await ask(services.first.url, 'POST /orgs', ada.token, { name: 'Market' })).json.id
  await services.hire(ada, org, ben)
  await openWorkspace(here, 'Personal', 'Market')
  await openWorkspace(there, 'Personal', 'Market')
  const id = await inPage<string>(here, `api.documents.create({ docType: 'sheet', title: 'Stalls' }).then(({ id }) => id)`)
  const open = async (page: Page) => {
    await inPage(page, `__zvView.getState().goDocument('${id}')`)
    await page.getByTestId('live-document').waitFor()
  }
  const leave = async () => {
    await inPage(there, '__zvView.getState().goHome()')
    await there.getByRole('grid').waitFor({ state: 'detached' })
  }
  const cell = (page: Page, row: number) => page.locator(`[data-cell="${row} 0"]`).first()
  const write = async (page: Page, row: number, words: string) => {
    await page.getByRole('grid').first().focus()
    await page.keyboard.press('Control+Home')
    for (let at = 0; at < row; at++) await page.keyboard.press('ArrowDown')
    await page.keyboard.type(words)
    await page.keyboard.press('Enter')
  }
  await open(here)
  await write(here, 0, 'Bread')
  const stored = () => inPage(there, `api.documents.get('${id}').then((found) => JSON.stringify(found))`)
  await expect.poll(stored, { timeout: 90_000 }).toContain('Bread')
  await open(there)
  await cell(there, 0).getByText('Bread').waitFor()
  await leave()

  for (const [row, words, isLeft] of [
    [1, 'Cheese', false],
    [2, 'Honey', true],
  ] as const) {
    line.cut()
    await inPage(there, `__zvView.getState().goDocument('${id}')`)
    await cell(there, 0).getByText('Bread').waitFor()
    expect(await there.getByTestId('live-document').count()).toBe(0)
    await write(there, row, words)
    await expect.poll(stored).toContain(words)
    if (isLeft) {
      await leave()
      // Longer than a document is followed after its last change.
      await there.waitForTimeout(12_000)
    }
    line.mend()
    await cell(here, row).getByText(words, { exact: true }).waitFor()
    if (isLeft) continue
    // It goes on being written in as it is stored, and what is taken back there goes with the others too.
    await write(there, 4, 'Milk')
    await cell(here, 4).getByText('Milk').waitFor()
    await there.keyboard.press('Control+z')
    await cell(here, 4).waitFor({ state: 'detached' })
    await leave()
  }
}, 300_000)

test('what is written on a card of an organisation’s desk reaches whoever has the document open', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const here = studio.page
  const there = shop.page
  const { deskId, id } = await inPage<{ deskId: string; id: string }>(
    there,
    `(async () => {
      const { id: taskId } = await api.nodes.create({ kind: 'task', title: 'Opening' })
      const body = { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'Doors at six' }] }] }
      const { id } = await api.documents.create({ docType: 'doc', title: 'Programme', body })
      await api.widgets.create({ taskId, kind: 'doc', title: 'Programme', content: id, x: 0, y: 90, width: 560, height: 420 })
      await __zvNodes.getState().refresh()
      return { deskId: taskId, id }
    })()`,
  )
  await expect.poll(() => inPage(here, `api.documents.get('${id}').then(Boolean)`), { timeout: 60_000 }).toBe(true)
  await inPage(here, `__zvView.getState().goDocument('${id}')`)
  const live = here.getByTestId('live-document').getByTestId('doc-text')
  await live.getByText('Doors at six').waitFor()

  await inPage(there, `__zvView.getState().goTask('${deskId}')`)
  const card = there.locator('[data-widget-kind=doc]').getByTestId('doc-text')
  await card.getByText('Doors at six').click()
  await there.keyboard.press('Control+End')
  await there.keyboard.type(', cake at nine')
  await live.getByText('Doors at six, cake at nine', { exact: true }).waitFor()
  line.cut()
  await there.keyboard.type(', band at ten')
  await expect.poll(() => inPage(there, `api.documents.get('${id}').then((found) => JSON.stringify(found))`)).toContain('band at ten')
  line.mend()
  await live.getByText('Doors at six, cake at nine, band at ten', { exact: true }).waitFor()

  // The document itself names only whoever opened it first.
  await ask(services.first.url, `POST /livedocs/${id}/comments`, ben.token, { body: 'Who brings it?' })
  await here
    .getByRole('tab', { name: /Comments/ })
    .first()
    .click()
  await here.getByRole('article').filter({ hasText: 'Who brings it?' }).getByText('Ben Holm').waitFor()
}, 240_000)
