// A newsletter made by hand from a pasted text: laid out in columns, written on, around a picture, with notes and page numbers, taken
// back, found again, and printed as it was shown.
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DesignBody } from '../shared/design/types.ts'
import { pdfPages, pdfText } from '../worker/documents/pdf.ts'
import { type Application, startApplication } from './application.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-design-'))
const home = join(folder, 'home')
let application: Application
let page: Page
const start = async () => {
  application = await startApplication({ folder, env: { HOME: home } })
  page = application.page
}
beforeAll(async () => {
  mkdirSync(join(home, 'Downloads'), { recursive: true })
  await start()
}, 120_000)
afterAll(async () => {
  await application.end()
  rmSync(folder, { recursive: true, force: true })
})

const evenings = Array.from(
  { length: 22 },
  (_, at) =>
    `${at % 4 ? '' : `## Evening ${at / 4 + 1}\n\n`}You start with a ball of clay the size of an orange and end with a shelf of your own. By evening number ${at + 1} the wall of a cup stands up by itself, and that is a feeling you take home. We are six at a time.`,
)
const TEXT = [
  'The kiln letter',
  'News from the pottery, in summer',
  '## A new wheel',
  'We bought a second wheel this spring, and it has not stood still since.[^1] Six people can throw at once now.',
  '- Ash gives the greens\n- Copper turns red',
  ...evenings,
  '[^1]: Paid for by the cups you bought in December.',
].join('\n\n')

const stored = () =>
  page.evaluate(
    `api.documents.list().then(async (all) => (await api.documents.get(all.find(({ docType }) => docType === 'design').id)).body)`,
  ) as Promise<DesignBody>
const linesOf = ({ pages }: Pick<DesignBody, 'pages'>) =>
  pages.map(({ elements }) =>
    elements.flatMap((element) => ('flowLines' in element ? (element.flowLines ?? []).map(({ text }) => text) : [])),
  )
const pastes = (fill: string) =>
  page.evaluate(`(async () => {
    const data = new DataTransfer()
    ${fill}
    document.activeElement.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true }))
  })()`)
const at = async (x: number, y: number) => {
  const box = await page.locator('[data-slide-canvas]').boundingBox()
  const scale = (box?.width ?? 0) / 794
  return [(box?.x ?? 0) + x * scale, (box?.y ?? 0) + y * scale] as const
}
const rail = () => page.getByTestId('design-pages')

test('a pasted text runs through columns and pages, and is written on where it stands', async () => {
  await page.getByText('Design', { exact: true }).first().click()
  await page.getByTestId('hub-size-a4-portrait').click()
  await page.getByTestId('design-rail-panel-layout').click()
  await page.getByLabel('Cols').fill('2')
  await page.keyboard.press('Enter')
  await page.getByTestId('design-panel-layout-close').click()
  await page.getByTestId('design-stage').focus()
  await pastes(`data.setData('text/plain', ${JSON.stringify(TEXT)})`)
  await page.getByText(/^Your text runs through \d frames on 2 pages/).waitFor()
  await page.mouse.dblclick(...(await at(250, 330)))
  await page.getByTestId('design-caret').waitFor()
  // Two presses on its words choose one.
  await page.mouse.dblclick(...(await at(250, 330)))
  await page.getByTestId('design-marked').waitFor()
  await page.keyboard.press('End')
  await page.keyboard.type(' It hums.')
  await page.keyboard.press('Enter')
  await page.keyboard.type('How it came')
  await page.keyboard.press('Control+Alt+2')
  await page.keyboard.press('Escape')
  await expect
    .poll(async () => Object.values((await stored()).stories ?? {})[0]?.blocks.slice(3, 5))
    .toEqual([
      { kind: 'paragraph', text: expect.stringMatching(/at once now\. It hums\.$/) },
      { kind: 'heading', level: 2, text: 'How it came' },
    ])
})

