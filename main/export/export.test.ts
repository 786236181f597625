// Documents on their way out: what is printed, what is refused, and what stands on each page.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { safeColor } from '../../shared/printing/safeStyle.ts'
import type { SheetPrintModel } from '../../shared/printing/sheetModel.ts'
import { defaultPageSetup } from '../../shared/writing/pageSetup.ts'
import { createDocument } from '../db/documents.ts'
import { ingestFromBuffer } from '../db/files.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { platform, setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { exportPdfPage } from './document/exportPage.ts'
import { cleanMarkup } from './document/markup.ts'
import { picturesOf } from './officeProcess.ts'
import { headingPages } from './print/headingPages.ts'
import { exportSheetPdf, printDocument } from './print/requests.ts'
import { writePrintRender } from './print/writing.ts'
import { bands, geometryFor, paginateSheet, paperGeometry } from './sheetPages/paginate.ts'
import { sheetPrintHtml } from './sheetPages/render.ts'
import { slidesPrintRender } from './slides/print.ts'

let workspace: TestDatabase
let desktop: StandIn
beforeEach(() => {
  workspace = openTestDatabase()
  desktop = createStandInPlatform()
  setPlatform(desktop)
})
afterEach(() => {
  setPlatform(null)
  workspace.end()
})

const sheet = (part: Partial<SheetPrintModel> = {}): SheetPrintModel => ({
  sheetName: 'Costs',
  cols: [],
  rows: [],
  cells: {},
  showGridlines: true,
  ...part,
})

test.each([
  [null, 'Nothing to print.'],
  [{ app: 'write', html: '<p>x</p>' }, 'Nothing to print.'],
  [{ app: 'sheet', title: 'x', sheet: {}, paper: 'a4' }, 'Nothing to print.'],
  [{ app: 'cells', title: 'x', sheet: {}, paper: 'A4' }, 'Nothing to print.'],
  [{ app: 'constructor', title: 'x' }, 'Nothing to print.'],
  [{ app: 'cells', title: 'x', sheet: {}, paper: 'a4' }, /^Could not prepare the print: /],
])('%j is not printed', async (request, error) => {
  expect(await printDocument(request)).toEqual({ ok: false, error: expect.stringMatching(error) })
  expect(desktop.asked).toEqual([])
})

test('a document goes to the printer, and a tab into the file that was named', async () => {
  expect(await printDocument({ app: 'write', title: 'Plan', html: '<p>Hi</p>' })).toEqual({ ok: true })
  expect(desktop.asked.at(-1)).toEqual(['renderer.print', { title: 'Plan', landscape: false, paper: 'Letter' }])
  expect(await exportSheetPdf({ title: 'a', sheet: sheet(), paper: 'A4' })).toEqual({ ok: false, error: 'Nothing to export.' })
  expect(await exportSheetPdf({ title: 'a', sheet: sheet(), paper: 'a4' })).toEqual({ ok: false })
  const path = join(workspace.folder, 'costs.pdf')
  desktop.answers.saveAs.push(path, join(workspace.folder, 'gone', 'x.pdf'))
  expect(await exportSheetPdf({ title: 'Q3/Q4: costs', sheet: sheet(), paper: 'letter' })).toEqual({ ok: true, path })
  expect(desktop.asked.findLast(([name]) => name === 'dialogs.saveAs')?.[1]).toMatchObject({
    title: 'Export as PDF',
    startAt: expect.stringMatching(/Q3-Q4- costs\.pdf$/),
  })
  expect(readFileSync(path, 'utf8')).toContain('Content-Security-Policy')
  await expect(exportPdfPage({ html: '<p>x</p>', suggestedName: 'x.html' })).rejects.toThrow(
    /^Could not export PDF: The file could not be saved there/,
  )
  desktop.answers.saveAs.push(join(workspace.folder, 'x'.repeat(300)))
  await expect(exportPdfPage({ html: '<p>x</p>' })).rejects.toThrow(/That name is too long for a file/)
  expect(readdirSync(workspace.folder).filter((name) => name.endsWith('.part'))).toEqual([])
})

test('what leaves the editor holds names, stored pictures and nothing that runs', () => {
  const { id } = createDocument({ docType: 'doc', title: 'Bread & tea', body: { type: 'doc', content: [] } })
  const markup = `<p onclick="x()">a<script>1</script><a href="javascript:x">b</a><a href="https://x.org" target="_blank">c</a></p>
<img src="/files/zv-file/7" data-src="zv-file://7" alt="P"><img src="https://x.org/p.png" alt="Web">
<div data-office-embed="${id}"></div><div data-widget-embed="gone"></div>
<div data-table-of-contents="" data-items='[{"level":2,"text":"One"}]'></div>
<table data-header-repeat="true"><tbody><tr><th>h</th></tr><tr><td>d</td></tr></tbody></table>n<sup data-footnote="why <b>"></sup>`
  expect(cleanMarkup(markup, { listNotes: true }).split('\n')).toEqual([
    '<p>ab<a href="https://x.org">c</a></p>',
    '<img src="zv-file://7" alt="P"><em>[Web]</em>',
    '<div class="embed">Bread &amp; tea</div><div class="embed">Work widget</div>',
    '<div class="contents"><p><strong>Contents</strong></p><p style="margin-left:16px">One</p></div>',
    '<table data-header-repeat="true"><thead><tr><th>h</th></tr></thead><tbody><tr><td>d</td></tr></tbody></table>n\u2060<sup data-note="1">[1]</sup><section class="notes"><p>[1] why &lt;b&gt;</p></section>',
  ])
})

