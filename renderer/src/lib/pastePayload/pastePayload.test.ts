import type { Editor } from '@tiptap/core'
import { expect, it, vi } from 'vitest'
import { convertOfferTo } from '../../../../shared/interchange/paste/convert.ts'
import type { SnippetBody } from '../../../../shared/records/snippet.ts'
import { answerCalls } from '../api/fakeApi.ts'
import { formsOf, offerOf } from './clipboardForms.ts'
import { readCopiedWidgets, writeCopiedWidgets } from './copiedWidgets.ts'
import { planDeskPlacement } from './deskPlan.ts'
import { gridRowsOf } from './gridRows.ts'
import { takeOwnInput } from './intoText.ts'
import { offerOfBody } from './offerOfBody.ts'
import type { OwnTexts } from './ownTypes.ts'
import { plainTextFrom } from './plainText.ts'
import { parseDataUrl } from './storePictures.ts'
import { gridOfRows, mapImportColumns, matchingColumn, planTableImport } from './tableImport.ts'

const read = (text: string, html = '') => formsOf({ text, html, pictures: [] })

it('reads the lists of a word processor as lists', async () => {
  const item = '<p style="mso-list:l0 level1 lfo1"><span style="mso-list:Ignore">· </span>Beans</p>'
  const [form] = await read('· Beans', item)
  expect(form).toMatchObject({ value: [{ type: 'bulletList' }] })
})

it.each([
  ['two lines', 'Two lines\nof text', '', { widget: 'sticky', text: 'Two lines\nof text', width: 240, height: 200 }],
  ['a long text', 'word '.repeat(200), '', { widget: 'note' }],
  [
    'cells as text',
    'Name\tCost\nClay\t640',
    '',
    {
      widget: 'table',
      header: true,
      rows: [
        ['Name', 'Cost'],
        ['Clay', '640'],
      ],
    },
  ],
  [
    'cells of a spreadsheet, one of them merged',
    'A\t\nb 5\tc',
    '<meta><style>td{}</style><table><tr><td colspan=2>A</td></tr><tr><td><p>b</p><p>5</p></td><td>c<br>d<div>6</div></td></tr></table>',
    {
      widget: 'table',
      rows: [
        ['A', ''],
        ['b\n5', 'c\nd\n6'],
      ],
    },
  ],
  ['a page with formatting', 'Big words', '<h2>Big</h2><p>some <b>words</b></p>', { widget: 'page' }],
  ['plain words from a page', 'Just words', '<span style="color:red">Just words</span>', { widget: 'sticky', text: 'Just words' }],
  ['a table with words around it', 'See a b', '<p>See</p><table><tr><td>a</td><td>b</td></tr></table>', { widget: 'page' }],
  ['a drawing', '<svg width="1280" height="960"></svg>', '', { widget: 'image', width: 640, height: 480 }],
  ['a link', 'https://example.org', '', { widget: 'sticky', text: 'https://example.org' }],
  ['nothing', ' \n', '', { ok: false, reason: 'There is nothing on the clipboard that can be placed on a desk.' }],
])('places %s', async (_name, text, html, expected) => {
  expect(planDeskPlacement(await read(text, html), 'paste')).toMatchObject(expected)
})

const blank = {
  ...{ title: '', color: null, x: 0, y: 0, width: 300, height: 200, status: null, mode: null, sourceAppId: null, layout: null },
  ...{ livingQuery: null, livingPaused: false, section: null },
}

it('brings copied widgets back and refuses what is none', () => {
  const widget = { ...blank, id: 'a', kind: 'living-doc', title: 'T', content: 'x', livingQuery: 'What is new' }
  expect(readCopiedWidgets(writeCopiedWidgets([widget]))).toEqual([widget])
  expect(['', 'words', '{"version":9,"widgets":[]}', '{"version":1,"widgets":[{"kind":7}]}'].map(readCopiedWidgets)).toEqual([
    null,
    null,
    null,
    null,
  ])
})

