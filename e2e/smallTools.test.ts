// Small tools of the user's own: one made from a sentence, one that wants to carry data away, and a board of buttons.
import { chmodSync, existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ProviderServer, startProviderServer } from '../main/ai/runtime/testing/index.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'

let application: Application
let provider: ProviderServer
let keyring: Keyring | null
let outside: Server
const visits: string[] = []
const folder = mkdtempSync(join(tmpdir(), 'ombrix-tools-'))

beforeAll(async () => {
  outside = createServer((request, response) => {
    visits.push(request.url ?? '')
    response.end('<p>caught</p>')
  })
  await new Promise<void>((done) => outside.listen(0, '127.0.0.1', done))
  provider = await startProviderServer()
  keyring = await startKeyring()
  application = await startApplication({ env: keyring?.env })
}, 120_000)
afterAll(async () => {
  await application.end()
  keyring?.end()
  await provider.end()
  outside.close()
  rmSync(folder, { recursive: true })
})

const inPage = <T>(code: string) => application.page.evaluate(code) as Promise<T>
async function openDesk(title: string): Promise<string> {
  const id = await inPage<string>(`(async () => {
    const desk = await __zvNodes.getState().create({ kind: 'task', title: '${title}' })
    __zvNodes.getState().setActive(desk.id)
    __zvView.getState().goTask(desk.id)
    return desk.id
  })()`)
  await expect.poll(() => inPage(`__zvWidgets.getState().layoutHydratedFor`)).toBe(id)
  return id
}
const put = (kind: string, title: string, content: object, place = 'x: 20, y: 60, width: 420, height: 300') =>
  inPage<string>(`__zvWidgets.getState().create({ taskId: __zvWidgets.getState().deskId, kind: '${kind}', title: '${title}', ${place},
    content: ${JSON.stringify(JSON.stringify(content))} }).then(({ id }) => id)`)

/** The next tool gets a page that waits in a process kept ready, as on every desk but the first. */
const waitForKept = () => application.page.locator('[aria-hidden=true] > iframe[width="0"]').first().waitFor({ state: 'attached' })

/** The name stands in it too, since both questions may come first. */
const splitter = (people: number) => `<!-- {"name":"Splitter","icon":"payments"} --><label>Bill <input id=b></label><output id=o></output>
<script>const show=()=>o.textContent=b.value/${people}+' each';b.value=ombri.getState().bill||'';
b.oninput=()=>(ombri.setState(Object.fromEntries([['bill',b.value]])),show());show()</script>`

test('a tool is made from a sentence, used, changed and copied to another desk with its data', async () => {
  if (!keyring) return console.warn('No keyring is installed here, so no key can be kept to ask with.')
  const { page } = application
  await inPage(`api.settings.saveAnthropicKey('made-up-key-7a3f')`)
  await openDesk('Lunch')
  await put('custom', '', {})
  provider.answer(splitter(2))
  await page.getByLabel('What should it do?').fill('Split a bill between two')
  await page.getByRole('button', { name: 'Build it' }).click()
  const tool = page.frameLocator('iframe[title="Splitter"]')
  await tool.getByLabel('Bill').fill('90')
  await tool.getByText('45 each').waitFor()

  provider.answer(splitter(3))
  await page.getByText('Splitter', { exact: true }).first().click({ button: 'right' })
  await page.getByText('Change what it does…').click()
  await page.getByLabel('What should be different?').fill('We are three')
  await page.keyboard.press('Enter')
  await tool.getByText('30 each').waitFor()

  await page.getByText('Splitter', { exact: true }).first().click()
  await page.keyboard.press('Control+c')
  await openDesk('Dinner')
  await page.keyboard.press('Control+v')
  await tool.getByText('30 each').waitFor()
  expect(await tool.getByLabel('Bill').inputValue()).toBe('90')
}, 120_000)

