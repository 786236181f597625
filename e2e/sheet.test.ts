// A sheet from the first click to the next day: typed, filled, sorted, filtered, formatted, changed in its rows, and found again as it was.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'
import { atRest } from './rest.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-sheet-'))
let application: Application
let page: Page
const start = async () => {
  application = await startApplication({ folder })
  page = application.page
}
beforeAll(start, 120_000)
afterAll(async () => {
  await application.end()
  rmSync(folder, { recursive: true, force: true })
})

const [HEAD, WIDTH, HEIGHT] = [44, 100, 24]
const pointOf = async (r: number, c: number) => {
  const box = await page.locator('[data-sheet-grid]').boundingBox()
  return [(box?.x ?? 0) + HEAD + c * WIDTH + WIDTH / 2, (box?.y ?? 0) + HEAD + r * HEIGHT + HEIGHT / 2] as const
}
const press = async (r: number, c: number) => page.mouse.click(...(await pointOf(r, c)))
async function drag(from: readonly [number, number], to: readonly [number, number]) {
  await page.mouse.move(...(await pointOf(...from)))
  await page.mouse.down()
  await page.mouse.move(...(await pointOf(...to)), { steps: 5 })
  await page.mouse.up()
}
/** Rows of cells as people type them: Tab between the cells, and on to the next row. */
async function typeRows(rows: readonly (readonly string[])[]) {
  for (const [r, row] of rows.entries()) {
    await press(r, 0)
    for (const text of row) {
      await page.keyboard.type(text)
      await page.keyboard.press('Tab')
    }
  }
}
/** What stands on the screen, read from the grid. */
const shown = (height: number, width: number) =>
  page.evaluate(
    ([rows = 0, columns = 0]) =>
      Array.from({ length: rows }, (_, r) =>
        Array.from({ length: columns }, (__, c) => document.querySelector(`[data-cell="${r} ${c}"]`)?.textContent ?? ''),
      ),
    [height, width],
  )
interface Stored {
  body: { sheets: { rows: string[][]; formats?: object; filters?: object }[] }
}
const stored = () =>
  page.evaluate(
    `api.documents.list().then(async (all) => (await api.documents.get(all.find(({ docType }) => docType === 'sheet').id)))`,
  ) as Promise<Stored>
const command = (name: string | RegExp) => page.getByTestId('sheet-ribbon').getByRole('button', { name }).first().click()

test('figures and formulas are typed, pointed at, filled and computed', async () => {
  await page.getByText('Cells', { exact: true }).first().click()
  await page.getByTestId('documents-new-sheet').click()
  await page.locator('[data-sheet-grid]').waitFor()
  // Once the sheet has its name, the next word is for the chosen cell.
  await page.getByTestId('document-title').fill('Stock')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Brushes')
  await page.keyboard.press('Enter')
  await expect.poll(() => shown(1, 1)).toEqual([['Brushes']])
  // A letter that fell on it by accident is taken back, and the words are there again.
  await page.keyboard.press('ArrowUp')
  for (const key of ['x', 'Control+z', 'Enter', 'Escape']) await page.keyboard.press(key)
  expect(await shown(1, 1)).toEqual([['Brushes']])
  await atRest(page)
  await typeRows([
    ['Pens', '3', '1.5'],
    ['Ink', '2', '12'],
    ['Clay', '10', '4'],
  ])
  await press(0, 3)
  await page.keyboard.type('=')
  await press(0, 1)
  await page.keyboard.type('*')
  await press(0, 2)
  await page.keyboard.press('Enter')
  await press(0, 3)
  const handle = await page.locator('[data-fill-handle]').boundingBox()
  // The first time it is called off.
  for (const key of ['Escape', 'Shift']) {
    await page.mouse.move((handle?.x ?? 0) + 4, (handle?.y ?? 0) + 4)
    await page.mouse.down()
    await page.mouse.move(...(await pointOf(2, 3)), { steps: 4 })
    await page.keyboard.press(key)
    await page.mouse.up()
    if (key === 'Escape') expect((await shown(2, 4))[1]?.[3]).toBe('')
  }
  await press(3, 3)
  await page.keyboard.type('=su')
  await page.getByRole('option', { name: /^SUM / }).waitFor()
  await page.keyboard.press('Tab')
  await page.keyboard.type('D1:D3)')
  await page.keyboard.press('Enter')
  expect(await shown(4, 4)).toEqual([
    ['Pens', '3', '1.5', '4.5'],
    ['Ink', '2', '12', '24'],
    ['Clay', '10', '4', '40'],
    ['', '', '', '68.5'],
  ])
})

test('rows and columns come and go without breaking a formula, and every step is undone', async () => {
  await page.mouse.click((await pointOf(1, 0))[0] - WIDTH / 2 - HEAD / 2, (await pointOf(1, 0))[1], { button: 'right' })
  await page.getByRole('menuitem', { name: 'Insert row above' }).click()
  await expect.poll(() => shown(5, 4).then((rows) => rows[4])).toEqual(['', '', '', '68.5'])
  await expect
    .poll(async () => (await stored()).body.sheets?.[0]?.rows.map((row) => row[3]).slice(0, 5))
    .toEqual(['=B1*C1', '', '=B3*C3', '=B4*C4', '=SUM(D1:D4)'])
  await typeRows([[], ['Wax', '1', '1']])
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await expect.poll(() => shown(4, 1)).toEqual([['Pens'], ['Ink'], ['Clay'], ['']])
  await page.keyboard.press('Control+Shift+z')
  await expect.poll(() => shown(3, 1)).toEqual([['Pens'], [''], ['Ink']])
  await page.keyboard.press('Control+z')
})

