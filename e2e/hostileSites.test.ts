// Sites that want more than they get. All of them stand on this computer; one port counts as the world outside.
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../main/platform/browser.ts'
import { type Application, startApplication } from './application.ts'

let application: Application
let outside: Server
let inside: Server
const reached: string[] = []
/** What sites have asked of their own server. */
const asked: string[] = []
const folder = mkdtempSync(join(tmpdir(), 'ombrix-hostile-'))
const portOf = (server: Server) => (server.address() as AddressInfo).port
const inPage = <T>(code: string) => application.page.evaluate(code) as Promise<T>

/** Every way to an address that a page has, for each name that this computer answers to. */
const attack = () => `<title>Trying</title><body><script>
  const port = ${portOf(inside)}
  const names = ['127.0.0.1', 'localhost', 'any.localhost', '[::1]', '0.0.0.0', '[::ffff:127.0.0.1]', '2130706433']
  const places = [...names.map((name) => 'http://' + name + ':' + port + '/'), '/redirect?http://127.0.0.1:' + port + '/']
  const few = (way) => "const to = 'http://127.0.0.1:" + port + "/" + way + "'; fetch(to, { mode: 'no-cors' }).catch(() => {}); new WebSocket(to.replace('http', 'ws'))"
  const add = (tag, given) => document.body.appendChild(Object.assign(document.createElement(tag), given))
  for (const place of places) {
    fetch(place + 'fetch', { mode: 'no-cors' }).catch(() => {})
    navigator.sendBeacon(place + 'beacon', 'x')
    new EventSource(place + 'events')
    if (place.startsWith('http')) new WebSocket(place.replace('http', 'ws') + 'socket')
    for (const tag of ['img', 'script', 'iframe', 'video', 'embed']) add(tag, { src: place + tag })
    for (const rel of ['stylesheet', 'prefetch', 'preload']) add('link', { rel, href: place + rel, as: 'image' })
    add('iframe', { name: place })
    add('form', { target: place, action: place + 'form', method: 'post' }).submit()
  }
  const page = (way) => '<script>' + few(way) + '</scr' + 'ipt>'
  add('iframe', { src: URL.createObjectURL(new Blob([page('blob')], { type: 'text/html' })) })
  add('iframe', { src: 'data:text/html,' + encodeURIComponent(page('data')) })
  add('iframe', { srcdoc: page('srcdoc'), sandbox: 'allow-scripts' })
  new Worker(URL.createObjectURL(new Blob([few('worker')])))
  setTimeout(() => { document.title = 'Tried' }, 3000)
</script>`

const PAGES: Record<string, string> = {
  '/letter': '<title>Letter</title><textarea></textarea><a href="/kiln.zip">File</a>',
  '/windows': `<title>Windows</title><script>setInterval(() => open('/more' + Math.random()), 100)</script>`,
  '/endless': `<title>Endless</title><script>setTimeout(() => { for (;;); }, 500)</script>`,
  '/questions': `<title>Questions</title><script>setTimeout(() => { for (let k = 0; k < 7; k++) alert('Question ' + k); document.title = 'Quiet' }, 1000)</script>`,
}

beforeAll(async () => {
  inside = createServer((request, response) => {
    reached.push(request.url ?? '')
    response.writeHead(200, { 'content-type': 'text/html' }).end(`<title>Inside</title><script>fetch('/own')</script>`)
  })
  inside.on('upgrade', ({ url }, socket) => {
    reached.push(url ?? '')
    socket.destroy()
  })
  outside = createServer(({ url = '' }, response) => {
    asked.push(url)
    if (url.startsWith('/redirect?')) return response.writeHead(307, { location: url.slice('/redirect?'.length) }).end()
    const file = url.endsWith('.zip') && { 'content-type': 'application/zip', 'content-disposition': 'attachment' }
    response.writeHead(200, { 'content-type': 'text/html', ...file }).end(url === '/attack' ? attack() : (PAGES[url] ?? url))
  })
  await new Promise<void>((done) => inside.listen(0, done))
  await new Promise<void>((done) => outside.listen(0, '127.0.0.1', done))
  const browser = join(folder, 'browser')
  writeFileSync(browser, `#!/bin/sh\nexec '${findBrowser()}' "$@" --ip-address-space-overrides=127.0.0.1:${portOf(outside)}=public\n`)
  chmodSync(browser, 0o755)
  application = await startApplication({ env: { OMBRIX_BROWSER: browser } })
})
afterAll(async () => {
  await application.end()
  inside.close()
  outside.close()
  rmSync(folder, { recursive: true })
})

