import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import DatabaseFile from '../main/db/sqliteFile.ts'
import { type Application, startApplication } from './application.ts'
import { connect } from './connect.ts'

let application: Application
beforeAll(async () => {
  application = await startApplication()
})
afterAll(async () => {
  await application.end()
  rmSync(application.folder, { recursive: true, force: true })
})

const titles = () => application.page.evaluate('api.nodes.list().then((nodes) => nodes.map((node) => node.title))')
const writeNote = (name: string, title: string) => {
  const path = join(application.folder, `${name}.ombrix-note`)
  writeFileSync(path, JSON.stringify({ type: 'ombrix.widget.note', version: 1, title, kind: 'note', content: 'Boots', color: null }))
  return path
}

test('the page talks to its core, and a wrong argument gets one plain sentence', async () => {
  const { page } = application
  expect(await page.evaluate('api.nodes.list()')).toBeInstanceOf(Array)
  const refusal = await page.evaluate('api.nodes.get(5).catch((error) => error.message)')
  expect(refusal).toBe('"nodes:get" was called with the wrong arguments: parameter 1 should be a string, but got number.')
})

test('a second start hands its link and file over to the first window and ends', async () => {
  const { page, folder } = application
  const path = join(folder, 'letter.md')
  const start = (...items: string[]) =>
    spawnSync(process.execPath, ['tools/start.mjs', ...items], {
      env: { ...process.env, ZV_TEST_USER_DATA: folder, OMBRIX_HEADLESS: '1' },
      encoding: 'utf8',
    })
  const second = start(`ombrix://edit-md?path=${path}`, writeNote('packing', 'Packing list'))
  expect([second.status, second.stdout.includes('window ready')]).toEqual([0, false])
  await page.getByText('Opened “Packing list”. A copy is in Files.').waitFor()
  start(`vellicor://edit-md?path=${path}`)
  await page.getByText(path).waitFor()
})

test('an uncaught error is one row of the crash log', async () => {
  const { page } = application
  await page.evaluate(`void setTimeout(() => { throw new Error('The kettle is empty') }, 0)`)
  const rows = () => page.evaluate(`api.crash.list(50).then((rows) => rows.map(({ source, message }) => source + ': ' + message))`)
  await expect.poll(rows).toEqual(['renderer: The kettle is empty'])
})

test('a right-click on a web page offers to add it to a desk, and does', async () => {
  const site = createServer((_request, response) => response.setHeader('content-type', 'text/html').end('<title>Garden ideas</title>'))
  await new Promise<void>((done) => site.listen(0, '127.0.0.1', done))
  const address = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  const { page } = application
  await expect.poll(() => page.evaluate(`typeof __zvWebPages`)).toBe('object')
  await page.evaluate(`(async () => {
    const pane = await __zvWebPages.open('${address}', 'persist:test')
    pane.element.style.cssText = 'position: fixed; left: 400px; top: 100px; width: 600px; height: 500px; z-index: 50'
    const named = new Promise((done) => pane.onTitle(done))
    document.body.append(pane.element)
    await named
    globalThis.pane = pane
  })()`)
  const offer = page.getByRole('menuitem', { name: 'Add page to desk' })
  // A page hears the mouse a moment after it has its name. A second click would put a late menu away, so each gets its time.
  const ask = async () => {
    await page.mouse.click(700, 400, { button: 'right' })
    return offer.waitFor({ timeout: 8000 }).then(
      () => true,
      () => false,
    )
  }
  await expect.poll(ask).toBe(true)
  await offer.click()
  await page.getByRole('menuitem', { name: 'New desk…' }).click()
  // The new desk is named after the page.
  await page.getByRole('button', { name: 'Create desk and add' }).click()
  await page.getByText('Added page to “Garden ideas”').waitFor()
  await page.evaluate('pane.element.remove()')
  site.close()
})

test('what keeps it from starting is said in one sentence', () => {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-start-'))
  const env = { ...process.env, ZV_TEST_USER_DATA: folder, OMBRIX_HEADLESS: '1', OMBRIX_BROWSER: '/nowhere' }
  const { status, stderr } = spawnSync(process.execPath, ['tools/start.mjs'], { env, encoding: 'utf8' })
  expect([status, stderr]).toEqual([1, 'There is no browser at "/nowhere", which OMBRIX_BROWSER names.\n'])
  rmSync(folder, { recursive: true })
})

test('quitting in the midst of writing loses nothing that was confirmed', async () => {
  const { page, folder } = application
  const confirmed: string[] = []
  page.on('console', (message) => message.text().startsWith('kept ') && confirmed.push(message.text().slice(5)))
  await page.evaluate(`void (async () => {
    for (let at = 0; ; at++) console.log('kept ' + (await api.nodes.create({ kind: 'task', title: 'Line ' + at })).title)
  })()`)
  await expect.poll(() => confirmed.length).toBeGreaterThan(20)
  expect(await application.stop()).toBe(0)

  // A power cut leaves the browser's lock behind, and by the next start a laptop may go by another name.
  symlinkSync('another-computer-4711', join(folder, 'browser/profile/SingletonLock'))
  // What is given to the first start waits for its window.
  application = await startApplication({ folder, arguments: [writeNote('first', 'Taken along')] })
  await application.page.getByText('Opened “Taken along”. A copy is in Files.').waitFor()
  expect(await titles()).toEqual(expect.arrayContaining(confirmed))
})

test('a damaged workspace is set aside, its newest backup opened, and the user told', async () => {
  const { folder } = application
  await application.page.evaluate(`api.nodes.create({ kind: 'task', title: 'Backed up' })`)
  await application.page.evaluate('api.backup.snapshotBeforeSyncResume()')
  await application.stop()
  writeFileSync(join(folder, 'zorvane.db'), 'not a database at all'.repeat(500))
  application = await startApplication({ folder })
  await application.page.getByText('Your workspace file was damaged').waitFor()
  await application.page.getByRole('button', { name: 'Continue' }).click()
  expect(await titles()).toContain('Backed up')
  expect(readdirSync(join(folder, 'damaged'))).not.toHaveLength(0)
})

test('a workspace that another program holds is left alone, and the user told', async () => {
  const { folder } = application
  await application.stop()
  const other = new DatabaseFile(join(folder, 'zorvane.db'))
  other.pragma('locking_mode = EXCLUSIVE')
  other.exec('BEGIN EXCLUSIVE')
  const port = 20_000 + (process.pid % 20_000)
  const env = { ...process.env, ZV_TEST_USER_DATA: folder, OMBRIX_HEADLESS: '1', OMBRIX_DEBUG_PORT: String(port) }
  const core: ChildProcess = spawn(process.execPath, ['tools/start.mjs'], { env, stdio: 'ignore' })
  const ended = new Promise((done) => core.on('exit', done))
  const find = async () => (await connect(port)).contexts()[0]?.pages()[0]
  await expect.poll(() => find().then(Boolean, () => false)).toBe(true)
  const page = await find()
  await page?.getByText('The workspace is in use by another program').waitFor()
  await page?.getByText('Quit').click()
  expect(await ended).toBe(0)
  other.close()
  application = await startApplication({ folder })
  expect(await titles()).toContain('Backed up')
})
