// Sites that outlive a change of desk and screen, and sign-ins in a window of their own.
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'
import { bareWindow } from './bareWindow.ts'

let application: Application
let site: Server
let address = ''
const requests: string[] = []
const inPage = <T>(code: string) => application.page.evaluate(code) as Promise<T>

const PAGES: Record<string, string> = {
  '/letter':
    '<title>Letter</title><textarea></textarea><p style="height: 4000px">Long</p><script>let ticks = 0; setInterval(() => { document.title = "Letter " + ++ticks }, 100)</script>',
  '/app': `<title>App</title>
    <script>addEventListener('message', (event) => { document.title = 'Hello ' + event.data })</script>`,
  '/login': `<title>Sign in</title><script>setTimeout(() => { opener.postMessage('Ada', '*'); close() }, 4000)</script>`,
}

beforeAll(async () => {
  site = createServer((request, response) => {
    requests.push(request.url ?? '')
    response.writeHead(200, { 'content-type': 'text/html' }).end(PAGES[request.url ?? ''] ?? 'Nothing here')
  })
  await new Promise<void>((done) => site.listen(0, '127.0.0.1', done))
  address = `http://127.0.0.1:${(site.address() as AddressInfo).port}`
  application = await startApplication()
})
afterAll(async () => {
  await application.end()
  site.close()
})

async function openDeskWith(path: string): Promise<{ desk: string; guest: number }> {
  const { desk, widget } = await inPage<{ desk: string; widget: string }>(`(async () => {
    const desk = await __zvNodes.getState().create({ kind: 'task', title: 'Sites' })
    const widget = await api.widgets.create({ taskId: desk.id, kind: 'webview', x: 60, y: 80, width: 420, height: 300, title: '', content: '${address}${path}' })
    await __zvView.getState().goTask(desk.id)
    return { desk: desk.id, widget: widget.id }
  })()`)
  // Guests are counted from one.
  const find = () =>
    inPage<number>(`(() => {
      const element = document.querySelector('[data-web-for="${widget}"] iframe')
      return element ? Array.from({ length: 50 }, (_, id) => id).find((id) => __zvWebPages.card(id)?.element === element) ?? 0 : 0
    })()`)
  await expect.poll(find).toBeGreaterThan(0)
  return { desk, guest: await find() }
}
const ask = <T>(guest: number, code: string) => inPage<T>(`__zvWebPages.card(${guest}).run(${JSON.stringify(code)})`)

test('what was typed and where one had read to is there after other desks and screens; asleep, a site stands still', async () => {
  const { desk, guest } = await openDeskWith('/letter')
  await expect.poll(() => ask(guest, '!!document.querySelector("textarea")')).toBe(true)
  await ask(guest, 'document.querySelector("textarea").value = "Dear Ada"; scrollTo(0, 900)')
  await openDeskWith('/other')
  await inPage(`__zvView.getState().goHome()`)
  await application.page.waitForTimeout(500)

  const title = () => ask<string>(guest, 'document.title')
  const expectChange = async () => {
    const before = await title()
    await expect.poll(title).not.toBe(before)
  }
  // The browser lets the clocks of a page that nobody sees tick once a second.
  const isStill = async () => {
    const before = await title()
    await application.page.waitForTimeout(3000)
    return before === (await title())
  }
  await expectChange()
  await inPage(`__zvWebPages.card(${guest}).sleep(true)`)
  await expect.poll(isStill).toBe(true)

  // Whoever comes back wakes it.
  await inPage(`__zvView.getState().goTask('${desk}')`)
  await expectChange()
  expect(await ask(guest, '[document.querySelector("textarea").value, scrollY]')).toEqual(['Dear Ada', 900])
  expect(requests.filter((one) => one === '/letter')).toHaveLength(1)
})