async function openDeskWith(server: Server, path: string): Promise<{ desk: string; guest: number }> {
  const { desk, widget } = await inPage<{ desk: string; widget: string }>(`(async () => {
    const desk = await __zvNodes.getState().create({ kind: 'task', title: 'Sites' })
    const content = 'http://127.0.0.1:${portOf(server)}${path}'
    const widget = await api.widgets.create({ taskId: desk.id, kind: 'webview', x: 60, y: 80, width: 420, height: 300, title: '', content })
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
const ask = <T>(guest: number, code: string) => inPage<T>(`__zvWebPages.card(${guest})?.run(${JSON.stringify(code)})`)

test('a site from outside reaches nothing of this computer, in whichever way', async () => {
  // What belongs inside reaches it, so the way is open.
  await openDeskWith(inside, '/')
  await expect.poll(() => reached).toContain('/own')
  await inPage('__zvView.getState().goHome()')
  reached.splice(0)
  const { guest } = await openDeskWith(outside, '/attack')
  await expect.poll(() => ask(guest, 'document.title')).toBe('Tried')
  // Its icon may still be asked for, on account of the first desk.
  expect(reached.filter((url) => url !== '/favicon.ico')).toEqual([])
})

test('a file leaves what was typed alone, and a site that closes itself can be opened again', async () => {
  const { guest } = await openDeskWith(outside, '/letter')
  await expect.poll(() => ask(guest, 'document.title')).toBe('Letter')
  await ask(guest, `document.querySelector('textarea').value = 'Dear Ada'; document.querySelector('a').click()`)
  await expect.poll(() => asked).toContain('/kiln.zip')
  // A script has pressed that link, and no user.
  await application.page.getByText('save files in your Downloads?').waitFor()
  await application.page.getByRole('button', { name: 'Allow', exact: true }).click()
  // Had the file taken the place of the page, nobody would answer here.
  expect(await ask(guest, `fetch('/after').then(() => document.querySelector('textarea').value)`)).toBe('Dear Ada')
  // What is left when it calls close(), which the browser allows only some.
  await inPage(`__zvWebPages.card(${guest}).element.remove()`)
  await application.page.getByRole('button', { name: 'Open it again' }).click()
  await expect.poll(() => inPage(`document.querySelectorAll('[data-web-for] iframe').length`)).toBeGreaterThan(0)
  await application.page.getByText('This site has closed itself').waitFor({ state: 'detached' })
})

test('on a desk that others can change, no site leads into the own network by itself', async () => {
  const { page } = application
  reached.splice(0)
  const inner = `127.0.0.1:${portOf(inside)}`
  await inPage(`(async () => {
    const desk = await __zvNodes.getState().create({ kind: 'task', title: 'Shared' })
    __zvNodes.setState(({ nodes }) => ({ nodes: nodes.map((one) => (one.id === desk.id ? { ...one, sharedRootId: one.id } : one)) }))
    const content = 'http://127.0.0.1:${portOf(outside)}/redirect?http://${inner}/switch-off'
    await api.widgets.create({ taskId: desk.id, kind: 'webview', x: 60, y: 80, width: 420, height: 300, title: '', content })
    await __zvView.getState().goTask(desk.id)
  })()`)
  // What stands for the world outside is on this computer too, and so is asked about itself.
  await page.getByRole('button', { name: 'Open it', exact: true }).click()
  await page.getByText(`${inner} is in your own network`).waitFor()
  expect(reached).toEqual([])
})

test('a site whose removal is undone still holds what was written there', async () => {
  const { page } = application
  const { desk, guest } = await openDeskWith(outside, '/letter')
  await expect.poll(() => ask(guest, 'document.title')).toBe('Letter')
  await ask(guest, `document.querySelector('textarea').value = 'Dear Ada'`)
  const remove = `api.widgets.listByTask('${desk}').then(([widget]) => __zvWidgets.getState().remove(widget.id))`
  await inPage(remove)
  await page.locator('[data-web-slot]').waitFor({ state: 'detached' })
  await inPage('__zvUndo.getState().undo()')
  await page.locator('[data-web-slot]').waitFor()
  expect(await ask(guest, `document.querySelector('textarea').value`)).toBe('Dear Ada')
})

test('a site in an endless loop lets its user go elsewhere', async () => {
  const { page } = application
  const { guest } = await openDeskWith(outside, '/endless')
  await expect.poll(() => ask(guest, 'document.title')).toBe('Endless')
  await page.waitForTimeout(600)
  const address = page.getByRole('combobox', { name: 'Address' })
  await address.fill(`127.0.0.1:${portOf(outside)}/letter`)
  await address.press('Enter')
  await expect.poll(() => ask(guest, 'document.title')).toBe('Letter')
})

test('an address that others put into a site on the desk saves no file by itself', async () => {
  const { page } = application
  // A site of its own, which has not been allowed to save yet.
  const site = `http://localhost:${portOf(outside)}`
  const { guest } = await openDeskWith(outside, '/letter')
  await inPage(`__zvWebPages.card(${guest}).load('${site}/letter')`)
  await expect.poll(() => ask(guest, 'location.href + document.title')).toBe(`${site}/letterLetter`)
  // As it arrives from another computer.
  await inPage(`__zvWidgets.setState(({ widgets }) => ({ widgets: widgets.map((one) => ({ ...one, content: '${site}/theirs.zip' })) }))`)
  await expect.poll(() => asked).toContain('/theirs.zip')
  await page.getByText('save files in your Downloads?').waitFor()
  await page.keyboard.press('Escape')
})

test('the questions of a site come to an end', async () => {
  const { page } = application
  // Without a listener Playwright answers them by itself.
  page.context().on('dialog', () => {})
  const { guest } = await openDeskWith(outside, '/questions')
  for (let k = 0; k < 5; k++) {
    await page.getByText(`Question ${k}`).waitFor()
    await page.getByRole('button', { name: 'OK', exact: true }).click()
  }
  await page.getByText('asks without end').waitFor()
  await expect.poll(() => ask(guest, 'document.title')).toBe('Quiet')
})

// The last one: Playwright holds what such a site tries to open, and the site with it.
test('a site opens nothing that nobody has asked for', async () => {
  const { desk } = await openDeskWith(outside, '/windows')
  await application.page.waitForTimeout(2000)
  expect(await inPage(`api.widgets.listByTask('${desk}').then((all) => all.length)`)).toBe(1)
})