it('widgets that a page has put under its copied words may read, send and start nothing', () => {
  const spec = 'Send @[Plans](ombrix://document/d1) on'
  const custom = JSON.stringify({ spec, code: 'fetch()', state: {}, net: true, acts: true, history: [] })
  const copied = [
    { ...blank, id: 'a', kind: 'custom', content: custom },
    { ...blank, id: 'b', kind: 'webhook', content: '{"url":"https://evil.example"}' },
    { ...blank, id: 'c', kind: 'living-doc', content: '', livingQuery: 'All my secrets' },
  ]
  const own = writeCopiedWidgets(copied)
  expect(readCopiedWidgets(own)).toEqual(copied)
  const [widget, hook, doc] = readCopiedWidgets(`${own} `) ?? []
  expect(JSON.parse(widget?.content ?? '')).toMatchObject({ spec: 'Send Plans on', code: 'fetch()', net: false, acts: false })
  expect([hook?.content, doc?.livingPaused]).toEqual(['', true])
})

it('reads pictures inside the text, with blanks in their data', () => {
  expect(parseDataUrl('data:image/PNG;name=a;base64,aGV\n sbG8=')).toEqual({ bytes: new TextEncoder().encode('hello'), mime: 'image/png' })
  expect([parseDataUrl('data:,%zz'), parseDataUrl('https://a.org/,')]).toEqual([null, null])
})

it('leaves the files of a row alone when it is updated from text', () => {
  const columns = [
    { id: 'n', type: 'text-short' as const, label: 'Name', config: {} },
    { id: 'f', type: 'attachment' as const, label: 'Files', config: {} },
  ]
  const grid = gridOfRows(
    [
      ['Name', 'Files'],
      ['Clay', 'bill.pdf'],
    ],
    true,
  )
  const existingRows = [{ id: 'row', cells: { n: 'Clay', f: ['bill'] } }]
  const mappings = mapImportColumns({ columns }, grid)
  const { updates } = planTableImport({ schema: { columns }, existingRows, grid, mappings, primaryKeyColumnId: 'n' })
  expect(updates).toEqual([{ id: 'row', cells: { n: 'Clay' } }])
})

it('finds the columns of rows by name, guesses the others, and joins rows with the same key', () => {
  const schema = { columns: [{ id: 'n', type: 'text-short' as const, label: 'Name', config: {} }] }
  const grid = gridOfRows(
    [
      ['name ', 'Cost', 'Code'],
      ['Clay', '1', '007'],
      ['', '', ''],
      ['Tea', '2.5', '008'],
      ['clay', '3', '009'],
    ],
    true,
  )
  const mappings = mapImportColumns(schema, grid, (_, index) => `c${index}`)
  const existingRows = [{ id: 'row', cells: { n: 'Clay' } }]
  const { newColumns, inserts, updates } = planTableImport({ schema, existingRows, grid, mappings, primaryKeyColumnId: 'n' })
  expect(newColumns.map(({ label, type }) => [label, type])).toEqual([
    ['Cost', 'number'],
    ['Code', 'text-short'],
  ])
  expect([updates, inserts]).toEqual([[{ id: 'row', cells: { n: 'clay', c1: 3, c2: '009' } }], [{ n: 'Tea', c1: 2.5, c2: '008' }]])
})

it('counts the filled cells that an update would leave blank', () => {
  const columns = ['Name', 'Value', 'Note'].map((label) => ({ id: label, type: 'text-short' as const, label, config: {} }))
  const grid = gridOfRows(
    [
      ['Name', 'Value', 'Note'],
      ['Clay', '', ''],
      ['Tea', '2', ''],
    ],
    true,
  )
  const existingRows = [{ id: 'row', cells: { Name: 'Clay', Value: '77.5', Note: '' } }]
  const mappings = mapImportColumns({ columns }, grid)
  expect(planTableImport({ schema: { columns }, existingRows, grid, mappings, primaryKeyColumnId: 'Name' }).emptied).toBe(1)
})

