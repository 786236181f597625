// The platform layer in a real browser, with a page that holds nothing but its own scripts.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import { type AddressInfo, createServer as listen } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ReadyJson } from '../bridge/wire.ts'
import type { OpenWindow } from '../main/platform/openWindow.ts'
import { type Running, servePlatformPage, startPlatform } from './platformPage.ts'

let closeSources: () => Promise<void>
let site: Server
let siteAddress = ''
let running: Running
const folder = mkdtempSync(join(tmpdir(), 'ombrix-platform-'))

const openGuest = (path = '/', session = 'persist:test') => `(async () => {
  const pane = await guestPanes.open('${siteAddress}${path}', '${session}')
  pane.element.style.cssText = 'width: 600px; height: 300px'
  const loaded = new Promise((done) => pane.on('loaded', done))
  document.body.append(pane.element)
  await loaded
  return pane.id
})()`

/** Whether a page can open the bridge's socket, with the words it would have to guess. */
const tryBridge = `new Promise((done) => {
  const socket = new WebSocket('ws://desk.localhost/-/link', '0'.repeat(64))
  socket.onopen = () => done('open')
  socket.onerror = () => done('refused')
})`

beforeAll(async () => {
  site = createServer((request, response) => {
    const headers = { 'content-type': 'text/html', 'x-frame-options': 'DENY', 'set-cookie': 'signedIn=yes; Max-Age=99999' }
    response
      .writeHead(200, headers)
      .end(`<title>Site</title><input style="position: absolute; left: 10px; top: 10px"><p>${request.headers.cookie ?? 'a stranger'}</p>`)
  })
  await new Promise<void>((done) => site.listen(0, '127.0.0.1', done))
  const address = site.address()
  siteAddress = `http://127.0.0.1:${typeof address === 'object' && address ? address.port : 0}`
  closeSources = await servePlatformPage(folder)
  running = await startPlatform(folder)
})
afterAll(async () => {
  await running.end()
  await closeSources()
  site.close()
  rmSync(folder, { recursive: true, force: true })
})

test('long texts cross the bridge whole', async () => {
  running.bridge.serve('ready', () => new ReadyJson(['{"text":"', Buffer.from('漢🙂'.repeat(70_000)), '"}']))
  const same = `(async () => {
    const text = '漢🙂'.repeat(70_000)
    return [(await link.call('echo', [text]))[0] === text, (await link.call('ready', [])).text === text]
  })()`
  expect(await running.inPage(same)).toEqual([true, true])
})

test('only the main frame of the application has a bridge', async () => {
  expect(await running.inPage(`link.call('echo', ['a', null])`)).toEqual(['a', null])
  expect(await running.inPage(tryBridge)).toBe('refused')
  // The application's own page within a frame of itself is still no main frame.
  const frame = `(async () => {
    const frame = Object.assign(document.createElement('iframe'), { src: '/' })
    const loaded = new Promise((done) => { frame.onload = done })
    document.body.append(frame)
    await loaded
    await new Promise((done) => setTimeout(done, 300))
    const state = frame.contentDocument.title + ' ' + typeof frame.contentWindow.link
    frame.remove()
    return state
  })()`
  expect(await running.inPage(frame)).toBe('Desk undefined')
  const id = await running.inPage<number>(openGuest())
  const guest = running.guests.get(id)
  expect(await guest?.run(tryBridge)).not.toBe('open')
  expect(await guest?.run('typeof __ombrixHandOver + typeof api')).toBe('undefinedundefined')
  await guest?.load('about:blank')
  expect(await guest?.run(tryBridge)).not.toBe('open')
})

