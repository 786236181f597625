// A desk that anybody may see: opened in a plain browser, changed while it is open there, and taken back.
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startServices, type TestServices } from '../service/test/services.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'
import { type Line, startLine } from './line.ts'
import { logIn } from './people.ts'
import { addressOf, openFilledDesk, openShareDialog, startPlainBrowser } from './publicDesk.ts'

let services: TestServices
let keyring: Keyring | null
let line: Line
let application: Application
let browser: Browser
beforeAll(async () => {
  ;[services, keyring] = await Promise.all([startServices(), startKeyring()])
  if (!keyring) return
  line = await startLine(services.first.url)
  const env = { ...keyring.env, ZV_SIGNAL_URL: line.url, OMBRI_E2E_REQUIRE_ACCOUNT: '1' }
  application = await startApplication({ env })
  browser = await startPlainBrowser()
  await logIn(application.page, (await services.signUp({ firstName: 'Ada', lastName: 'Lind' })).email)
}, 240_000)
afterAll(async () => {
  await Promise.all([application?.end(), browser?.close()])
  line?.end()
  keyring?.end()
  await services?.stop()
})

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const statusOf = async (address: string) => (await fetch(address, { headers: { accept: 'text/html' } })).status

test('what is public shows all but what is private, follows each change, and is dead once it is taken back', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const { page } = application
  const taskId = await openFilledDesk(page)
  await page.evaluate(`(async () => {
    const { widgets, create } = __zvWidgets.getState()
    const fileIds = widgets.filter(({ kind }) => kind === 'file').map(({ content }) => content)
    const place = { x: 0, y: 2100, width: 600, height: 240 }
    await create({ taskId: '${taskId}', kind: 'gallery', title: '', content: JSON.stringify({ fileIds }), ...place })
  })()`)
  await openShareDialog(page)
  await button(page, 'Create link & copy').click()
  const link = await addressOf(page, 'share')
  await button(page, 'Publish this desk to the web').click()
  const live = await addressOf(page, 'live')

  const [reader, follower] = [await browser.newPage(), await browser.newPage()]
  await reader.goto(link)
  await follower.goto(live)
  for (const visitor of [reader, follower]) {
    for (const words of ['Stall 3', 'The band plays at <b>eleven</b>.', 'Gate', 'Note 59']) await visitor.getByText(words).first().waitFor()
    expect(await visitor.content()).not.toContain('SECRET')
  }
  // What lies beside the visible part is only fetched once somebody goes there.
  const pictures = () =>
    reader.locator('img').evaluateAll((all) =>
      all.map((one) => {
        one.scrollIntoView()
        return (one as HTMLImageElement).naturalWidth > 0
      }),
    )
  await expect.poll(pictures).toEqual([true, true])
  const gallery = follower.locator('iframe.capture')
  await gallery.scrollIntoViewIfNeeded()
  const tiles = gallery.contentFrame().locator('img')
  const arrived = () => tiles.evaluateAll((all) => all.map((one) => (one as HTMLImageElement).naturalWidth > 50))
  await expect.poll(arrived).toEqual([true, true])

  await page.evaluate(`(async () => {
    const { widgets, update } = __zvWidgets.getState()
    await update(widgets.find(({ content }) => content === 'Note 59').id, { content: 'It rains: all goes into the hall' })
  })()`)
  await follower.getByText('It rains: all goes into the hall').waitFor()
  await button(page, 'Stop sharing').click()
  await follower.getByText('This link has ended').waitFor()
  expect(await statusOf(live)).toBe(404)

  // While the service cannot be told, the list says that the link still works; then it ends by itself.
  await page.keyboard.press('Escape')
  await openShareDialog(page)
  line.cut()
  await button(page, 'Revoke — link stops working').click()
  await page.getByRole('dialog').getByRole('alert').waitFor()
  await page.getByText('still works', { exact: true }).waitFor()
  line.mend()
  await page.getByText('revoked', { exact: true }).waitFor()
  expect(await statusOf(link)).toBe(404)
}, 240_000)