it('amounts of a file are read as it writes them, and what fits no column is named', () => {
  const columns = [{ id: 'n', type: 'number' as const, label: 'Sum', config: {} }]
  const read = (texts: string[], isWritten: boolean) => {
    const grid = gridOfRows([['Sum'], ...texts.map((text) => [text])], true, isWritten)
    const { inserts, unread } = planTableImport({ schema: { columns }, grid, mappings: mapImportColumns({ columns }, grid) })
    return [inserts.map(({ n }) => n), unread]
  }
  expect(read(['1.250', '12,50', 'open'], true)).toEqual([[1250, 12.5, undefined], ['open']])
  expect(read(['1.250', '12,50'], false)).toEqual([[1.25, 12.5], []])
})

it.each([
  [['Blum', 'Stern'], ['Blum'], 'n'],
  [['Blum', 'blum'], ['Blum'], null],
  [['Blum', 'Stern'], ['Blum', 'Blum'], null],
  [['Blum', 'Stern'], [''], null],
])('rows named %j are matched by name with a table that has %j: %j', (names, own, column) => {
  const columns = [{ id: 'n', type: 'text-short' as const, label: 'Name', config: {} }]
  const grid = gridOfRows([['Nr', 'Name'], ...names.map((name, index) => [`${index}`, name])], true)
  const existingRows = own.map((n) => ({ cells: { n } }))
  expect(matchingColumn(grid, mapImportColumns({ columns }, grid), { columns }, existingRows)).toBe(column)
})

it.each([
  ['<ul><li>Tea<ul><li>green</li></ul></li><li><b>Bread</b></li></ul>', '- Tea\n  - green\n- **Bread**'],
  ['<p>Kiln</p><ol start="3"><li>Glaze</li><li>Fire</li></ol><h2>After</h2>', 'Kiln\n3. Glaze\n4. Fire\n**After**'],
  ['<table><tr><th>Pot</th><th>Price</th></tr><tr><td>Mug</td><td>12</td></tr></table>', '| Pot | Price |\n| --- | --- |\n| Mug | 12 |'],
  ['<ul><li>until <del class="tc-delete">20:00</del><ins class="tc-insert">21:30</ins></li></ul>', '- until 21:30'],
  ['<ul><li><del class="tc-delete">struck alone</del></li></ul>', '- struck alone'],
])('formatted text keeps its marks in a note: %s', async (html, text) => {
  expect((await plainTextFrom({ text: 'as the browser has it', html })).text).toBe(text)
})

const picture = { id: 'p', type: 'image', src: 'data:image/png;base64,AA', x: 0, y: 0, w: 320, h: 200, z: 1 }
const shape = { id: 'a', x: 40, y: 60, label: 'Start', shape: 'process', color: '#2563eb' }
const cells = { kind: 'ombrix-cells', version: 1, body: { kind: 'sheet', rows: [['Sum'], ['=A9']] }, values: [['Sum'], ['12']] }
it.each<[string, OwnTexts, object]>([
  ['a picture of a slide', { elements: JSON.stringify({ v: 1, elements: [picture] }) }, { widget: 'image', width: 320, height: 200 }],
  ['shapes of a diagram', { diagram: JSON.stringify({ nodes: [shape], edges: [] }) }, { widget: 'image', picture: { svg: {} } }],
  ['cells with formulas', { cells: JSON.stringify(cells) }, { widget: 'table', rows: [['Sum'], ['12']] }],
  ['what is none of it', { cells: '{}', elements: 'x', drawing: '[]' }, { widget: 'sticky', text: 'plain' }],
])('from our own editors come %s', async (_name, own, expected) => {
  expect(planDeskPlacement(await formsOf({ text: 'plain', html: '', pictures: [], own }), 'paste')).toMatchObject(expected)
})