test('text keeps clear of a picture, and every page has its number', async () => {
  await page.getByTestId('design-stage').focus()
  const before = linesOf(await stored())
  await pastes(`
    const canvas = new OffscreenCanvas(300, 200)
    canvas.getContext('2d').fillRect(0, 0, 300, 200)
    data.items.add(new File([await canvas.convertToBlob()], 'pot.png', { type: 'image/png' }))`)
  await page.getByTestId('design-wrap-around').click()
  await expect.poll(async () => linesOf(await stored())[0]).not.toEqual(before[0])
  await page.getByRole('tab', { name: 'Page', exact: true }).click()
  await page.getByTestId('design-bar-edit-master').click()
  await page.getByTestId('design-bar-insert-page-number').click()
  await page.getByRole('button', { name: 'Done', exact: true }).click()
  await rail().getByRole('button', { name: 'Page 2', exact: true }).click()
  await expect.poll(() => page.locator('[data-slide-canvas]').innerText()).toMatch(/(^|\n)2(\n|$)/)

  // A note, from beside the page.
  await page.getByTestId('design-pane-open-story').click()
  const source = page.getByTestId('design-story-source')
  await source.evaluate((field: HTMLTextAreaElement) => {
    const end = field.value.indexOf('Copper turns red') + 'Copper turns red'.length
    field.setSelectionRange(end, end)
  })
  await page.getByRole('button', { name: 'Add a footnote' }).click()
  await expect.poll(() => source.inputValue()).toMatch(/\[\^2\]: $/)
  await page.keyboard.type('Without air.')
  await expect.poll(async () => linesOf(await stored()).flat()).toContain('² Without air.')
  await page.getByRole('button', { name: 'Done', exact: true }).click()
})

test('every step is taken back and done again', async () => {
  const made = await stored()
  await page.getByTestId('design-stage').focus()
  while (await page.getByTestId('design-bar-undo').isEnabled()) await page.keyboard.press('Control+z')
  await expect.poll(async () => linesOf(await stored()).flat()).toEqual([])
  while (await page.getByTestId('design-bar-redo').isEnabled()) await page.keyboard.press('Control+Shift+z')
  await expect.poll(async () => linesOf(await stored())).toEqual(linesOf(made))
})

test('the next day it is there as it was, and prints as it is shown', async () => {
  const before = await stored()
  await application.stop()
  await start()
  const id = await page.evaluate(`api.documents.list().then((all) => all.find(({ docType }) => docType === 'design').id)`)
  await page.evaluate(`__zvView.getState().goDocument('${id}')`)
  await page.getByTestId('design-stage').waitFor()
  const picker = page.getByTestId('file-picker')
  const save = async (name: string) => {
    await picker.getByRole('textbox').last().fill(name)
    await picker.getByRole('button', { name: 'Save', exact: true }).click()
    await page.getByText(new RegExp(`^Saved .*${name}$`)).waitFor()
    return readFileSync(join(home, 'Downloads', name))
  }
  await page.locator('[data-menu="file"]').click()
  await page.getByRole('menuitem', { name: 'Download' }).click()
  await page.getByRole('menuitem', { name: 'PDF document' }).click()
  const pdf = await save('letter.pdf')
  expect((await pdfPages(pdf)).map(({ width }) => Math.round(width))).toEqual([596, 596, 596, 596])
  const words = (text: string) => text.split(/\s+/).filter(Boolean).sort()
  const shown = linesOf(before).flat().join(' ')
  // Signs of lists and the four page numbers are no lines of the story.
  expect(words(await pdfText(pdf))).toEqual(words(`${shown} • • 1 2 3 4`))
  expect(linesOf(await stored())).toEqual(linesOf(before))

  await page.locator('[data-menu="tools"]').click()
  await page.getByRole('menuitem', { name: /^Print PDF/ }).click()
  const press = Buffer.from(await save('press.pdf')).toString('latin1')
  // The whole publication, not the page that is open.
  expect(press.match(/\/TrimBox \[/g)).toHaveLength(4)
}, 120_000)
