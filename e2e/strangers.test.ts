// What somebody else has sent: it runs nothing unseen, tells nobody that it was opened, and cannot lock the user out.
import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-strangers-'))
const heard: string[] = []
let application: Application
let site = ''
let stop = () => {}

beforeAll(async () => {
  const [key, cert] = [join(folder, 'key.pem'), join(folder, 'cert.pem')]
  const wanted = ['-x509', '-newkey', 'rsa:2048', '-nodes', '-keyout', key, '-out', cert, '-days', '2', '-subj', '/CN=localhost']
  execFileSync('openssl', ['req', ...wanted], { stdio: 'ignore' })
  const server = createServer({ key: readFileSync(key), cert: readFileSync(cert) }, (request, response) => {
    heard.push(String(request.url))
    response.writeHead(200, { 'content-type': 'image/gif', 'cross-origin-resource-policy': 'cross-origin' }).end()
  })
  await new Promise<void>((done) => server.listen(0, done))
  stop = () => void server.close()
  site = `https://localhost:${(server.address() as AddressInfo).port}`
  application = await startApplication({ folder: join(folder, 'data') })
  // A real stranger has a certificate that browsers know.
  const devtools = await application.page.context().newCDPSession(application.page)
  await devtools.send('Security.setIgnoreCertificateErrors', { ignore: true })
})
afterAll(async () => {
  await application.end()
  stop()
  rmSync(folder, { recursive: true, force: true })
})

/** What a double click on a received file does. */
async function openReceived(kind: string, file: object): Promise<void> {
  const text = JSON.stringify({ type: `ombrix.${kind}`, version: 1, title: 'Received', ...file })
  await application.page.evaluate(`api.widgetFiles.import({ text: ${JSON.stringify(text)} }).then((made) => {
    __zvView.getState().goDocument((made.document ?? made.file).id)
  })`)
}

test('a command behind a button runs only after its last line has been on the screen', async () => {
  const { page } = application
  const payload = `echo begin\n${'echo more\n'.repeat(80)}touch ${folder}/ran`
  const def = { id: 'f', type: 'button', label: 'Back up', config: { action: 'shell', label: 'Back up', payload } }
  await openReceived('widget.field', { kind: 'field', content: JSON.stringify({ def, value: null }) })
  await page.getByRole('button', { name: 'Back up', exact: true }).first().click()
  const run = page.getByRole('button', { name: 'Run command' })
  await run.waitFor()
  expect(await run.isDisabled()).toBe(true)
  await page.getByTestId('system-question').locator('pre').press('End')
  await run.click()
  await expect.poll(() => existsSync(`${folder}/ran`)).toBe(true)
})

test('a received document asks before it fetches a picture', async () => {
  const { page } = application
  const picture = { type: 'image', attrs: { src: `${site}/seen?by=ann` } }
  await openReceived('document.doc', { body: { type: 'doc', content: [picture] } })
  await page.getByRole('button', { name: 'Show the picture from localhost' }).waitFor()
  const element = { id: 'e', type: 'image', x: 10, y: 10, w: 300, h: 200, src: `${site}/slides` }
  await openReceived('document.slides', { body: { slides: [{ id: 's', elements: [element] }] } })
  await page.getByRole('button', { name: 'Show the picture from localhost' }).first().waitFor()
  expect(heard).toEqual([])
})

test('what has made the window stand still is not opened again by the next start', async () => {
  await application.page.evaluate('void setTimeout(() => { for (;;); }, 100)')
  const answers = () => Promise.race([application.page.evaluate('true'), new Promise((done) => setTimeout(done, 1000, false))])
  await expect.poll(answers).toBe(false)
  await application.stop()
  application = await startApplication({ folder: join(folder, 'data') })
  await application.page.getByText('The last screen had stopped answering').waitFor()
})
