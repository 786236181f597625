// Files that become tables.
import { utils, write } from '@e965/xlsx'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { guessColumnType, regionsOf } from '../../../shared/grids.ts'
import { normalizeSheetBody } from '../../../shared/sheets/body.ts'
import { readForPage } from '../forPage.ts'
import { readWorkbook } from './read.ts'
import { readGrid } from './readGrid.ts'
import { writeWorkbook } from './write.ts'

const text = (content: string) => Buffer.from(content, 'latin1')

test('files become grids with a name for every column', () => {
  expect(readGrid(text('Name,,Name\r\nScreen 24" wide,"a ""b"", c",caf\xe9,extra\r\n\r\n,,,\r\n'), '.csv')).toEqual({
    ok: true,
    grid: {
      headers: ['Name', 'Column 2', 'Name 2', 'Column 4'],
      rows: [{ Name: 'Screen 24" wide', 'Column 2': 'a "b", c', 'Name 2': 'café', 'Column 4': 'extra' }],
      isWritten: true,
    },
  })
  const json = readGrid(text('[{"a":1,"__proto__":"x"},{"b":{"c":2}}]'), '.json')
  expect(json.ok && [json.grid.headers, Object.entries(json.grid.rows[0] ?? {})]).toEqual([
    ['a', '__proto__', 'b'],
    [
      ['a', '1'],
      ['__proto__', 'x'],
      ['b', ''],
    ],
  ])
})

test('formulas whose results a workbook does not hold are computed, and one that fails here stays one', async () => {
  const stock = { name: 'Stock', rows: [['Item', 'Left'], ['=Costs!B2&" cups"', '=SUM(Costs!A1:A2)*1.5'], ['=MONTH(Costs!A1:A2)']] }
  const file = await writeWorkbook(
    normalizeSheetBody({ version: 2, activeSheet: 0, sheets: [stock, { name: 'Costs', rows: [['3'], ['4', 'Red']] }] }),
  )
  expect(readGrid(file, '.xlsx')).toMatchObject({ grid: { rows: [{ Item: 'Red cups', Left: '10.5' }], sheet: 'Stock' } })
  expect(readWorkbook(file, 'x.xlsx').body.sheets[0]?.rows[2]?.[0]).toBe('=MONTH(Costs!A1:A2)')
})

test('a picture that is named as a text or a workbook makes no rows', () => {
  const picture = Buffer.from('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0', 'latin1')
  expect(readGrid(picture, '.csv')).toEqual({ ok: false, error: 'The file holds no text, whatever its name says.' })
  expect(() => readWorkbook(picture, 'prices.csv')).toThrow('it holds no text')
  const photo = Buffer.from('\xff\xd8\xff\xe0\0\x10JFIF\0\x01\x01\0\0\x01\0\x01\0\0', 'latin1')
  expect(readGrid(photo, '.xlsx')).toEqual({ ok: false, error: expect.stringMatching(/of another kind than its name says/) })
  expect(() => readWorkbook(photo, 'prices.xlsx')).toThrow('of another kind than its name says')
})

test.each([
  ['a text', 'Laden;Betrag;PLZ\nMüsli;1.234,50;01067\n'],
  ['a text with codes as formulas', 'Laden;Betrag;PLZ\nMüsli;1.234,50;="01067"\n'],
  [
    'a web page',
    '<html><table><tr><th rowspan=2>Laden<th>Betrag<th>PLZ</tr><tr><td colspan="2"></tr><tr><td>M&uuml;sli<td>1.234,50<td>01067</table></html>',
  ],
])('%s that is named as a workbook keeps its amounts and codes', async (_, content) => {
  const bytes = strToU8(content)
  expect(readGrid(bytes, '.xls')).toMatchObject({ grid: { isWritten: true, rows: [{ Laden: 'Müsli', Betrag: '1.234,50', PLZ: '01067' }] } })
  const forCells = await readForPage(bytes, { kind: 'workbook-read', name: 'a.xls', region: { monthFirst: false, decimalComma: true } })
  expect(JSON.parse(String(forCells))).toMatchObject({
    isSettled: true,
    body: { sheets: [{ rows: expect.arrayContaining([['Müsli', '1.234,50', '01067']]) }] },
  })
})

