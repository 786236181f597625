// A live site on a desk.
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

let application: Application
let site: Server
let address = ''
const inPage = <T>(code: string) => application.page.evaluate(code) as Promise<T>

beforeAll(async () => {
  site = createServer((request, response) => {
    response
      .writeHead(200, { 'content-type': 'text/html', 'x-frame-options': 'DENY' })
      .end(
        request.url === '/two'
          ? '<title>Second</title><h1>Second</h1>'
          : '<title>Kilns</title><a href="/two" target="_blank" style="position: absolute; inset: 0">More</a>',
      )
  })
  await new Promise<void>((done) => site.listen(0, '127.0.0.1', done))
  address = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  application = await startApplication()
})
afterAll(async () => {
  await application.end()
  site.close()
})

test('a site stands in its widget, moves with it, and its links open beside it', async () => {
  const { page } = application
  const desk = await inPage<string>(`(async () => {
    const desk = await api.nodes.create({ kind: 'task', title: 'Sites' })
    await api.widgets.create({ taskId: desk.id, kind: 'webview', x: 60, y: 80, width: 420, height: 300, title: '', content: '${address}' })
    await __zvNodes.getState().refresh()
    return desk.id
  })()`)
  await inPage(`void __zvView.getState().goTask('${desk}')`)
  const titles = () => inPage<string[]>(`api.widgets.listByTask('${desk}').then((all) => all.map(({ title }) => title).sort())`)
  await expect.poll(titles).toEqual(['Kilns'])
  const [widget] = await inPage<string[]>(`api.widgets.listByTask('${desk}').then((all) => all.map(({ id }) => id))`)

  /** How far the site stands from where its widget wants it. */
  const off = () =>
    inPage<number[]>(`(() => {
      const [site, slot] = ['[data-web-for="${widget}"]', '[data-web-slot]'].map((one) => document.querySelector(one).getBoundingClientRect())
      return [site.left - slot.left, site.top - slot.top, site.width - slot.width, site.height - slot.height].map((by) => Math.abs(Math.round(by)))
    })()`)
  await expect.poll(off).toEqual([0, 0, 0, 0])
  // By its icon: at the corner the pointer would change its size.
  const handle = await page.locator('[data-widget-kind=webview] [data-widget-header] > :first-child').boundingBox()
  const [x, y] = [(handle?.x ?? 0) + 8, (handle?.y ?? 0) + 8]
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + 200, y + 100, { steps: 4 })
  await page.mouse.up()
  await expect.poll(off).toEqual([0, 0, 0, 0])

  // At once: what is pressed on a site arrives, also where it has only just come to rest.
  const resting = page.locator(`[data-web-for="${widget}"]:not([inert])`)
  const shown = await resting.boundingBox()
  await page.mouse.click((shown?.x ?? 0) + 100, (shown?.y ?? 0) + 100)
  await expect.poll(titles).toEqual(['Kilns', 'Second'])

  // Whoever holds Ctrl stays where they are.
  const active = () => inPage(`document.querySelector('[data-active]')?.dataset.widgetId`)
  await inPage(`__zvWidgets.getState().focusOn('${widget}')`)
  await resting.click({ position: { x: 100, y: 100 }, modifiers: ['ControlOrMeta'] })
  await expect.poll(titles).toHaveLength(3)
  expect(await active()).toBe(widget)
  const visited = await inPage<{ url: string }[]>(`api.history.recent(10, '${desk}')`)
  expect(visited.map(({ url }) => url).sort()).toEqual([address, `${address}two`])
})
