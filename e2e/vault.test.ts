import { rmSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

const SITE = `<title>Kiln portal</title><form><input name="username"><input type="password"></form>
  <script>addEventListener('input', () => { document.title = [...document.querySelectorAll('input')].map((field) => field.value).join('/') })</script>`

let app: Application
let site: Server
beforeAll(async () => {
  site = createServer((_request, response) => response.setHeader('content-type', 'text/html').end(SITE))
  await new Promise<void>((done) => site.listen(0, '127.0.0.1', done))
  app = await startApplication()
}, 180_000)
afterAll(async () => {
  await app.end()
  rmSync(app.folder, { recursive: true, force: true })
  site.close()
})

const open = (call: string) => app.page.evaluate(`__zvView.getState().${call}`)

test('a password is kept over a restart and signs in to a connected app', async () => {
  await open('goVault()')
  await app.page.getByLabel('Master password').fill('kiln and glaze')
  await app.page.getByLabel('Confirm').fill('kiln and glaze')
  await app.page.getByRole('button', { name: 'Create vault' }).click()
  await app.page.getByRole('button', { name: 'Add an entry' }).click()
  await app.page.getByLabel('Title').fill('Kiln portal')
  await app.page.getByLabel('Username / email').fill('ada')
  await app.page.getByLabel('Password', { exact: true }).fill('fire & clay')
  await app.page.getByRole('button', { name: 'Save' }).click()
  await app.page.getByText('Kiln portal').waitFor()
  const address = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  const appId = await app.page.evaluate(`(async () => {
    const [entry] = await api.vault.listEntries()
    return (await api.connectedApps.create({ title: 'Portal', url: '${address}', vaultEntryId: entry.id })).id
  })()`)

  await app.stop()
  app = await startApplication({ folder: app.folder })
  await open('goVault()')
  await app.page.getByPlaceholder('Master password').fill('kiln and glaze')
  await app.page.getByRole('button', { name: 'Unlock' }).click()
  await app.page.getByText('Kiln portal').waitFor()
  await open(`goConnectedApp('${appId}')`)
  // With the vault open, it signs in by itself.
  await app.page.getByText('· ada/fire & clay').waitFor()
})
