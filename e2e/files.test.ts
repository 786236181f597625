// Files of the computer come in, are sorted, tagged and found, lie on a desk, and come back from the Trash.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import axe from 'axe-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

let application: Application
const home = mkdtempSync(join(tmpdir(), 'ombrix-home-'))
beforeAll(async () => {
  mkdirSync(join(home, 'Kiln plans'))
  writeFileSync(join(home, 'Kiln plans', 'floor.txt'), 'Two doors')
  writeFileSync(join(home, 'Invoice April.txt'), 'Glaze, twelve litres')
  writeFileSync(join(home, 'people.csv'), 'Name,Age\nAnn,31\n')
  application = await startApplication({ env: { HOME: home } })
})
afterAll(async () => {
  await application.end()
  rmSync(home, { recursive: true, force: true })
})

test('a file is picked, sorted into a folder, tagged, found, put on a desk, thrown away and brought back', async () => {
  const { page } = application
  const press = (name: string | RegExp, role: 'button' | 'menuitem' = 'button') =>
    page.getByRole(role, { name, exact: true }).first().click()
  const row = (name: string) => page.getByRole('row', { name: new RegExp(name) })
  const chooseOn = async (name: string, action: string) => {
    await row(name).click({ button: 'right' })
    await press(action, 'menuitem')
  }
  await page.evaluate('__zvView.getState().goFiles()')

  const picker = page.getByTestId('file-picker')
  await press('Add files')
  await picker.getByRole('button', { name: 'Home', exact: true }).click()
  await picker.getByRole('button', { name: /Invoice April/ }).click()
  await picker.getByRole('button', { name: /people/ }).click({ modifiers: ['Control'] })
  await picker.getByRole('button', { name: 'Open', exact: true }).click()
  await row('people.csv').waitFor()

  // A whole folder comes from where it lies, dropped like any file, also beside the list.
  const browser = await page.context().newCDPSession(page)
  const data = { items: [], files: [join(home, 'Kiln plans')], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await browser.send('Input.dispatchDragEvent', { type, x: 600, y: 85, data })
  await row('Kiln plans').dblclick()
  await row('floor.txt').waitFor()
  await page.getByLabel('Folders').getByRole('button', { name: 'Files' }).click()

  await press('New folder')
  await page.getByLabel('New name for New folder').fill('Money')
  await page.keyboard.press('Enter')
  await row('Invoice April').dragTo(row('Money'))
  await expect.poll(() => row('Invoice April').count()).toBe(0)
  await page.keyboard.press('Control+z')
  await row('Invoice April').waitFor()
  await page.keyboard.press('Control+Shift+z')
  await row('Money').dblclick()

  await chooseOn('Invoice April', 'Tags…')
  await page.getByLabel('Add a tag').fill('tax')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Remove tax' }).waitFor()
  await press('Done')
  await page.getByLabel('Folders').getByRole('button', { name: 'Files' }).click()
  await page.getByRole('button', { name: /^tax/ }).click()
  await expect.poll(() => page.getByRole('row').count()).toBe(2)
  await page.getByRole('button', { name: /^tax/ }).click()
  await page.getByLabel('Search Files').fill('invo')
  await row('Invoice April').waitFor()

  // What stands in a file is found as well, and shown where the file lies.
  await expect.poll(() => page.evaluate(`api.search.query('litres').then((hits) => hits.length)`)).toBe(1)
  await page.getByLabel('Search Files').fill('litres')
  await press('Search inside files')
  await page.getByRole('option', { name: /Invoice April/ }).click()
  await page.getByLabel('Folders').getByRole('button', { name: 'Money' }).waitFor()
  await row('Invoice April').waitFor()
  await page.getByLabel('Folders').getByRole('button', { name: 'Files' }).click()

  await page.evaluate(axe.source)
  const faults = await page.evaluate(
    `axe.run('main').then(({ violations }) => violations.map(({ id, nodes }) => id + ' ' + nodes.map(({ html }) => html.slice(0, 200)).join(' | ')))`,
  )
  expect(faults).toEqual([])

  // Beside a desk, the same files are carried onto it.
  await page.evaluate(`api.nodes.create({ kind: 'task', title: 'Kiln' }).then(({ id }) => __zvView.getState().goTask(id))`)
  await press('Files')
  await row('people.csv').waitFor()
  const canvas = page.locator('main')
  await row('people.csv').dragTo(canvas, { targetPosition: { x: 900, y: 300 } })
  const widgets = () => page.evaluate('__zvWidgets.getState().widgets.map(({ kind, title }) => [kind, title])')
  await expect.poll(widgets).toEqual([['file', 'people.csv']])
  await page.keyboard.press('Control+z')
  await expect.poll(widgets).toEqual([])
  await page.keyboard.press('Control+Shift+z')
  await expect.poll(widgets).toEqual([['file', 'people.csv']])

  await chooseOn('people.csv', 'Move to Trash')
  await expect.poll(() => row('people.csv').count()).toBe(0)
  await page.evaluate('__zvView.getState().goFiles()')
  await page.getByRole('main').getByRole('button', { name: 'Trash', exact: true }).click()
  await press('Restore')
  await press('Back to Files')
  await row('people.csv').waitFor()

  // A folder that is made from the Trash, or while only one type is shown, is seen and takes its name.
  await page.getByLabel('Show only one type').selectOption({ label: 'Imported files' })
  await page.getByRole('main').getByRole('button', { name: 'Trash', exact: true }).click()
  await press('New folder')
  await page.getByLabel('New name for New folder').waitFor()
})