test('an old workbook with a line for each cell is no text', () => {
  const rowsOf = (content: string) => readGrid(strToU8(content), '.xls')
  expect(rowsOf('ID;PX;N;E\r\nC;Y1;X1;K"Shop"\r\nC;Y2;X1;K12.5\r\nE\r\n')).toMatchObject({ grid: { rows: [{ Shop: '12.5' }] } })
  expect(rowsOf('ID;Price\nE;12,50\n')).toMatchObject({ grid: { rows: [{ ID: 'E', Price: '12,50' }] } })
})

test('a few spans of a web page make no endless table', () => {
  const page = strToU8(`<table>${'<tr><td colspan="1000" rowspan="1000">x</td></tr>'.repeat(5000)}</table>`)
  expect(() => readWorkbook(page, 'x.xls')).toThrow(/more than 2,000,000 cells/)
  expect(readGrid(page, '.xls')).toEqual({ ok: false, error: expect.stringMatching(/more than 2,000,000 cells/) })
})

test('whole thousands between semicolons are no small fractions, whoever reads them', async () => {
  const american = { monthFirst: true, decimalComma: false }
  const read = async (content: string) => {
    const grid = readGrid(text(content), '.csv')
    const forCells = await readForPage(text(content), { kind: 'workbook-read', name: 'a.csv', region: american })
    return [grid.ok && regionsOf(grid.grid, american)[1]?.decimalComma, JSON.parse(String(forCells)).body.sheets[0].rows[1][1]]
  }
  expect(await read('Konto;Betrag\nMiete;1.250\nTee;744\n')).toEqual([true, '1250'])
  expect(await read('Item,Kilos\nTea,1.250\n')).toEqual([false, '1.250'])
  expect(await read('Item;Kilos\nTea;1.250\nRice;12.5\n')).toEqual([false, '1.250'])
})

test.each(['xlsx', 'biff8'] as const)('the first sheet of a %s file keeps dates, numbers and codes', (bookType) => {
  const sheet = utils.aoa_to_sheet([
    ['When', 'Sum', 'Code', 'Text', 'Share', 'Price', 'Tax', 'Hours'],
    [
      { t: 'n', v: 45356, z: 'd/m/yyyy' },
      { t: 'n', v: 1200.5, z: '#,##0.00' },
      { t: 'n', v: 7, z: '000' },
      'a',
      1 / 3,
      { t: 'n', v: -9.5, z: '#,##0.00 [$€-407]' },
      { t: 'n', v: 0.19, z: '0%' },
      { t: 'n', v: 1.5, z: '[h]:mm' },
    ],
  ])
  const book = utils.book_new()
  utils.book_append_sheet(book, sheet, 'One')
  const answer = readGrid(write(book, { type: 'buffer', bookType }), bookType === 'xlsx' ? '.xlsx' : '.xls')
  if (!answer.ok) throw new Error(answer.error)
  expect(answer.grid.rows).toEqual([
    { When: '2024-03-05', Sum: '1200.5', Code: '007', Text: 'a', Share: '0.3333333333333333', Price: '-9.5 €', Tax: '19%', Hours: '36:00' },
  ])
  const types = answer.grid.headers.map((header) => guessColumnType(answer.grid.rows.map((row) => row[header] ?? '')))
  expect(types).toEqual(['date', 'number', 'text-short', 'text-short', 'number', 'number', 'number', 'text-short'])
})

/** Two cells, the second as far away as there is room. */
function spread(): Uint8Array {
  const book = utils.book_new()
  utils.book_append_sheet(book, utils.aoa_to_sheet([['near'], [null, 'far']]), 'One')
  const parts = unzipSync(write(book, { type: 'buffer', bookType: 'xlsx' }))
  const name = 'xl/worksheets/sheet1.xml'
  const xml = strFromU8(parts[name] ?? new Uint8Array())
  return zipSync({ ...parts, [name]: strToU8(xml.replaceAll('B2', 'XFD1048576').replace('<row r="2"', '<row r="1048576"')) })
}

