// A document leaves as a Word file and as a PDF, and what went to Word comes back.
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { drawPdf, pdfPages, pdfText, pdfWords } from '../worker/documents/pdf.ts'
import { type Application, startApplication } from './application.ts'

let application: Application
const home = mkdtempSync(join(tmpdir(), 'ombrix-home-'))
beforeAll(async () => {
  application = await startApplication({ env: { HOME: home } })
})
afterAll(async () => {
  await application.end()
  rmSync(home, { recursive: true, force: true })
})

const text = (words: string) => ({ type: 'paragraph', content: [{ type: 'text', text: words }] })
const item = (words: string) => ({ type: 'listItem', content: [text(words)] })
const row = (type: string, ...cells: string[]) => ({ type: 'tableRow', content: cells.map((words) => ({ type, content: [text(words)] })) })
const body = {
  headingStyles: {},
  page: { size: 'a4', orientation: 'landscape', margin: { top: 1, right: 0.5, bottom: 1, left: 0.5 }, footer: { text: 'Draft' } },
  doc: {
    type: 'doc',
    content: [
      { type: 'heading', attrs: { level: 1 }, content: [{ type: 'text', text: 'Opening day' }] },
      { type: 'orderedList', content: [item('Light the kiln'), item('Open the doors')] },
      { type: 'taskList', content: [{ type: 'taskItem', attrs: { checked: true }, content: [text('Order bread')] }] },
      { type: 'table', content: [row('tableHeader', 'Item', 'Cost'), row('tableCell', 'Bricks', '£ 640')] },
    ],
  },
}