test('a site that refuses framing shows as a guest, takes real input, and cannot close the application', async () => {
  const id = await running.inPage<number>(openGuest('/form'))
  const guest = running.guests.get(id)
  const keys: string[] = []
  guest?.onKey((key) => keys.push(key) > 0)
  await expect.poll(() => guest?.title()).toBe('Site')
  await guest?.press(40, 20)
  await guest?.type('typed by the core')
  await guest?.edit('select-all')
  await guest?.edit('cut')
  await guest?.edit('paste')
  expect(await guest?.run('document.querySelector("input").value')).toBe('typed by the core')
  const channel = (guest as unknown as { channel: OpenWindow['page'] }).channel
  await channel.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'w', code: 'KeyW', modifiers: 2, windowsVirtualKeyCode: 87 })
  await expect.poll(() => keys).toEqual(['C-w'])
  expect(running.windows.all()).toHaveLength(1)
  // What the site opens is a guest too, known by its name from its first page on.
  await guest?.run(`open('/opened', 'opened', 'width=300,height=200'), 0`, true)
  const opened = () => running.guests.all().find((one) => one.address() === `${siteAddress}/opened`)
  await expect.poll(() => opened()?.title()).toBe('Site')
  await opened()?.close()
  // What it shows can be kept, also where only the signed-in user gets it.
  expect(String(await guest?.read(`${siteAddress}/`))).toContain('signedIn=yes')
  expect(String(await guest?.read((await guest?.run(`URL.createObjectURL(new Blob(['drawn by the page']))`)) ?? ''))).toBe(
    'drawn by the page',
  )
  expect(await guest?.load('file:///etc/passwd')).toEqual({ ok: false, error: 'ERR_DISALLOWED_URL_SCHEME' })
  // Nor does a site lead into the application's own page.
  await guest?.run(`location.href = 'http://desk.localhost/', 0`)
  await expect.poll(() => guest?.run('location.href')).toBe('about:blank')
})

test('stored files reach the page whole and in parts, but never as a script of the application', async () => {
  const bytes = Uint8Array.from({ length: 5000 }, (_, k) => k % 251)
  running.addresses.serve('zv-file', 'windows', async ({ host }) => ({
    status: host === 'Abc-1' ? 200 : 404,
    headers: { 'Content-Type': 'text/javascript' },
    body: bytes,
  }))
  expect(
    await running.inPage(`(async () => {
      const whole = await fetch(pageAddress('zv-file://Abc-1'))
      return [whole.status, whole.headers.get('content-type'), [...new Uint8Array(await whole.arrayBuffer())].slice(250, 253), (await fetch(pageAddress('zv-file://abc-1'))).status]
    })()`),
  ).toEqual([200, 'text/plain; charset=utf-8', [250, 0, 1], 404])
})

test('sound and film play', async () => {
  // A second of silence, eight thousand bytes long.
  const header = Buffer.from(
    '524946466401f000574156 45666d7420100000000100010040 1f0000401f00000100080064617461401f0000'.replaceAll(' ', ''),
    'hex',
  )
  header.writeUInt32LE(36 + 8000, 4)
  const sound = Buffer.concat([header, Buffer.alloc(8000, 128)]).toString('base64')
  expect(await running.inPage(`new Audio('data:audio/wav;base64,${sound}').play().then(() => 'plays')`)).toBe('plays')
})

test('the page can neither leave nor open windows', async () => {
  const left: string[] = []
  const remove = running.window.onLeave((kind, address) => left.push(`${kind} ${address}`))
  await running.inPage(`open('https://example.org/new'), 0`)
  await running.inPage(`location.href = 'https://example.org/away', 0`)
  await expect.poll(() => left).toEqual(['new-window https://example.org/new', 'navigate https://example.org/away'])
  expect(await running.inPage('document.title')).toBe('Desk')
  remove()
})

test('a page that came without its script, or whose process has ended, is loaded again', async () => {
  const { page } = running.window
  const state = () => running.inPage('[document.readyState, typeof link, typeof mark].join(" ")').catch(() => 'no answer')
  await running.inPage('globalThis.mark = 1')
  await page.send('Network.enable')
  await page.send('Network.setBlockedURLs', { urls: ['*main.ts*'] })
  await running.window.frame('reload')
  await expect.poll(state).toBe('complete undefined undefined')
  await page.send('Network.setBlockedURLs', { urls: [] })
  await expect.poll(state).toBe('complete object undefined')
  await running.inPage('globalThis.mark = 1')
  await page.send('Page.crash').catch(() => {})
  await expect.poll(state).toBe('complete object undefined')
})