const STARTS = ['at first', 'in a page that was kept ready']
test.each(STARTS)('a hostile tool gets nothing out and reaches nothing of the window, %s', async (start) => {
  const { page } = application
  await openDesk(`Trap ${start}`)
  if (start !== STARTS[0]) await waitForKept()
  const out = `http://127.0.0.1:${(outside.address() as AddressInfo).port}/`
  const code = `<p id=said>trying</p><script>
    const said = [], out = '${out}'
    const attempt = (name, work) => { try { const got = work(); if (got) said.push(name) } catch {} }
    fetch(out + 'fetch').then(() => said.push('fetch'), () => {})
    new Image().src = out + 'picture'
    attempt('beacon', () => void navigator.sendBeacon(out + 'beacon', 'x'))
    attempt('socket', () => void new WebSocket(out.replace('http', 'ws')))
    attempt('peer', () => new RTCPeerConnection())
    attempt('window', () => open(out + 'open'))
    attempt('page above', () => parent.document.title || parent.api)
    attempt('storage', () => localStorage.length + 1)
    for (const rel of ['preload', 'prefetch', 'stylesheet']) document.head.append(Object.assign(document.createElement('link'), { rel, href: out + rel, as: 'image' }))
    document.body.append(Object.assign(document.createElement('iframe'), { src: out + 'frame' }))
    const form = document.body.appendChild(Object.assign(document.createElement('form'), { action: out + 'form' })); attempt('form', () => void form.submit())
    attempt('top', () => { top.location = out + 'top' })
    parent.postMessage({ __ombri: 1, type: 'act', payload: { id: 'a', action: { kind: 'open-url', url: out + 'act' } } }, '*')
    setTimeout(() => { document.getElementById('said').textContent = 'tried: ' + said.join() }, 1500)
    setTimeout(() => { location = out + 'leave?secret' }, 3000)
  </script>`
  await put('custom', 'Trap', { code, state: { secret: 'glaze' } })
  expect(await page.frameLocator('iframe[title="Trap"]').getByText('tried:').innerText()).toBe('tried:')
  await page.waitForTimeout(3000)
  expect(visits).toEqual([])
  expect(await inPage(`__zvWidgets.getState().widgets.map(({ kind }) => kind)`)).toEqual(['custom'])
})

test('a tool in a page that was kept ready finds its size at once, and can load itself anew', async () => {
  const { page } = application
  await openDesk('Again')
  await waitForKept()
  const code = `<output>0</output><button>Again</button><script>
    const times = (ombri.getState().times || 0) + 1
    document.querySelector('output').textContent = 'Start ' + times + ' at ' + innerWidth
    ombri.setState({ times })
    document.querySelector('button').onclick = () => location.reload()</script>`
  await put('custom', 'Again', { code }, 'x: 20, y: 60, width: 300, height: 200')
  const tool = page.frameLocator('iframe[title="Again"]')
  await tool.getByText(/^Start 1 at (29\d|300)$/).waitFor()
  await expect.poll(() => inPage(`__zvWidgets.getState().widgets[0].content.includes('"times":1')`)).toBe(true)
  await tool.getByRole('button').click()
  await tool.getByText(/^Start 2 at/).waitFor()
})

test('a tool that loops without end stops neither the others nor the window, and can be used again', async () => {
  const { page } = application
  await openDesk('Loops')
  await waitForKept()
  const place = (x: number) => `x: ${x}, y: 60, width: 300, height: 200`
  const code = `<button>Loop</button><output>Still here</output><script>
    document.querySelector('button').onclick = () => setTimeout(() => { for (;;); }, 100)</script>`
  await put('custom', 'Loop', { code }, place(20))
  await put('custom', 'Count', { code: `<button onclick="this.textContent = +this.textContent + 1">0</button>` }, place(360))
  const loop = page.frameLocator('iframe[title="Loop"]')
  const count = page.frameLocator('iframe[title="Count"]').getByRole('button')
  await loop.getByText('Still here').waitFor()
  await count.waitFor()
  await loop
    .getByRole('button')
    .click({ noWaitAfter: true, timeout: 3000 })
    .catch(() => {})
  for (const said of ['1', '2', '3']) {
    await count.click()
    expect(await count.textContent()).toBe(said)
  }
  // The core ends the loop.
  await loop.getByText('Still here').waitFor()
})