test('in full view and back on the desk a site is the same page, with what was typed into it', async () => {
  const { page } = application
  await openDeskWith('/letter')
  const words = (code: string) =>
    inPage<string | undefined>(`(() => {
      const element = document.querySelector('[data-web-for]:not([style*="hidden"]) iframe')
      const guest = Array.from({ length: 50 }, (_, id) => __zvWebPages.card(id)).find((card) => card?.element === element)
      return guest?.run(${JSON.stringify(code)})
    })()`)
  // A page that had loaded anew would know of no mark.
  const value = 'globalThis.mark + document.querySelector("textarea")?.value'
  await expect.poll(() => words(value)).toBe('undefined')
  await words('globalThis.mark = "To "; document.querySelector("textarea").value = "Ada"')
  const frame = page.locator('[data-canvas-world] [data-widget-kind=webview]').last()
  await frame.hover({ position: { x: 60, y: 10 } })
  await frame.getByRole('button', { name: 'Full view' }).click()
  await page.locator('[data-full-view]').waitFor()
  await expect.poll(() => words(value)).toBe('To Ada')
  await page.getByRole('button', { name: 'Back to the desk' }).click()
  await page.locator('[data-full-view]').waitFor({ state: 'detached' })
  await expect.poll(() => words(value)).toBe('To Ada')
})

test('after a search over a site or in it, its keyboard goes on in the very field', async () => {
  const { page } = application
  const { guest } = await openDeskWith('/letter')
  await expect.poll(() => ask(guest, '!!document.querySelector("textarea")')).toBe(true)
  const written = () => ask<string>(guest, 'document.querySelector("textarea").value')
  const shown = await page.locator('[data-web-for]:not([inert])').last().boundingBox()
  await page.mouse.click((shown?.x ?? 0) + 40, (shown?.y ?? 0) + 25)
  await page.keyboard.type('Dear')
  await expect.poll(written).toBe('Dear')
  const search = page.getByTestId('command-palette')
  for (const words of [' Ada', ' Berg']) {
    await page.keyboard.press('ControlOrMeta+k')
    await search.waitFor()
    await page.keyboard.press('Escape')
    await search.waitFor({ state: 'detached' })
    await expect.poll(() => ask(guest, 'document.hasFocus()')).toBe(true)
    await page.keyboard.type(words)
  }
  await expect.poll(written).toBe('Dear Ada Berg')

  await page.keyboard.press('ControlOrMeta+f')
  await page.getByLabel('Find on this page').press('Escape')
  await expect.poll(() => ask(guest, 'document.hasFocus()')).toBe(true)
  await page.keyboard.type('!')
  await expect.poll(written).toBe('Dear Ada Berg!')
})

test('a site goes by the name that its user gives it, also after another screen and in a copy', async () => {
  const { page } = application
  const { desk, guest } = await openDeskWith('/app')
  const titles = () => inPage<string[]>(`api.widgets.listByTask('${desk}').then((all) => all.map(({ title }) => title))`)
  await expect.poll(titles).toEqual(['App'])
  const frame = page.locator('[data-canvas-world] [data-widget-kind=webview]').last()
  await frame.hover({ position: { x: 60, y: 10 } })
  await frame.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Rename work widget' }).click()
  await page.keyboard.type('Proof')
  await page.keyboard.press('Enter')
  await expect.poll(titles).toEqual(['Proof'])

  await inPage(`__zvView.getState().goHome()`)
  await frame.waitFor({ state: 'detached' })
  await inPage(`__zvView.getState().goTask('${desk}')`)
  await frame.waitFor()
  await ask(guest, `document.title = 'Later'`)
  await page.waitForTimeout(1000)
  expect(await titles()).toEqual(['Proof'])

  // A copy is a new page, which tells its title anew.
  const loads = () => requests.filter((one) => one === '/app').length
  const before = loads()
  await frame.click({ button: 'right', position: { x: 20, y: 16 } })
  await page.getByRole('menuitem', { name: /^Duplicate(?!,)/ }).click()
  await expect.poll(loads).toBe(before + 1)
  await page.waitForTimeout(1000)
  expect(await titles()).toEqual(['Proof', 'Proof'])
})

test('a sign-in opens as a card, tells its opener, and goes', async () => {
  const { guest } = await openDeskWith('/app')
  const run = await bareWindow(application)
  const inGuest = (code: string, asPress = false) => run<string>(`__zvWebPages.card(${guest}).run(${JSON.stringify(code)}, ${asPress})`)
  await expect.poll(() => inGuest('document.title')).toBe('App')
  await inGuest("void open('/login', 'sign-in', 'width=400,height=300')", true)
  const cards = () => run<string[]>(`[...document.querySelectorAll('[data-testid=desk-popup-title]')].map((title) => title.textContent)`)
  await expect.poll(cards).toEqual(['Sign in'])
  await expect.poll(() => inGuest('document.title')).toBe('Hello Ada')
  await expect.poll(cards).toEqual([])
})