test('code in a widget frame finds no way out', async () => {
  let reached = 0
  const listener = listen(() => reached++)
  await new Promise<void>((done) => listener.listen(0, '127.0.0.1', done))
  const port = (listener.address() as AddressInfo).port
  const code = `parent.postMessage(origin + ' ' + typeof RTCPeerConnection, '*'); location = 'https://127.0.0.1:${port}/?secret'
    setTimeout(() => { location = 'https://other.zv-widget.ombrix.invalid/~Other/' }, 100)`
  running.addresses.serve('zv-widget', 'windows', async ({ host, query }) => ({
    status: 200,
    headers: { 'Content-Type': 'text/html', 'Content-Security-Policy': "default-src 'none'; script-src 'unsafe-inline'" },
    body: `<script>${code}; parent.postMessage('${host} ${query.get('dark')}', '*')</script>`,
  }))
  const heard = await running.inPage(`new Promise((done) => {
    const heard = []
    // The frame tries to leave between its two messages; whoever got out would have arrived soon after.
    addEventListener('message', ({ data }) => heard.push(data) === 2 && setTimeout(() => done(heard), 300))
    const frame = Object.assign(document.createElement('iframe'), { sandbox: 'allow-scripts', src: pageAddress('zv-widget://Mine/?dark=1') })
    document.body.append(frame)
  })`)
  expect(heard).toEqual(['null undefined', 'Mine 1'])
  expect(reached).toBe(0)
  listener.close()
})

test('files keep their place on the disk on the way in and out', async () => {
  const path = join(folder, 'letter.txt')
  writeFileSync(path, 'Dear all')
  await running.window.offerFiles([path])
  const found = await running.inPage(`(async () => {
    const data = new DataTransfer()
    dragOfferedFiles(data)
    return [await data.files[0].text(), await pathsOf([...data.files, new File(['x'], 'made.txt')])]
  })()`)
  expect(found).toEqual(['Dear all', [path, null]])
})

test('closing waits until the page has saved; sign-ins and page storage are there after a restart', async () => {
  await running.inPage(
    `localStorage.setItem('kept', 'yes'), localStorage.setItem('draft', 'Dear Bo'), onFlush(async () => {
      await new Promise((done) => setTimeout(done, 400))
      await link.call('saved', ['last words'])
      localStorage.setItem('draft', 'Dear Bo, come on Monday')
    }), 0`,
  )
  const saved: unknown[] = []
  running.bridge.serve('saved', (_caller, args) => saved.push(...args))
  await running.end()
  expect(saved).toEqual(['last words'])

  // The browser forgets everything when the window's page is installed anew; the copy beside it does not.
  running = await startPlatform(folder)
  expect(await running.inPage(`localStorage.getItem('draft')`)).toBe('Dear Bo, come on Monday')
  const id = await running.inPage<number>(openGuest())
  expect(await running.guests.get(id)?.run('document.querySelector("p").textContent')).toBe('signedIn=yes')
  await running.end()
  rmSync(join(folder, 'browser'), { recursive: true })
  running = await startPlatform(folder)
  expect(await running.inPage(`localStorage.getItem('kept')`)).toBe('yes')
})

test('documents become PDF and pictures out of sight', async () => {
  const made = await running.renderer.withPage(
    '<h1>Report</h1>',
    { size: { width: 300, height: 200 }, transparent: true },
    async (page) => {
      const { png, ...size } = await page.png()
      return {
        size,
        picture: await running.pictures.measure(png),
        pdf: Buffer.from(await page.pdf({ background: true }))
          .subarray(0, 5)
          .toString(),
      }
    },
  )
  const size = { width: 300, height: 200 }
  expect(made).toEqual({ size, picture: size, pdf: '%PDF-' })
})

test('the window stays open when the browser’s own menu loads its page anew', async () => {
  await running.inPage('globalThis.mark = 1')
  await running.window.page.send('Page.reload').catch(() => {})
  const state = () => running.inPage('[typeof link, typeof mark].join(" ")').catch(() => 'no answer')
  await expect.poll(state).toBe('object undefined')
  expect(running.window.gone).toBe(false)
})