test('links and contents lead to headings, which only then have a name', () => {
  const items = JSON.stringify([{ level: 1, text: 'Opening day' }]).replaceAll('"', '&quot;')
  expect(cleanMarkup(`<h1>Opening day</h1><h2>Other</h2><p><a href="#Opening%20day">a</a><a href="#Gone">b</a></p>`)).toBe(
    '<h1 id="heading-1">Opening day</h1><h2>Other</h2><p><a href="#heading-1">a</a>b</p>',
  )
  expect(cleanMarkup(`<h1>Opening day</h1><div data-table-of-contents="" data-items="${items}"></div>`)).toContain(
    '<a href="#heading-1">Opening day</a>',
  )
})

test('contents on paper name the page of each heading, as the print says', () => {
  const items = JSON.stringify([{ text: 'Day' }, { text: 'Day' }, { text: 'Gone' }]).replaceAll('"', '&quot;')
  const markup = `<div data-table-of-contents="" data-items="${items}"></div><h1>Day</h1><h1>Day</h1>`
  const kids =
    '1 0 obj\n<</Type /Pages\n/Kids [7 0 R 8 0 R]\n/Parent 3 0 R>>\nendobj\n2 0 obj\n<</Type /Pages\n/Kids [5 0 R]\n/Parent 3 0 R>>\nendobj\n'
  const root = '3 0 obj\n<</Type /Pages\n/Kids [1 0 R 2 0 R]>>\nendobj\n'
  const places = '4 0 obj\n<</heading-2 [5 0 R /XYZ 6 1 0]\n/heading-1 [7 0 R /XYZ 6 9 0]>>\nendobj'
  const pages = headingPages(Buffer.from(kids + root + places))
  expect(cleanMarkup(markup, { pages }).match(/(?<=class="page"[^>]*>)\d*/g)).toEqual(['1', '3', ''])
})

test('links to files go along to Word, but no address of this computer', () => {
  const links = ['budget.xlsx', '../a/My%20plan.docx#x', 'file:///home/a/b.docx', '/home/a/b.docx', 'javascript:a.b', 'C:\\a.docx']
  const kept = (keepsFileLinks: boolean) =>
    links.filter((link) => cleanMarkup(`<a href="${link}">x</a>`, { keepsFileLinks }).startsWith('<a href='))
  expect(kept(true)).toEqual(links.slice(0, 2))
  expect(kept(false)).toEqual([])
})

test('a running line cannot end the style sheet that it stands in', async () => {
  const page = { ...defaultPageSetup(), header: { text: '"}</style><b>', showPageNumber: true } }
  const { html } = await writePrintRender({ html: '<p>x</p>', title: 'T', page })
  expect(html).toContain('content:"\\22 }\\3c /style\\3e \\3c b\\3e "')
  expect(html.match(/<\/style>/g)).toHaveLength(1)
})

const sized = (count: number, w: number) => Array.from({ length: count }, (_, c) => ({ c, w }))
const tall = (count: number, h: number) => Array.from({ length: count }, (_, r) => ({ r, h }))

test.each([
  [[300, 300, 300], 659.3, ['0-1', '2-2']],
  [[100, 900, 100], 659.3, ['0-0', '1-1', '2-2']],
  [[], 10, []],
])('%j cut at %d', (sizes, limit, found) => {
  expect(bands(sizes, limit).map(({ start, end }) => `${start}-${end}`)).toEqual(found)
})

test.each([
  [6, false, 1, 1],
  [14, true, 0.71, 1],
  [40, true, 0.5, 3],
])('%d columns stay together as long as they can be read', (count, lies, size, pages) => {
  const model = sheet({ cols: sized(count, 100), rows: tall(3, 24) })
  const geometry = geometryFor(model, 'a4')
  expect([geometry.landscape === true, geometry.scale]).toEqual([lies, expect.closeTo(size, 2)])
  expect(paginateSheet(model, geometry)).toHaveLength(pages)
})

test('columns that are there only for words running on make no page of their own', () => {
  const model = sheet({ cols: sized(40, 100).map((column, at) => (at < 2 ? column : { ...column, isFree: true })), rows: tall(3, 24) })
  expect(paginateSheet(model, geometryFor(model, 'a4'))).toHaveLength(1)
})