test('it is sorted, formatted, copied and filtered', async () => {
  await drag([0, 3], [3, 3])
  await page.getByLabel('Number format').selectOption({ label: 'Currency' })
  await page.keyboard.press('Control+b')
  await expect.poll(() => shown(4, 4).then((rows) => rows.map((row) => row[3]))).toEqual(['$4.50', '$24.00', '$40.00', '$68.50'])
  await drag([0, 0], [2, 0])
  await page.keyboard.press('Control+c')
  await press(5, 0)
  await page.keyboard.press('Control+v')
  await expect.poll(() => shown(8, 1).then((rows) => rows.slice(5).flat())).toEqual(['Pens', 'Ink', 'Clay'])
  await page.keyboard.press('Control+z')
  await press(0, 0)
  await page.getByTestId('sheet-ribbon-tab-data').click()
  await command(/Sort ascending/)
  await expect
    .poll(() => shown(3, 4))
    .toEqual([
      ['Clay', '10', '4', '$40.00'],
      ['Ink', '2', '12', '$24.00'],
      ['Pens', '3', '1.5', '$4.50'],
    ])
  // Who stands in the name of a column means that column, and takes back from there what was done.
  await press(2, 2)
  await page.getByLabel('Column A name').click()
  await page.getByLabel('Column B name').click()
  await command(/Sort descending/)
  await expect.poll(() => shown(3, 1)).toEqual([['Clay'], ['Pens'], ['Ink']])
  await page.keyboard.press('Control+z')
  await expect.poll(() => shown(3, 1)).toEqual([['Clay'], ['Ink'], ['Pens']])
  // A name may begin with the letter of its column.
  await page.keyboard.type('Bill')
  await expect.poll(() => page.getByLabel('Column B name').inputValue()).toBe('Bill')
  await page.keyboard.press('Tab')
  await page.keyboard.type('Sum')
  await expect.poll(() => page.getByLabel('Column C name').inputValue()).toBe('Sum')
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: /^C3\b/ }).waitFor()
  await press(0, 0)
  await page
    .getByTestId('sheet-rail')
    .getByRole('button', { name: /Bar chart/ })
    .first()
    .click()
  await page.locator('[data-chart-id] canvas').waitFor()
  await page.keyboard.press('Control+z')
  await page.locator('[data-chart-id]').waitFor({ state: 'detached' })
  await command(/filter/)
  await page.locator('[data-filter="0"]').click()
  await page.getByRole('dialog', { name: 'Filter this column' }).getByText('Ink').click()
  await page.keyboard.press('Escape')
  // The list lies over other cells, and chooses none of them.
  await page.getByRole('textbox', { name: /^A1\b/ }).waitFor()
  await expect.poll(() => page.locator('[data-cell="1 0"]').count()).toBe(0)
})

test('a list dragged from the computer onto a cell comes in there, and one step takes it back', async () => {
  // One row above is filtered out.
  const before = await shown(12, 4)
  const drop = async (name: string, text: string) => {
    const [clientX, clientY] = await pointOf(8, 1)
    await page.locator('[data-sheet-grid]').evaluate(
      (grid, given) => {
        const dataTransfer = new DataTransfer()
        dataTransfer.items.add(new File([given.text], given.name))
        const at = { bubbles: true, cancelable: true, clientX: given.clientX, clientY: given.clientY, dataTransfer }
        if (grid.dispatchEvent(new DragEvent('dragover', at))) throw new Error('The sheet does not take it.')
        grid.dispatchEvent(new DragEvent('drop', at))
      },
      { name, text, clientX, clientY },
    )
  }
  await drop('Glazes.csv', 'Glaze;Kilos\nCeladon;2.5\n"Iron; red";1')
  await expect
    .poll(async () => (await shown(12, 3)).slice(9, 12).map((row) => row.slice(1)))
    .toEqual([
      ['Glaze', 'Kilos'],
      ['Celadon', '2.5'],
      ['Iron; red', '1'],
    ])
  await press(0, 0)
  await page.keyboard.press('Control+z')
  await expect.poll(() => shown(12, 4)).toEqual(before)
  await drop('Kiln.mp3', 'x')
  await page.getByText('“Kiln.mp3” has no lines or tables that cells could hold.').waitFor()
})

test('the next day it is there as it was left, with what was being typed', async () => {
  await press(5, 0)
  // Whoever looks something up goes on in the same words.
  await page.keyboard.type('left in')
  await page.keyboard.press('Control+k')
  await page.getByRole('combobox', { name: 'Search or run a command' }).fill('kiln')
  await page.keyboard.press('Escape')
  await page.getByTestId('command-palette').waitFor({ state: 'detached' })
  await page.keyboard.type(' the middle')
  const before = await shown(12, 4)
  // To another screen, which ends the edit as leaving the window does.
  await page.evaluate('__zvView.getState().goHome()')
  await page.locator('[data-sheet-grid]').waitFor({ state: 'detached' })
  await expect.poll(async () => JSON.stringify((await stored()).body)).toContain('left in the middle')
  await application.stop()
  await start()
  const id = await page.evaluate(`api.documents.list().then((all) => all.find(({ docType }) => docType === 'sheet').id)`)
  await page.evaluate(`__zvView.getState().goDocument('${id}')`)
  await page.locator('[data-cell="0 0"]').waitFor()
  const after = await shown(12, 4)
  expect(after.flat()).toContain('left in the middle')
  expect(after.map((row) => row.map((text) => (text === 'left in the middle' ? '' : text)))).toEqual(before)
  expect(await page.locator('[data-cell="0 3"]').evaluate((cell) => getComputedStyle(cell).fontWeight)).toBe('650')
}, 120_000)
