import { rmSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

let app: Application
beforeAll(async () => {
  app = await startApplication()
})
afterAll(async () => {
  await app.end()
  rmSync(app.folder, { recursive: true, force: true })
})

const openCalendar = () => app.page.evaluate('__zvView.getState().goCalendar()')
/** None of its days is over: what was booked on one would be asked about at the next start. */
async function openNextWeek(): Promise<void> {
  await openCalendar()
  await app.page.getByRole('button', { name: 'Next week' }).click()
}
const block = (title: string) => app.page.locator('[data-block]', { hasText: title })

/** The point of a time in a column of the week. */
async function at(column: number, hour: number): Promise<{ x: number; y: number }> {
  const day = app.page.locator('[data-day]').nth(column)
  const { x, y, width, height } = (await day.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  return { x: x + width * 0.3, y: y + (height * hour) / 24 }
}
async function drag(from: { x: number; y: number }, to: { x: number; y: number }): Promise<void> {
  const { mouse } = app.page
  await mouse.move(from.x, from.y)
  await mouse.down()
  await mouse.move((from.x + to.x) / 2, (from.y + to.y) / 2)
  await mouse.move(to.x, to.y)
  await mouse.up()
}
/** Of the days on the screen. */
const times = (title: string) =>
  app.page.evaluate<string[]>(
    `__zvTimeBlocks.getState().blocks.filter((one) => one.title === '${title}' && document.querySelector('[data-block="' + one.id + '"]')).map((one) =>
      new Date(one.startMs).toLocaleString('en-GB', { weekday: 'short', hour: '2-digit', minute: '2-digit' }) + ' ' + one.durationMin)`,
  )

test('a week is booked by hand and still there after a restart', async () => {
  const { page } = app
  await openNextWeek()
  await page.locator('[data-day]').first().waitFor()
  await page.evaluate(`document.querySelector('[data-day]').closest('[tabindex]').scrollTop = 8 * 48`)

  await drag(await at(1, 10), await at(1, 11.5))
  await page.getByLabel('Title').fill('Pottery')
  await page.getByLabel('Repeat').selectOption('weekly')
  await page.keyboard.press('Enter')
  await block('Pottery').waitFor()
  expect(await times('Pottery')).toEqual(['Tue 10:00 90'])

  // Held in the middle, it moves to the next day and an hour later; at its lower edge it grows.
  await drag(await at(1, 10.6), await at(2, 11.6))
  await expect.poll(() => times('Pottery')).toEqual(['Wed 11:00 90'])
  const box = await block('Pottery').boundingBox()
  const edge = { x: (box?.x ?? 0) + 20, y: (box?.y ?? 0) + (box?.height ?? 0) - 2 }
  await drag(edge, { x: edge.x, y: edge.y + 24 })
  await expect.poll(() => times('Pottery')).toEqual(['Wed 11:00 120'])

  await page.getByRole('button', { name: 'Next week' }).click()
  await expect.poll(() => times('Pottery')).toEqual(['Tue 10:00 90'])
  // Whoever comes back finds the same week.
  await page.evaluate('__zvView.getState().goHome()')
  await block('Pottery').waitFor({ state: 'detached' })
  await page.evaluate('__zvView.getState().back()')
  await expect.poll(() => times('Pottery')).toEqual(['Tue 10:00 90'])

  await app.stop()
  app = await startApplication({ folder: app.folder })
  await openNextWeek()
  await block('Pottery').waitFor()
  expect(await times('Pottery')).toEqual(['Wed 11:00 120'])
})

test('the end of a night is moved where it lies, and time without a task is taken off the calendar too', async () => {
  const { page } = app
  await openNextWeek()
  await page.evaluate(`__zvTimeBlocks.getState().create({
    title: 'Kiln', startMs: Number(document.querySelector('[data-day]').dataset.day) + 23 * 3_600_000, durationMin: 180 })`)
  await block('Kiln').nth(1).waitFor()
  await page.evaluate(`document.querySelector('[data-day]').closest('[tabindex]').scrollTop = 0`)
  // What it is moved by comes with the pointer.
  await block('Kiln').nth(1).hover()
  await page.locator('[data-block] [data-tip="Drag to change the end time"]').waitFor()
  const box = await block('Kiln').nth(1).boundingBox()
  const end = { x: (box?.x ?? 0) + 20, y: (box?.y ?? 0) + (box?.height ?? 0) - 2 }
  await drag(end, { x: end.x, y: end.y + 48 })
  await expect.poll(() => times('Kiln')).toEqual(['Mon 23:00 240'])

  await page.evaluate(`document.querySelector('[data-day]').closest('[tabindex]').scrollTop = 24 * 48`)
  const rail = await page.locator('[data-backlog]').boundingBox()
  await drag(await at(0, 23.3), { x: (rail?.x ?? 0) + 100, y: (rail?.y ?? 0) + 300 })
  await block('Kiln').first().waitFor({ state: 'detached' })
  await page.getByTestId('undo-toast-undo').click()
  await block('Kiln').first().waitFor()
})

test('words become a plan, and one undo takes it back', async () => {
  const { page } = app
  await openCalendar()
  await page.getByLabel('What do you want to work on?').fill('write the report tomorrow morning')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Add “Write the report” and plan it' }).click()
  await page.getByRole('button', { name: 'Book 1 block' }).click()
  await block('Write the report').waitFor()
  await page.getByTestId('undo-toast-undo').click()
  await block('Write the report').waitFor({ state: 'detached' })
})

test('an evening that is pressed in the month is in sight', async () => {
  const { page } = app
  await openCalendar()
  await page.evaluate(`__zvTimeBlocks.getState().create({ title: 'Choir', startMs: new Date().setHours(21, 30, 0, 0), durationMin: 60 })`)
  await page.getByRole('radio', { name: 'Month' }).click()
  await page.getByRole('button', { name: 'Choir' }).click()
  await block('Choir').waitFor()
  const isSeen = `(() => {
    const { x, y } = document.querySelector('[data-block]').getBoundingClientRect()
    return !!document.elementFromPoint(x + 9, y + 9)?.closest('[data-block]')
  })()`
  await expect.poll(() => page.evaluate(isSeen)).toBe(true)
  // Many press twice: the second press books no hour of the day that has opened under it.
  await page.getByRole('radio', { name: 'Month' }).click()
  await page
    .getByRole('button', { name: /^Open Wednesday/ })
    .nth(2)
    .dblclick()
  await page.getByRole('heading', { name: /^Wednesday/ }).waitFor()
  expect(await page.getByRole('dialog').count()).toBe(0)
})