test('a quote that nothing ends is a sign like any other, and the rows below it stay rows', () => {
  const broken = text('Screen;Size\n"24 inch;1\n27";2\n32;3\n')
  const rows = [
    ['Screen', 'Size'],
    ['24 inch;1\n27', '2'],
    ['32', '3'],
  ]
  expect(readWorkbook(broken, 'x.csv').body.sheets[0]?.rows).toEqual(rows)
  const open = text('"Screen;Size\n24;1\n27;2\n')
  expect(readWorkbook(open, 'x.csv').body.sheets[0]?.rows).toEqual([
    ['"Screen', 'Size'],
    ['24', '1'],
    ['27', '2'],
  ])
})

test('one long text in many cells is not written out for each of them', () => {
  const name = 'n'.repeat(1024 * 1024)
  expect(readGrid(text(`${name}\n${'1\n'.repeat(90)}`), '.csv')).toEqual({
    ok: false,
    error: expect.stringMatching(/more than 60 MB of text/),
  })
})

test('a small file cannot ask for millions of cells', () => {
  const csv = text(`${'a,'.repeat(20_000)}\n${'b\n'.repeat(90_000)}`)
  expect(readGrid(csv, '.csv')).toEqual({ ok: false, error: expect.stringMatching(/^The file would need more than 2,000,000 cells/) })
  expect(() => readWorkbook(csv, 'x.csv')).toThrow(/more than 2,000,000 cells/)
  expect(() => readWorkbook(spread(), 'x.xlsx')).toThrow(/^the cell XFD1048576 of “One” makes it 17,179,869,184 cells large/)
  // Nothing but what is there: two rows, of which one is long.
  expect(readGrid(spread(), '.xlsx')).toMatchObject({ ok: true, grid: { rows: [{ near: '' }] } })
})

test('a heading that is merged over the whole row does not make the sheet a million columns wide', () => {
  const sheet = utils.aoa_to_sheet([['Costs'], ...Array.from({ length: 300 }, (_, row) => [row, 'Clay'])])
  sheet['!merges'] = [{ s: { r: 0, c: 0 }, e: { r: 0, c: 16_383 } }]
  const file = write({ SheetNames: ['One'], Sheets: { One: sheet } }, { type: 'buffer', bookType: 'xlsx' })
  expect(readWorkbook(file, 'x.xlsx').body.sheets[0]).toMatchObject({ columns: ['A', 'B'], merges: [{ r1: 0, c1: 0, r2: 0, c2: 1 }] })
})

test.each([
  ['{"a":1}', '.json', 'To import as table rows the JSON must be an array of objects.'],
  ['[1]', '.json', 'No objects found in the JSON array.'],
  ['[{', '.json', 'Could not read file: it may be damaged, or of another kind than its name says.'],
  ['PK\x03\x04 broken', '.xlsx', 'Could not read file: it may be damaged, or of another kind than its name says.'],
])('%s is refused with a sentence', (content, extension, error) => {
  const answer = readGrid(text(content), extension)
  expect(answer).toEqual({ ok: false, error })
})

test('a workbook with a password says so, and one without a single byte is not taken for an empty one', () => {
  const locked = text(`\xd0\xcf\x11\xe0${[...'EncryptedPackage'].join('\0')}\0`)
  const error = 'Could not read file: it is protected with a password. Remove the password first.'
  for (const extension of ['.xls', '.xlsx']) expect(readGrid(locked, extension)).toEqual({ ok: false, error })
  expect(() => readWorkbook(new Uint8Array(), 'x.xlsx')).toThrow(/damaged/)
  expect(readWorkbook(new Uint8Array(), 'x.csv').body.sheets).toHaveLength(1)
})