test('pages go across, then down; repeated rows take their room on each', async () => {
  const model = sheet({ cols: sized(3, 300), rows: tall(30, 80), repeatRows: [{ r: 99, h: 60 }] })
  const pages = paginateSheet(model, paperGeometry('letter'))
  expect(pages.map(({ columns, rows }) => `${columns.start}${columns.end} ${rows.start}-${rows.end}`)).toEqual([
    ...['01 0-9', '22 0-9', '01 10-19', '22 10-19', '01 20-29', '22 20-29'],
  ])
  const html = await sheetPrintHtml(model, paperGeometry('letter'))
  expect(html.match(/data-cell="99,0"/g)).toHaveLength(3)
})

test('a merged cell spans what its page holds, and leaves the next page blank', async () => {
  const model = sheet({
    cols: sized(2, 100),
    rows: tall(20, 90),
    cells: { '2,0': { text: '<long>', align: 'left', bg: 'red;x:y', bold: true } },
    merges: [{ r1: 2, c1: 0, r2: 15, c2: 0 }],
    blocks: [{ label: 'Chart', w: 1000, h: 500 }],
  })
  const html = await sheetPrintHtml(model, paperGeometry('a4'))
  expect(html).toContain(
    'data-cell="2,0" rowspan="8" style="height:90px;font-weight:700;text-align:left"><span class="v">&lt;long&gt;</span>',
  )
  expect(html).not.toContain('data-cell="12,0"')
  expect(html.match(/<section class="page"/g)).toHaveLength(3)
  expect(html).toContain('transform:scale(0.659')
  expect((await sheetPrintHtml(sheet(), paperGeometry('a4'))).match(/<section/g)).toHaveLength(1)
})

test('a text goes on below as far as its cell is high', async () => {
  const model = sheet({ cols: sized(1, 100), rows: tall(1, 60), cells: { '0,0': { text: 'long', align: 'left', wraps: 60 } } })
  expect(await sheetPrintHtml(model, paperGeometry('a4'))).toMatch(/white-space:pre-wrap[^>]*><span [^>]*max-height:58px[^>]*>long</)
})

test('only colours get into a style', () => {
  const given = ['#abc', 'rgba(1, 2, 3, 0.5)', 'red', 'hsl(1 2% 3%)', '#12', 'rgb(1;2)']
  expect(given.map(safeColor)).toEqual(['#abc', 'rgba(1, 2, 3, 0.5)', '', '', '', ''])
})

test('slides are printed as they look, one a page, and no value brings rules of its own', async () => {
  const box = { x: 10, y: 20, w: 300, h: 100, z: 1 }
  const elements = [
    {
      id: 'a',
      type: 'text',
      ...box,
      opacity: 0,
      fontFamily: 'x;y',
      paragraphs: [
        {
          listStyle: 'number',
          runs: [
            { text: 'on <b>', color: 'red;x:y' },
            { text: 'Friday', bold: true },
          ],
        },
      ],
    },
    { id: 'b', type: 'line', ...box, w: 0, h: 0, x2: 110, y2: 20, stroke: '#123456' },
    { id: 'c', type: 'shape', shape: 'ellipse', ...box, z: 0, fill: { type: 'gradient', color: '#111111', color2: 'url(x)' } },
    { id: 'd', type: 'image', src: 'https://x.org/a.png', ...box },
    { id: 'e', type: 'chart', ...box, chart: { type: 'pie', data: { categories: ['all'], series: [{ name: 'n', values: [5] }] } } },
  ]
  const body = {
    schemaVersion: 2,
    theme: 'midnight',
    slides: [
      { id: 's', schemaVersion: 2, elements },
      { id: 't', title: 'Next', bullets: [] },
    ],
  }
  const { html } = await slidesPrintRender(body, 'Deck')
  expect(html.match(/<section class="slide"/g)).toHaveLength(2)
  expect(html).toContain('background:#0f172a')
  expect(html.indexOf('linear-gradient(135deg, #111111, #111111)')).toBeLessThan(html.indexOf('opacity:0"'))
  expect(html).toContain(
    '>1.</span><span style="min-width:0;text-align:left"><span>on &lt;b&gt;</span><span style="font-weight:700">Friday</span></span>',
  )
  expect(html).toContain('x2="100" y2="0"')
  expect(html).toMatch(/<circle [^>]*fill="#6366f1"/)
  expect(html).not.toMatch(/x:y|x;y|url\(x|x\.org/)
})

test('office programs get pixels of a vector picture with words, since they lack its letters', async () => {
  const stand = platform()
  setPlatform({ ...stand, pictures: { ...stand.pictures, measure: async () => ({ width: 160, height: 40 }) } })
  const keep = async (inside: string) =>
    (await ingestFromBuffer({ buffer: Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg">${inside}</svg>`), originalName: 'logo.svg' }))
      .id
  const [words, lines] = [await keep('<text>Museum</text>'), await keep('<path d="M0 0h9"/>')]
  const found = await picturesOf([words, lines, 'gone'])
  expect(found).toEqual({ [words]: expect.any(Uint8Array), [lines]: expect.stringMatching(/\.svg$/) })
  expect(desktop.asked.findLast(([name]) => name === 'renderer.withPage')?.[2]).toEqual({
    size: { width: 160, height: 40 },
    transparent: true,
  })
})