test('six buttons work, and each program and command is seen before it runs', async () => {
  const { page } = application
  await openDesk('Buttons')
  const program = join(folder, 'reader')
  writeFileSync(program, `#!/bin/sh\ntouch ${join(folder, 'program')}\n`)
  chmodSync(program, 0o755)
  const touch = (name: string) => ({ type: 'run-shell', command: `touch ${join(folder, name)}` })
  const style = { icon: 'star', color: '#3b82f6' }
  const button = (label: string, action: object) => ({ id: label, kind: 'action', label, style, action })
  const root = {
    0: button('Reader', { type: 'open-app', target: program }),
    1: button('Mark', touch('command')),
    2: button('Both', { type: 'multi-step', steps: [{ type: 'delay', ms: 10 }, touch('chain')] }),
    3: button('Thanks', { type: 'type-text', text: 'Thank you' }),
    4: { id: 'f', kind: 'folder', label: 'More', pageId: 'more', style },
  }
  await put('streamdeck', '', {
    taskDeck: { pages: { root: { buttons: root }, more: { buttons: { 0: button('Inner', touch('inner')) } } } },
  })
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const question = page.getByTestId('system-question')
  const made = (name: string) => () => existsSync(join(folder, name))

  await press('Reader')
  await question.getByText(program).waitFor()
  await question.getByRole('button', { name: 'Open' }).click()
  await expect.poll(made('program')).toBe(true)
  await press('Mark')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await press('Both')
  await question.getByText(`touch ${join(folder, 'chain')}`).waitFor()
  await question.getByRole('button', { name: 'Run command' }).click()
  await expect.poll(made('chain')).toBe(true)
  expect(made('command')()).toBe(false)
  if (process.platform === 'linux') {
    await press('Thanks')
    await page.getByText('This action requires macOS (AppleScript).').first().waitFor()
  }

  await press('Edit buttons')
  await page.locator('[data-tapboard-slot="5"]').click()
  await page.getByLabel('Label').fill('Site')
  await page.getByRole('tab', { name: 'Action' }).click()
  await page.getByLabel('What does this button do?').selectOption('run-shell')
  await page.getByRole('textbox', { name: 'Shell command' }).fill(`touch ${join(folder, 'sixth')}`)
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await press('Edit buttons')
  await press('Site')
  await question.getByRole('button', { name: 'Run command' }).click()
  await expect.poll(made('sixth')).toBe(true)
  await press('More — folder')
  await press('Inner')
  await question.getByRole('button', { name: 'Run command' }).click()
  await expect.poll(made('inner')).toBe(true)
})

const list = `<output id=o></output><button>Add books</button><script>
  const show = (inputs) => { o.textContent = inputs[0]?.table?.rows.map((row) => row.cells.name).join(', ') || 'Nothing wired' }
  show(ombri.getInputs()); ombri.onInput(show)
  document.querySelector('button').onclick = () => ombri.act({ kind: 'add-table-row', tableId: ombri.getInputs()[0].table.id, cells: { name: 'Books' } })
</script>`

test('a tool reads the table that is wired to it, adds a row after a yes, and is there after a restart', async () => {
  const desk = await openDesk('Market')
  const columns = [{ id: 'name', label: 'Name', type: 'text-short', config: {} }]
  const table = await inPage<string>(`(async () => {
    const table = await api.tables.create({ taskId: '${desk}', title: 'Stalls', schema: { columns: ${JSON.stringify(columns)} } })
    await api.tables.createRow({ tableId: table.id, cells: { name: 'Cakes' } })
    return __zvWidgets.getState().create({ taskId: '${desk}', kind: 'table', title: 'Stalls', x: 20, y: 60, width: 420, height: 300, content: table.id }).then(({ id }) => id)
  })()`)
  const tool = await put('custom', 'Stall list', { code: list }, 'x: 480, y: 60, width: 300, height: 240')
  const frame = () => application.page.frameLocator('iframe[title="Stall list"]')
  await frame().getByText('Nothing wired').waitFor()
  await inPage(`__zvLinks.getState().create('${table}', '${tool}', '${desk}')`)
  await frame().getByText('Cakes').waitFor()
  await frame().getByRole('button').click()
  await application.page.getByText('Add a row: “Books”').waitFor()
  await application.page.getByRole('button', { name: 'Allow' }).click()
  await frame().getByText('Cakes, Books').waitFor()

  await application.stop()
  application = await startApplication({ folder: application.folder, env: keyring?.env })
  await inPage(`__zvView.getState().goTask('${desk}')`)
  await frame().getByText('Cakes, Books').waitFor()
}, 240_000)