const open = async (draft: object) => {
  const show = '({ id }) => { __zvView.getState().goDocument(id); return id }'
  const id = await application.page.evaluate(`api.documents.create(${JSON.stringify(draft)}).then(${show})`)
  await application.page.getByTestId('doc-text').waitFor()
  return id
}
const save = async (kind: string, name: string) => {
  const { page } = application
  const picker = page.getByTestId('file-picker')
  await page.getByRole('menuitem', { name: 'File', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Download' }).click()
  await page.getByRole('menuitem', { name: kind }).click()
  await picker.getByRole('textbox').last().fill(name)
  await picker.getByRole('textbox').last().press('Enter')
  await page.getByText(new RegExp(`^Saved .*${name}$`)).waitFor()
  return readFileSync(join(home, 'Downloads', name))
}

test('a document goes to Word and PDF, and comes back from Word', async () => {
  const { page } = application
  const picker = page.getByTestId('file-picker')
  const note = (words: string) => ({
    type: 'paragraph',
    content: [...text(words).content, { type: 'footnote', attrs: { text: `On ${words}` } }],
  })
  const pages = [note('clay'), ...Array.from({ length: 40 }, (_, index) => text(`Line ${index}`)), note('tea')]
  await open({ docType: 'doc', title: 'Notes', body: { type: 'doc', content: pages } })
  await page.getByTestId('doc-text').press('Control+a')
  const sheets = (await pdfWords(await save('PDF document', 'notes.pdf'))).map((runs) => runs.map((run) => run.text).join(' '))
  expect(sheets.map((words) => words.match(/On (?:clay|tea)/g))).toEqual([['On clay'], ['On tea']])
  // Enter chose the name, and did not write over the words that were marked.
  expect(await page.getByText('Line 3', { exact: true }).count()).toBe(1)

  // The page view leaves the same room for them: its pages begin with the same words.
  const lines = Array.from({ length: 90 }, (_, index) => (index % 7 ? text(`Line ${index}`) : note(`Line ${index}`)))
  await open({ docType: 'doc', title: 'Pages', body: { type: 'doc', content: lines } })
  await page.getByText('Line 89', { exact: true }).waitFor({ state: 'attached' })
  const printed = (await pdfWords(await save('PDF document', 'pages.pdf'))).map(
    (runs) => /Line \d+/.exec(runs.map((run) => run.text).join(' '))?.[0],
  )
  const shown = () =>
    page.getByTestId('doc-text').evaluate((own) => {
      const spacers = [...own.querySelectorAll('.zv-page-spacer')]
      return [own.querySelector('p'), ...spacers.map((spacer) => spacer.nextElementSibling)].map(
        (first) => /Line \d+/.exec(first?.textContent ?? '')?.[0],
      )
    })
  await expect.poll(shown).toEqual(printed)

  await open({ docType: 'doc', title: 'Plan', body })
  const pdf = await save('PDF document', 'plan.pdf')
  expect(await pdfText(pdf)).toBe('Draft\nOpening day\n1. Light the kiln\n2. Open the doors\nOrder bread\nItem Cost\nBricks £ 640')
  const [sheet] = await pdfPages(pdf)
  expect(Math.abs((sheet?.width ?? 0) - 842)).toBeLessThan(2)
  await save('Microsoft Word', 'plan.docx')

  const id = await open({ docType: 'doc', title: 'Back' })
  await page.getByRole('button', { name: 'Open or export Office files' }).click()
  await page.getByRole('button', { name: 'Import Word (.docx)' }).click()
  await picker.getByRole('button', { name: /plan\.docx/ }).click()
  await picker.getByRole('button', { name: 'Open', exact: true }).click()
  await page.getByText('Imported. Word styling is approximated').waitFor()
  const stored = () => page.evaluate(`api.documents.get('${id}').then(({ body }) => JSON.stringify(body))`)
  await expect.poll(stored).toMatch(/"landscape"/)
  const back = JSON.parse(String(await stored()))
  expect(back.page).toMatchObject(body.page)
  const kinds = back.doc.content.map(({ type }: { type: string }) => type)
  expect(kinds.filter((type: string) => type !== 'paragraph')).toEqual(['heading', 'orderedList', 'taskList', 'table'])
})

test('a picture higher than the page is printed on one', async () => {
  const drawn = '<svg xmlns="http://www.w3.org/2000/svg" width="540" height="1600"><rect width="540" height="1600" fill="red"/></svg>'
  const tower = { type: 'image', attrs: { src: `data:image/svg+xml;base64,${btoa(drawn)}`, alt: 'Tower', width: 540 } }
  await open({ docType: 'doc', title: 'Tower', body: { type: 'doc', content: [tower, text('Below')] } })
  expect(await pdfPages(await save('PDF document', 'tower.pdf'))).toHaveLength(1)
})

test('a text that just fills its page is printed on one, also with the line to write on at its end', async () => {
  const page = { size: 'letter', orientation: 'portrait', margin: { top: 1, right: 1, bottom: 1, left: 1 } }
  const lines = Array.from({ length: 23 }, (_, index) => text(`Line ${index}`))
  await open({ docType: 'doc', title: 'Full', body: { page, doc: { type: 'doc', content: [...lines, { type: 'paragraph' }] } } })
  expect(await pdfPages(await save('PDF document', 'full.pdf'))).toHaveLength(1)
  expect(await application.page.locator('.zv-page-spacer').count()).toBe(0)
})

test('a copied text takes its pictures along, since no other program can load them here', async () => {
  const { page } = application
  const id = await page.evaluate(`(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 40, height: 20 })
    const picture = await new Promise((done) => canvas.toBlob(done))
    return (await api.files.ingestBuffer({ buffer: new Uint8Array(await picture.arrayBuffer()), originalName: 'Garden.png' })).id
  })()`)
  const picture = { type: 'image', attrs: { src: `zv-file://${id}`, alt: 'Garden' } }
  await open({ docType: 'doc', title: 'Letter', body: { type: 'doc', content: [text('Dear Ann'), picture] } })
  await expect.poll(() => page.getByRole('img', { name: 'Garden' }).evaluate((shown: HTMLImageElement) => shown.naturalWidth)).toBe(40)
  await page.evaluate(
    `addEventListener('copy', (event) => { copied = event.clipboardData.getData('text/html') }, { once: true }); var copied`,
  )
  await page.getByTestId('doc-text').press('Control+a')
  await page.keyboard.press('Control+c')
  expect(await page.evaluate('copied')).toMatch(/Dear Ann.*<img src="data:image\/png;base64,/)
})

test('the numbers of a long list are printed whole, beside the text', async () => {
  const list = { type: 'orderedList', attrs: { start: 1987 }, content: [item('A year')] }
  await open({ docType: 'doc', title: 'Years', body: { type: 'doc', content: [list] } })
  const [png = new Uint8Array()] = await drawPdf(await save('PDF document', 'years.pdf'), { pages: [1], scale: 2 })
  const { default: sharp } = await import('sharp')
  const { info } = await sharp(png).flatten({ background: '#fff' }).trim({ background: '#fff' }).toBuffer({ resolveWithObject: true })
  // The text begins an inch from the edge, and four figures and a point are wider than the room of the list.
  expect(-(info.trimOffsetLeft ?? 0) / 2).toBeLessThan(68)
})

test.each([false, true])('pages begin alike on the screen and on paper, and the contents name them (with notes: %s)', async (hasNotes) => {
  const { page } = application
  let word = 1000
  /** Each word is there once. */
  const words = (count: number) => Array.from({ length: count }, () => word++).join(' ')
  // More than a page of them: the contents end a page as well.
  const titles = Array.from({ length: hasNotes ? 30 : 50 }, (_, index) => `Part ${index}`)
  const parts = titles.flatMap((title, index) => [
    { type: 'heading', attrs: { level: 1 + (index % 3) }, content: [{ type: 'text', text: title }] },
    ...Array.from({ length: 1 + (index % 4) }, (_, at) => text(words(9 + ((index * 37 + at * 53) % 160)))),
    ...(index % 5 === 2 ? [{ type: 'bulletList', content: [item(words(40)), item(words(5)), item(words(70))] }] : []),
    ...(hasNotes && index % 6 === 1
      ? [{ type: 'paragraph', content: [...text(words(1)).content, { type: 'footnote', attrs: { text: 'So it is' } }] }]
      : []),
  ])
  const items = titles.map((title, index) => ({ level: 1 + (index % 3), text: title }))
  const content = [{ type: 'tableOfContents', attrs: { items } }, ...parts]
  await open({ docType: 'doc', title: 'Parts', body: { type: 'doc', content } })
  const sheets = (await pdfWords(await save('PDF document', `parts-${hasNotes}.pdf`))).map((runs) => runs.map((run) => run.text).join(' '))
  const begins = (sheet: string) => /Part \d+|\d{4}/.exec(sheet)?.[0]
  const shown = () =>
    page.getByTestId('doc-text').evaluate((own) => {
      const range = document.createRange()
      range.selectNodeContents(own)
      return [...own.querySelectorAll('.zv-page-spacer')].map((spacer) => {
        range.setStartAfter(spacer)
        const next = spacer.nextElementSibling
        // A row of the contents has its page behind the name.
        const words = spacer.closest('nav') ? next?.firstElementChild : spacer.parentElement === own ? next : null
        return /Part \d+|\d{4}/.exec(words?.textContent || range.toString())?.[0]
      })
    })
  expect(sheets.length).toBeGreaterThan(5)
  await expect.poll(shown).toEqual(sheets.slice(1).map(begins))

  const pageOf = (title: string) => sheets.findLastIndex((sheet) => new RegExp(`${title}(?!\\d)`).test(sheet)) + 1
  const numbered = titles.map((title) => `${title} ${pageOf(title)}`)
  const first = sheets.join(' ').replace(/\s+/g, ' ')
  expect(first.match(/Part \d+ \d+/g)?.slice(0, titles.length)).toEqual(numbered)
  const rows = page.getByRole('navigation', { name: 'Contents' }).getByRole('button', { name: /^Part/ })
  expect(
    await rows.evaluateAll((all) =>
      all.map((row) =>
        [...row.children]
          .map((part) => part.textContent)
          .filter(Boolean)
          .join(' '),
      ),
    ),
  ).toEqual(numbered)
})

test.each([
  [
    'sheet',
    /^Microsoft Excel/,
    'costs.xlsx',
    {
      version: 2,
      sheets: [
        {
          name: 'Costs',
          columns: ['A', 'B'],
          rows: [
            ['Clay', '640'],
            ['Twice', '=B1*2'],
          ],
        },
      ],
    },
    '=B1*2',
  ],
  ['slides', /^PowerPoint/, 'deck.pptx', { slides: [{ id: 's', title: 'Opening day', bullets: ['Light the kiln'] }] }, 'Light the kiln'],
])('a document of the kind %s goes to its office file and comes back', async (docType, kind, name, given, text) => {
  const { page } = application
  const picker = page.getByTestId('file-picker')
  const file = () => page.getByRole('menuitem', { name: 'File', exact: true })
  const open = (draft: object) =>
    page.evaluate(`api.documents.create(${JSON.stringify(draft)}).then(({ id }) => { __zvView.getState().goDocument(id); return id })`)
  await open({ docType, title: 'Out', body: given })
  await file().click()
  await page.getByRole('menuitem', { name: 'Download' }).click()
  await page.getByRole('menuitem', { name: kind }).click()
  await picker.getByRole('textbox').last().fill(name)
  await picker.getByRole('button', { name: 'Save', exact: true }).click()
  await expect.poll(() => existsSync(join(home, 'Downloads', name))).toBe(true)
  const id = await open({ docType, title: 'Back' })
  await page
    .getByRole('textbox', { name: 'Title' })
    .or(page.getByText('Back', { exact: true }))
    .first()
    .waitFor()
  await file().click()
  await page.getByRole('menuitem', { name: /^Import/ }).click()
  await picker.getByRole('button', { name: new RegExp(name) }).click()
  await picker.getByRole('button', { name: 'Open', exact: true }).click()
  await expect.poll(() => page.evaluate(`api.documents.get('${id}').then(({ body }) => JSON.stringify(body))`)).toContain(text)
})