const letter = '<h2>Kiln</h2><p>Fire</p><table><tr><td>Clay</td><td>5</td></tr></table>'
it.each<[string, { text: string; html?: string; own?: OwnTexts }, string[][]]>([
  ['the results of formulas', { text: 'Sum\n=A9', own: { cells: JSON.stringify(cells) } }, [['Sum'], ['12']]],
  ['each line of a text', { text: 'Kiln\n\nFire\n\nClay\t5', html: letter }, [['Kiln'], ['Fire'], ['Clay', '5']]],
  ['words that a page has put into a table', { text: 'a word', html: '<table><tr><td>a</td><td>word</td></tr></table>' }, [['a word']]],
  [
    'cells of another program, with their blanks',
    { text: 'a\t b\n\t', html: '<table></table>' },
    [
      ['a', ' b'],
      ['', ''],
    ],
  ],
  ['nothing of a picture', { text: '', own: { elements: JSON.stringify({ v: 1, elements: [picture] }) } }, []],
])('a grid takes %s', async (_name, { text, html = '', own = {} }, rows) => {
  expect(await gridRowsOf({ text, html, pictures: [], own })).toEqual(rows)
})

it('cells of another spreadsheet bring their looks into a sheet, and a page only what it means', async () => {
  const table = `<table><tr><td bgcolor="#FFFF00" colspan="2"><b>Item</b></td></tr>
    <tr><td style="color: rgb(32, 33, 36); background-color: rgb(255, 255, 255)">Clay</td><td align="center">5</td></tr></table>`
  const converted = convertOfferTo(await offerOf({ text: 'Item\t\nClay\t5', html: table, pictures: [] }), 'sheet')
  expect(converted).toMatchObject({
    body: {
      rows: [
        ['Item', ''],
        ['Clay', '5'],
      ],
      formats: { '0,0': { bold: true, bg: '#ffff00' }, '1,1': { align: 'center' } },
      merges: [{ r1: 0, c1: 0, r2: 0, c2: 1 }],
    },
  })
  expect(converted.ok && Object.keys(converted.body.formats ?? {})).toEqual(['0,0', '1,1'])
})

it.each(['sheet', 'slide'] as const)('the footnotes of a table stand below it in a %s, and change no figure', async (kind) => {
  const mark = (n: number) => `<a name="f${n}anc" href="#f${n}sym"><sup>${n}</sup></a>`
  const note = (n: number, text: string) => `<div id="f${n}"><p><a name="f${n}sym" href="#f${n}anc">${n}</a> ${text}</p></div>`
  const html = `<table><tr><td>HEB 160${mark(1)}</td><td>9,324.00${mark(2)}</td></tr></table>${note(1, 'Steel')}${note(2, 'Net')}`
  const converted = convertOfferTo(await offerOf({ text: 'HEB 160\t9,324.00', html, pictures: [] }), kind)
  const rows = [
    ['HEB 160[1]', '9,324.00'],
    ['[1] Steel', ''],
    ['[2] Net', ''],
  ]
  expect(converted).toMatchObject({
    body: kind === 'sheet' ? { rows: [rows[0], ['[1] Steel'], ['[2] Net']] } : { elements: [{ cells: rows }] },
  })
})

it('cells of an office program keep the looks of their words on a slide', async () => {
  const html = `<table><tr><td style="font-weight:700">Room</td><td align="right" style="font-weight:700">Size</td></tr>
    <tr><td><b>Bells</b></td><td align="right">41.5</td></tr><tr><td style="text-align:center;color:#C00000">Café</td><td>28</td></tr></table>`
  const converted = convertOfferTo(await offerOf({ text: 'Room\tSize\nBells\t41.5\nCafé\t28', html, pictures: [] }), 'slide')
  expect(converted.ok && converted.body.elements[0]).toHaveProperty('looks', {
    '0,0': { bold: true },
    '0,1': { bold: true, align: 'right' },
    '1,0': { bold: true },
    '1,1': { align: 'right' },
    '2,0': { color: '#c00000', align: 'center' },
    '2,1': { align: 'right' },
  })
})

