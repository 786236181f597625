// Home as a new user meets it, and as they find it again the next day.
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'
import { atRest } from './rest.ts'

let application: Application
const inPage = <T>(code: string) => application.page.evaluate(code) as Promise<T>
beforeAll(async () => {
  application = await startApplication()
})
afterAll(() => application.end())

test('from the first step to a home of one’s own, which outlives a restart', async () => {
  const { page, folder } = application
  await inPage(`void __zvView.getState().goHome()`)
  await page.getByRole('button', { name: 'Make your first desk' }).click()
  await page.getByTestId('node-details').getByRole('textbox').first().fill('Studio opening')
  await page.keyboard.press('Enter')
  await expect.poll(() => inPage(`__zvView.getState().view.kind`)).toBe('task')
  const desk = await inPage<string>(`__zvView.getState().view.taskId`)
  await inPage(`void __zvView.getState().goHome()`)
  await page.getByTestId('home-grid').waitFor()

  await page.getByRole('button', { name: 'Arrange' }).click()
  await page.getByRole('button', { name: 'Add widget' }).click()
  await page.getByRole('button', { name: /^Pinned desk/ }).click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /Studio opening/ })
    .click()
  await page.getByRole('button', { name: 'Add widget' }).last().click()
  const card = page.getByTestId('home-card-pinned-desk')
  await card.waitFor()
  await atRest(page)

  const before = await card.boundingBox()
  if (!before) throw new Error('The card has no place.')
  await page.mouse.move(before.x + 40, before.y + 60)
  await page.mouse.down()
  await page.mouse.move(before.x + 60, before.y - 250, { steps: 6 })
  await page.mouse.up()
  const order = `JSON.parse(localStorage.getItem('ombrix.home.home')).widgets.map(({ widget }) => widget)`
  const arranged = await inPage<string[]>(order)
  expect(arranged.indexOf('pinned-desk')).toBeLessThan(arranged.length - 1)

  await application.stop()
  application = await startApplication({ folder })
  await inPage(`void __zvView.getState().goHome()`)
  await application.page.getByTestId('home-card-pinned-desk').getByText('Studio opening').click()
  expect(await inPage(`__zvView.getState().view`)).toEqual({ kind: 'task', taskId: desk })
  await inPage(`void __zvView.getState().goHome()`)
  expect(await inPage(order)).toEqual(arranged)

  const box = application.page.getByTestId('home-start').getByRole('combobox')
  await box.fill('@studio')
  await box.press('Enter')
  expect(await inPage(`__zvView.getState().view`)).toEqual({ kind: 'task', taskId: desk })
})

test('the window opens with a picture of home that holds none of the user’s words, and home takes its place', async () => {
  const { folder, page } = application
  const file = join(folder, 'opening-picture.json')
  await inPage(`void __zvView.getState().goHome()`)
  await page.getByTestId('home-start').getByRole('combobox').fill('')
  await page.mouse.move(700, 4)
  await inPage('document.activeElement.blur()')
  await expect.poll(() => existsSync(file), { timeout: 60_000 }).toBe(true)
  const { data } = JSON.parse(readFileSync(file, 'utf8')) as { data: string }
  /** How much the brightest and the darkest point differ where an element stands. */
  const contrastAt = (element: string) => `(async () => {
    const bytes = Uint8Array.from(atob('${data}'), (sign) => sign.charCodeAt(0))
    const picture = await createImageBitmap(new Blob([bytes], { type: 'image/webp' }))
    const paint = new OffscreenCanvas(picture.width, picture.height).getContext('2d')
    paint.drawImage(picture, 0, 0)
    const { x, y, width, height } = document.querySelector('${element}').getBoundingClientRect()
    const reds = paint.getImageData(x, y, width, height).data.filter((_, at) => at % 4 === 0)
    return Math.max(...reds) - Math.min(...reds)
  })()`
  expect(await inPage(contrastAt('[data-testid=home] h1'))).toBeLessThan(20)
  expect(await inPage(contrastAt('[data-testid=palette-field]'))).toBeGreaterThan(60)

  await application.stop()
  application = await startApplication({ folder })
  const pictured = await inPage(`new Promise((done) => {
    new PerformanceObserver((list) => done(list.getEntries()[0].identifier)).observe({ type: 'element', buffered: true })
  })`)
  expect(pictured).toBe('opening')
  await application.page.getByTestId('home-grid').waitFor()
  await application.page.locator('#opening').waitFor({ state: 'detached' })
})
