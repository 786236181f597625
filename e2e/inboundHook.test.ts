// What other services post to a desk arrives, whatever is on the screen, and also while the application is closed.
import { rmSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startServices, type TestServices } from '../service/test/services.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'
import { logIn } from './people.ts'

let services: TestServices
let keyring: Keyring | null
let app: Application
let env: Record<string, string>
let email = ''
beforeAll(async () => {
  ;[services, keyring] = await Promise.all([startServices(), startKeyring()])
  if (!keyring) return
  env = { ...keyring.env, OMBRI_E2E_REQUIRE_ACCOUNT: '1', ZV_SIGNAL_URL: services.first.url }
  app = await startApplication({ env })
  email = (await services.signUp()).email
  await logIn(app.page, email)
}, 240_000)
afterAll(async () => {
  await app?.end()
  if (app) rmSync(app.folder, { recursive: true, force: true })
  keyring?.end()
  await services?.stop()
})

const inPage = <T>(code: string) => app.page.evaluate(code) as Promise<T>

test('an order that is posted while its desk is closed, or all is closed, stands on the desk and runs its wires', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const [desk, hook, note] = await inPage<string[]>(`(async () => {
    const desk = await api.nodes.create({ kind: 'task', title: 'Orders' })
    const hook = await api.widgets.create({ taskId: desk.id, kind: 'inbound-hook', content: '', x: 40, y: 40, width: 420, height: 420 })
    const note = await api.widgets.create({ taskId: desk.id, kind: 'note', content: '', x: 500, y: 40, width: 300, height: 200 })
    const wire = await api.widgetLinks.create(hook.id, note.id, desk.id, 'mirror')
    await api.widgetLinks.update(wire.id, { enabled: true })
    await __zvNodes.getState().refresh()
    __zvView.getState().goTask(desk.id)
    return [desk.id, hook.id, note.id]
  })()`)
  const content = (id = '') => inPage<string>(`api.widgets.get('${id}').then(({ content }) => content)`)
  const field = app.page.getByRole('textbox', { name: 'Address', exact: true })
  await expect.poll(() => field.inputValue()).toContain('/hook/')
  const address = await field.inputValue()
  const post = async (body: string) => expect((await fetch(address, { method: 'POST', body })).status).toBe(202)

  await inPage('void __zvView.getState().goHome()')
  await post('Order 17 is paid')
  await expect.poll(() => content(hook)).toContain('Order 17 is paid')
  await expect.poll(() => content(note)).toBe('Order 17 is paid')

  await app.stop()
  await post('Order 18 is paid')
  await post('Order 19 is paid')
  app = await startApplication({ env, folder: app.folder })
  await logIn(app.page, email)
  await inPage(`void __zvView.getState().goTask('${desk}')`)
  await app.page.getByText('Order 19 is paid').first().waitFor()
  await app.page.getByText('Earlier (2)').click()
  await app.page.getByText('Order 18 is paid').waitFor()
}, 180_000)
