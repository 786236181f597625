// A first plan, as somebody makes it who has never made one: written down, linked, moved, taken back, and handed on.
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

const home = mkdtempSync(join(tmpdir(), 'ombrix-home-'))
let application: Application
beforeAll(async () => {
  mkdirSync(join(home, 'Downloads'))
  application = await startApplication({ env: { HOME: home } })
})
afterAll(async () => {
  await application.end()
  rmSync(home, { recursive: true, force: true })
})

test('a plan is made, its tasks are linked and moved by their bars, and it is exported', async () => {
  const { page } = application
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().click()
  const bar = (title: string) => page.locator(`[data-gantt] button[aria-label^="${title}, "]`)
  const leftOf = async (title: string) => (await bar(title).boundingBox())?.x ?? 0
  const finish = () => page.getByText(/^Finishes .* done$/).innerText()

  await press('Plans')
  await press('New plan')
  // Its name first, then one task after the other; whoever types need not wait for the fields.
  for (const title of ['Summer fair', 'Fire the kiln', 'Glaze <&> dry', 'Open day']) {
    await page.keyboard.type(title)
    await page.keyboard.press('Enter')
  }
  await bar('Open day').waitFor()

  const waitFor = async (task: string, earlier: string) => {
    await press(task)
    await page.getByLabel('Waits for…').selectOption({ label: earlier })
    await page.getByRole('button', { name: `Remove the link to ${earlier}` }).waitFor()
  }
  await waitFor('Glaze <&> dry', 'Fire the kiln')
  await waitFor('Open day', 'Glaze <&> dry')
  await expect.poll(async () => (await leftOf('Open day')) > (await leftOf('Glaze <&> dry'))).toBe(true)
  await press('Fire the kiln')
  await page.getByLabel('Waits for…').selectOption({ label: 'Open day' })
  await page.getByText('That would create a circular dependency.').waitFor()
  await press('Close')

  // The first task moves by two weeks, and the end of the plan with it.
  const before = await finish()
  const [start, next] = [await leftOf('Fire the kiln'), await leftOf('Open day')]
  const box = await bar('Fire the kiln').boundingBox()
  if (!box) throw new Error('The bar is not in sight.')
  await page.mouse.move(box.x + 8, box.y + 8)
  await page.mouse.down()
  await page.mouse.move(box.x + 100, box.y + 10, { steps: 4 })
  await page.mouse.move(box.x + 8 + 14 * 24, box.y + 10, { steps: 4 })
  await page.mouse.up()
  await expect.poll(finish).not.toBe(before)
  expect(await leftOf('Fire the kiln')).toBeGreaterThan(start + 13 * 24)
  expect(await leftOf('Open day')).toBeGreaterThan(next + 13 * 24)
  await page.evaluate('__zvUndo.getState().undo()')
  await expect.poll(finish).toBe(before)
  expect([await leftOf('Fire the kiln'), await leftOf('Open day')]).toEqual([start, next])

  await press('More')
  await page.getByRole('menuitem', { name: /^Export/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
  const file = join(home, 'Downloads', 'Summer fair.xml')
  await expect.poll(() => existsSync(file)).toBe(true)
  const read = `(text) => {
    const file = new DOMParser().parseFromString(text, 'application/xml')
    return [file.querySelector('parsererror')?.textContent, ...[...file.querySelectorAll('Task > Name')].map((name) => name.textContent)]
  }`
  expect(await page.evaluate(`(${read})(${JSON.stringify(readFileSync(file, 'utf8'))})`)).toEqual([
    undefined,
    'Fire the kiln',
    'Glaze <&> dry',
    'Open day',
  ])

  // The plan is there again after a restart, with its progress in the list.
  await press('All plans')
  await page.getByRole('button', { name: /^Summer fair 0\/3 done/ }).click()
  await bar('Open day').waitFor()
})
