// A script works on the open sheet from its own process: what it changes is one step, and one without an end is stopped.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

let application: Application
beforeAll(async () => {
  application = await startApplication()
}, 120_000)
afterAll(() => application.end())

test('a macro fills the sheet, and one that never ends leaves it alone', async () => {
  const { page } = application
  await page.getByText('Cells', { exact: true }).first().click()
  await page.getByTestId('documents-new-sheet').click()
  await page.locator('[data-sheet-grid]').waitFor()
  await page
    .getByTestId('sheet-rail')
    .getByRole('button', { name: /Macros/ })
    .first()
    .click()
  const dialog = page.getByRole('dialog', { name: 'Macros' })
  const run = async (script: string) => {
    await dialog.getByLabel('Script').fill(script)
    await dialog.getByRole('button', { name: 'Run macro' }).click()
  }
  const cell = () => page.evaluate(`document.querySelector('[data-cell="1 1"]')?.textContent ?? ''`)

  await run('function main(sheet) { sheet.setRange(0, 0, [[2, 3], ["", "=A1*B1"]]); sheet.log("done", sheet.getValue(1, 1)) }')
  await dialog.getByText('done =A1*B1').waitFor()
  await expect.poll(cell).toBe('6')
  await run('sheet.clear(); for (;;);')
  await dialog.getByRole('alert').getByText('longer than 3 seconds').waitFor()
  expect(await cell()).toBe('6')
  await dialog.getByRole('button', { name: 'Close' }).last().click()
  await page.keyboard.press('Control+z')
  await expect.poll(cell).toBe('')
})