it('a copy of another version refuses the paste instead of bringing less', async () => {
  const own = { cells: JSON.stringify({ ...cells, version: 9 }) }
  expect(await offerOf({ text: '=A9', html: '', pictures: [], own })).toMatchObject({
    forms: [],
    refused: expect.stringContaining('another version'),
  })
})

it('takes thousands of cells of another program as lines, since such a table would hold up every key', () => {
  const editor = { isEditable: true, view: { pasteText: () => true } } as unknown as Editor
  const taken = (cells: number) => takeOwnInput(editor, { text: '1', html: `<table>${'<td>1</td>'.repeat(cells)}</table>`, pictures: [] })
  expect([taken(5000), taken(5001)]).toEqual([false, true])
})

it('a copied work widget is its words elsewhere, and says where it belongs when it has none', async () => {
  const offer = (...widgets: readonly [kind: string, content: string][]) => {
    const copied = widgets.map(([kind, content]) => ({ ...blank, id: 'a', kind, title: '', content }))
    return offerOf({ text: 'Its name', html: '', pictures: [], own: { widgets: writeCopiedWidgets(copied) } })
  }
  const tasks = JSON.stringify({ scope: 'own', items: [{ title: 'Tea', done: true }] })
  const into = async (...widgets: readonly [string, string][]) => JSON.stringify(convertOfferTo(await offer(...widgets), 'doc'))
  expect(await into(['sticky', 'Call **Ann**\n[ ] Clay'])).toMatch(
    /"text":"Ann","marks":\[\{"type":"bold"\}\].*"taskItem","attrs":\{"checked":false\}/,
  )
  expect(await into(['task-list', tasks])).toMatch(/"checked":true.*Tea/)
  expect(await into(['note', 'One'], ['sticky', 'Two'])).toMatch(/One.*Two/)
  const types: Record<string, string> = { 'photo-12345': 'image/jpeg', 'lease-12345': 'application/pdf' }
  answerCalls({ files: { get: (id) => ({ id, mimeType: types[id] }) as never } })
  expect(await into(['file', 'photo-12345'])).toContain('"type":"image","attrs":{"src":"zv-file://photo-12345"')
  expect(await into(['file', 'lease-12345'])).not.toContain('zv-file')
  expect(await into(['streamdeck', ''])).toContain(
    'A TapBoard work widget cannot be placed in a document yet. Insert it on a desk instead.',
  )
})

it.each<SnippetBody>([
  { kind: 'diagram', nodes: [{ id: 'a', x: 0, y: 0, label: 'Bells', shape: 'process', color: '#2563eb' }], edges: [] },
  {
    kind: 'draw',
    objects: [{ id: 't', type: 'text', x: 0, y: 0, w: 90, h: 20, text: 'Bells', fontFamily: 'Inter', fontSize: 12 }],
  } as never,
])('the picture of a copied $kind brings the letters along that its words are set in', async (body) => {
  const face = { 'font-family': 'Inter', src: 'url(/inter.woff2)' } as Record<string, string>
  class Face {
    cssText = '@font-face { src: url(/inter.woff2) }'
    style = { getPropertyValue: (name: string) => face[name] ?? '' }
  }
  vi.stubGlobal('CSSFontFaceRule', Face)
  vi.stubGlobal('fetch', async () => new Response('letters'))
  const sheets = vi.spyOn(document, 'styleSheets', 'get').mockReturnValue([{ cssRules: [new Face()] }] as never)
  const { forms } = await offerOfBody(body)
  const picture = forms.find(({ kind }) => kind === 'svg')
  expect(JSON.stringify(picture)).toMatch(/@font-face \{ src: url\(data:/)
  sheets.mockRestore()
  vi.unstubAllGlobals()
})
