import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

let app: Application
beforeAll(async () => {
  app = await startApplication()
}, 180_000)
afterAll(async () => {
  await app.end()
  rmSync(app.folder, { recursive: true, force: true })
})

const open = (call: string) => app.page.evaluate(`__zvView.getState().${call}`)

test('a form’s answer becomes a row and starts a flow, which is there after a restart', async () => {
  await open('goFlows()')
  await app.page.getByRole('button', { name: 'New flow' }).first().click()
  const flow = app.page.getByTestId('flow-editor')
  await flow.getByLabel('Flow title').fill('Thank a new booking')
  await flow.getByLabel('When').selectOption('row-added')
  await flow.getByRole('button', { name: 'Desk', exact: true }).click()
  await flow.getByLabel('Title', { exact: true }).fill('Prepare a wheel')

  // Left while the last words are still on their way.
  await open('goForms()')
  await app.page.getByRole('button', { name: 'New form' }).first().click()
  const form = app.page.getByTestId('form-editor')
  // Its name is marked, so it can be typed at once.
  await expect.poll(() => app.page.evaluate('document.activeElement.value')).toBe('New form')
  await app.page.keyboard.type('Bookings')
  await form.getByRole('heading', { name: 'Bookings' }).waitFor()
  await form.getByRole('tab', { name: 'Fill' }).click()
  await form.getByRole('textbox', { name: 'Name' }).fill('Nora Bell')
  await form.getByRole('button', { name: 'Submit' }).click()
  await form.getByText('Response saved').waitFor()
  await form.getByRole('tab', { name: 'Responses (1)' }).click()
  await form.getByRole('cell', { name: 'Nora Bell' }).waitFor()
  await expect
    .poll(() => app.page.evaluate(`api.nodes.list().then((nodes) => nodes.map((node) => node.title))`))
    .toContain('Prepare a wheel')

  // Half an agreement, cut off by a crash; what was typed is stored after three seconds at the latest.
  await open('goSign()')
  await app.page.getByRole('button', { name: 'New agreement' }).click()
  await app.page.getByPlaceholder('What is being agreed…').fill('We share the wh')
  // The core keeps a copy of the page's storage, since the browser writes its own only now and then.
  await expect.poll(() => readFileSync(join(app.folder, 'window-storage.json'), 'utf8')).toContain('We share the wh')
  await app.stop('SIGKILL')
  app = await startApplication({ folder: app.folder })
  await open('goSign()')
  await app.page.getByRole('button', { name: 'New agreement' }).click()
  await expect.poll(() => app.page.getByPlaceholder('What is being agreed…').inputValue()).toBe('We share the wh')
  await app.page.getByRole('button', { name: 'Cancel' }).click()
  await app.page.getByRole('button', { name: 'Discard' }).click()
  await open('goFlows()')
  await app.page.getByRole('button', { name: /^Thank a new booking 1 step/ }).click()
  await app.page.getByText('Created desk "Prepare a wheel".').waitFor()
})

test('two people sign in turn, and the certificate holds', async () => {
  await open('goSign()')
  await app.page.getByRole('button', { name: 'New agreement' }).click()
  await app.page.getByPlaceholder('Agreement title').fill('Kiln rules')
  await app.page.getByPlaceholder('What is being agreed…').fill('We share the kiln.')
  await app.page.getByPlaceholder(/^Signers/).fill('Ann, Bo')
  await app.page.getByRole('button', { name: 'Create draft' }).click()
  const agreement = app.page.getByTestId('agreement')
  await agreement.getByLabel('Agreement text').fill('We share the kiln and its costs.')
  await agreement.getByRole('button', { name: 'Send' }).click()
  await agreement.getByText('We share the kiln and its costs.').waitFor()
  for (const name of ['Ann', 'Bo']) {
    const panel = agreement.getByRole('region', { name: `Sign as ${name}` })
    await panel.getByRole('button', { name: 'Sign & continue' }).click()
  }
  await agreement.getByText('text and signatures are unchanged').waitFor()
})
