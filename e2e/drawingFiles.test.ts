// Files that come into a drawing, and what is copied from it into other editors and back.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

let application: Application
let page: Page
beforeAll(async () => {
  application = await startApplication()
  page = application.page
}, 120_000)
afterAll(() => application.end())

interface Stored {
  type: string
  name?: string
  children?: Stored[]
}
const objects = () =>
  page.evaluate(
    `api.documents.list().then(async (all) => (await api.documents.get(all.find(({ docType }) => docType === 'draw').id)).body.layers[0].objects)`,
  ) as Promise<Stored[]>
const canvas = () => page.getByRole('application', { name: 'Drawing' })

const ART = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><filter id="b"><feGaussianBlur stdDeviation="4"/></filter>
  <rect width="300" height="200" fill="#bae6fd"/><circle cx="80" cy="80" r="30" fill="#f59e0b" filter="url(#b)"/><text x="20" y="180">Sea</text>
  <script>document.title = 'taken'</script></svg>`

test('an SVG file comes in as objects, goes into a deck as a picture, and words of a document come back', async () => {
  await page.evaluate('__zvView.getState().goDraw()')
  await page.getByTestId('hub-size-landscape-1920').click()
  await canvas().evaluate((element, art) => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File([art], 'sea.svg', { type: 'image/svg+xml' }))
    const { x, y } = element.getBoundingClientRect()
    const told = { bubbles: true, cancelable: true, dataTransfer, clientX: x + 300, clientY: y + 200 }
    for (const name of ['dragover', 'drop']) element.dispatchEvent(new DragEvent(name, told))
  }, ART)
  const report = page.getByRole('dialog', { name: 'Import report' })
  await expect
    .poll(() => report.getByRole('listitem').allInnerTexts())
    .toEqual([
      'Imported 1 path, 1 text object and 1 image.',
      '1 filter was not editable here and was rasterised as an embedded image.',
      '1 script was removed; nothing in an imported file is ever run.',
    ])
  await report.getByRole('button', { name: 'OK' }).click()
  await expect
    .poll(objects)
    .toMatchObject([{ type: 'group', name: 'sea', children: [{ type: 'path' }, { type: 'image' }, { type: 'text' }] }])

  await canvas().focus()
  await page.keyboard.press('ControlOrMeta+c')
  await page.getByText('Copied 1 object.').waitFor()
  await page.evaluate(`api.documents.create({ docType: 'slides', title: 'Deck' }).then(({ id }) => __zvView.getState().goDocument(id))`)
  await page.getByRole('button', { name: 'New slide' }).waitFor()
  await page.keyboard.press('ControlOrMeta+v')
  await page.getByRole('textbox', { name: /alt/i }).or(page.locator('input[value="Picture from OmbrixDraw"]')).first().waitFor()

  await page.evaluate(`navigator.clipboard.writeText('Three small words')`)
  await page.getByRole('navigation', { name: 'Open items' }).getByRole('button', { name: 'Landscape', exact: true }).click()
  await canvas().focus()
  await page.keyboard.press('ControlOrMeta+v')
  await expect.poll(objects).toMatchObject([{ type: 'group' }, { type: 'text', text: 'Three small words' }])
})
