// What a spreadsheet keeps on its way to a workbook file and back.
import { utils, write } from '@e965/xlsx'
import ExcelJS from 'exceljs'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { normalizeSheetBody, type Sheet, type SheetBody } from '../../../shared/sheets/body.ts'
import { mapNumFmt } from './look.ts'
import { readWorkbook } from './read.ts'
import { readFirstSheet } from './readFirst.ts'
import { contentOf, tabNames, toExcelNumFmt } from './values.ts'
import { writeCsv, writeWorkbook } from './write.ts'

const body = (...sheets: Partial<Sheet>[]): SheetBody => normalizeSheetBody({ version: 2, sheets, activeSheet: 0 })
const back = async (given: SheetBody) => readWorkbook(await writeWorkbook(given), 'x.xlsx').body
const bare = ({ id: _, ...sheet }: Sheet) => sheet

test('a workbook comes back with its values, formulas, looks and rules', async () => {
  const costs: Partial<Sheet> = {
    name: 'Costs',
    columns: ['A', 'B', 'C'],
    rows: [
      ['Item', 'Cost', 'Day'],
      ['Clay "fine"', '12.5', '2024-03-05'],
      ['12345678901234', '=SUM(B2:B2)*2', '2024-03-05 09:30'],
      ['', '0.125', '=Notes!A1'],
      ['TRUE', '1234567890123456789', ' '],
    ],
    formats: {
      '0,0': { bold: true, color: '#dc2626', bg: '#dbeafe', align: 'center' },
      '1,1': { numFmt: { kind: 'currency', decimals: 2, symbol: '€' } },
      '1,2': { numFmt: { kind: 'date', pattern: 'YYYY-MM-DD' } },
      '2,2': { numFmt: { kind: 'date', pattern: 'YYYY-MM-DD' } },
      '3,1': { italic: true, underline: true, numFmt: { kind: 'percent', decimals: 1 } },
    },
    colWidths: { 1: 140 },
    rowHeights: { 0: 40 },
    merges: [{ r1: 3, c1: 0, r2: 4, c2: 0 }],
    freeze: { rows: 1, cols: 0 },
    rowGroups: [{ start: 0, end: 1, collapsed: true }],
    colGroups: [{ start: 1, end: 2, collapsed: true }],
    validations: [
      { id: 'imp-dv-0', range: 'A2:A9', rule: { kind: 'list', values: ['Clay', 'Glaze'] }, strict: true },
      { id: 'imp-dv-1', range: 'B2:B1048576', rule: { kind: 'number', op: 'between', value: 1, value2: 9 } },
    ],
    condRules: [
      { id: 'imp-cf-0', range: 'B2:B9', kind: 'compare', op: 'gt', value: '10', bg: '#fecaca', bold: true },
      { id: 'imp-cf-1', range: 'A2:A9', kind: 'compare', op: 'contains', value: 'ay', color: '#15803d' },
      { id: 'imp-cf-2', range: 'B2:B9', kind: 'colorScale', op: 'gt', minColor: '#ffffff', maxColor: '#22c55e' },
      { id: 'imp-cf-3', range: 'B2:B9', kind: 'iconSet', op: 'gt', iconSet: 'traffic' },
      { id: 'imp-cf-4', range: 'C1:C9', kind: 'compare', op: 'lt', value: '2024-04-01', bg: '#fde68a' },
    ],
  }
  const given = { ...body(costs, { name: 'Notes', columns: ['A'], rows: [['from B2']] }), names: { Prices: 'Costs!B2:B4' } }
  const { sheets, names } = await back(given)
  const [first, second] = sheets.map(bare)
  expect(first).toEqual({ ...costs, colWidths: { 1: 140, 2: 100 }, rows: costs.rows?.with(4, ['TRUE', '1234567890123456789', '']) })
  expect(second).toMatchObject({ name: 'Notes', rows: [['from B2']] })
  expect(names).toEqual({ Prices: 'Costs!B2:B4' })
})

test('days and times stay what they are among amounts, and figures among days', async () => {
  const rows = [['2026-03-01', '08:30', '8:30', '-5.5', '=A1-A1']]
  const [euros, days] = [
    { numFmt: { kind: 'currency', decimals: 2, symbol: '€' } },
    { numFmt: { kind: 'date', pattern: 'YYYY-MM-DD' } },
  ] as const
  const { sheets } = await back(
    body({ name: 'Trips', columns: [...'ABCDE'], rows, formats: { '0,0': euros, '0,1': euros, '0,2': days, '0,3': days, '0,4': days } }),
  )
  expect(sheets[0]?.rows).toEqual(rows)
  // So many days, and none of 1900.
  expect(sheets[0]?.formats).not.toHaveProperty(['0,4'])
})

test('tabs get names that every program takes, also in formulas; what would damage the file is text', async () => {
  const sheets = body({ name: 'Q1/Q2', rows: [['5']] }, { name: 'b', rows: [["='Q1/Q2'!A1+1", '=SUM((', '']] }, { name: 'Q1', rows: [] })
  const file = await writeWorkbook({ ...sheets, names: { Total: "'Q1/Q2'!A1", Costs: 'Q1!A1:B2' } })
  const parts = unzipSync(file)
  const tab = strFromU8(parts['xl/worksheets/sheet2.xml'] ?? new Uint8Array())
  expect(tab).toContain('<f>&apos;Q1-Q2&apos;!A1+1</f>')
  expect(tab.match(/<f>/g)).toHaveLength(1)
  expect(tab.match(/<c /g)).toHaveLength(2)
  const book = strFromU8(parts['xl/workbook.xml'] ?? new Uint8Array())
  expect(book).toContain('fullCalcOnLoad="1"')
  expect(book.match(/(?<=<definedName )[^<]*/g)).toEqual(['name="Total">&apos;Q1-Q2&apos;!$A$1', 'name="Costs">&apos;Q1&apos;!$A$1:$B$2'])
  expect(tabNames(['a'.repeat(40), 'A'.repeat(40), '', "'x'"])).toEqual(['a'.repeat(31), `${'A'.repeat(27)} (2)`, 'Sheet', 'x'])
})

test.each([
  ['007', { number: 7, code: '000' }],
  [' 12 ', { number: 12 }],
  ['0x1F', { text: '0x1F' }],
  ["'=A1+1", { text: '=A1+1' }],
  ['1e999', { text: '1e999' }],
  ['-1.1675489243498889', { number: -1.1675489243498889 }],
  ['0.00012345678901234567', { number: 0.00012345678901234567 }],
  ['4111111111111111', { text: '4111111111111111' }],
  ['  ', null],
  ['2026-03-01T09:30:00', { date: new Date('2026-03-01T09:30Z'), code: 'yyyy-mm-dd hh:mm' }],
  ['-6:00', { number: -0.25, code: '[h]:mm' }],
  ['6:00 pm', { number: 0.75, code: 'h:mm AM/PM' }],
])('the cell "%s"', (cell, content) => expect(contentOf(cell)).toEqual(content))

test.each([
  ['0.00%', { kind: 'percent', decimals: 2 }],
  ['#,##0', { kind: 'number', decimals: 0, thousands: true }],
  ['"€"#,##0.00', { kind: 'currency', decimals: 2, symbol: '€' }],
  ['#,##0.00 [$€-407];[Red]-#,##0.00 [$€-407]', { kind: 'currency', decimals: 2, symbol: '€' }],
  ['"CHF "#,##0.00', { kind: 'currency', decimals: 2, symbol: 'CHF ' }],
  ['#,##0.00\\ "zł"', { kind: 'currency', decimals: 2, symbol: 'zł ' }],
  ['[$-409]d mmmm yyyy', { kind: 'date', pattern: 'YYYY-MM-DD' }],
  ['yyyy-mm-dd hh:mm', undefined],
  ['[h]:mm', undefined],
  ['[Red]dd/mm/yyyy', { kind: 'date', pattern: 'YYYY-MM-DD' }],
  ['0 "pcs"', { kind: 'number', decimals: 0, thousands: false }],
  ['@', undefined],
])('the format %s', (code, format) => expect(mapNumFmt(code)).toEqual(format))

test('a rule holds in all its ranges, and one that has to be worked out is told', async () => {
  const book = new ExcelJS.Workbook()
  const tab = book.addWorksheet('List')
  tab.addRow([1, 2, 3])
  const fill = { type: 'pattern', pattern: 'solid', bgColor: { argb: 'FFFF0000' } } as const
  const rule = (formulae: unknown[]) => ({ type: 'cellIs', operator: 'lessThan', priority: 1, formulae, style: { fill } }) as const
  tab.addConditionalFormatting({ ref: 'A1:A9 C1:C9', rules: [rule([5])] })
  tab.addConditionalFormatting({ ref: 'B1:B9', rules: [rule(['TODAY()'])] })
  const { body: read, notKept } = readWorkbook(new Uint8Array(await book.xlsx.writeBuffer()), 'x.xlsx')
  expect(read.sheets[0]?.condRules?.map(({ range, value }) => [range, value])).toEqual([
    ['A1:A9', '5'],
    ['C1:C9', '5'],
  ])
  expect(notKept).toBe('1 conditional format')
})

test('rules keep their meaning in other programs: an amount with a comma is one, and what is refused here is refused there', async () => {
  const condRules = [{ id: 'a', range: 'A1:A9', kind: 'compare' as const, op: 'gt' as const, value: '100,5', bold: true }]
  const validations = [{ id: 'b', range: 'B1:B9', rule: { kind: 'list' as const, values: ['Clay'] }, strict: true as const }]
  const parts = unzipSync(await writeWorkbook(body({ name: 'List', rows: [['101,5']], condRules, validations })))
  const tab = strFromU8(parts['xl/worksheets/sheet1.xml'] ?? new Uint8Array())
  expect(tab).toContain('<formula>100.5</formula>')
  expect(tab).toMatch(/<dataValidation [^>]*showErrorMessage="1"/)
})

test('a workbook whose parts have longer names is read with its looks', async () => {
  const given = body({ name: 'List', rows: [['x', '2']], formats: { '0,0': { bold: true, bg: '#ffff00' } }, freeze: { rows: 1, cols: 0 } })
  const parts = Object.entries(unzipSync(await writeWorkbook(given))).map(([name, part]) => {
    const longer = strFromU8(part)
      .replace(/<(\/?)(?=\w)/g, '<$1x:')
      .replaceAll(' xmlns="', ' xmlns:x="')
    return [name, /^xl\/[^_]*\.xml$/.test(name) && !name.includes('theme') ? strToU8(longer) : part]
  })
  const { sheets } = readWorkbook(zipSync(Object.fromEntries(parts)), 'x.xlsx').body
  expect(sheets[0]).toMatchObject({ rows: [['x', '2']], formats: { '0,0': { bold: true, bg: '#ffff00' } }, freeze: { rows: 1, cols: 0 } })
})

test('a choice that another tab offers is there', async () => {
  const parts = unzipSync(await writeWorkbook(body({ name: 'List', rows: [['x']] }, { name: 'Choices', rows: [['Yes'], ['No']] })))
  const rule =
    '<x14:dataValidation type="list" allowBlank="1"><x14:formula1><xm:f>Choices!$A$1:$A$2</xm:f></x14:formula1><xm:sqref>B2:B9</xm:sqref></x14:dataValidation>'
  const more = `<extLst><ext><x14:dataValidations>${rule}</x14:dataValidations></ext></extLst></worksheet>`
  const tab = strFromU8(parts['xl/worksheets/sheet1.xml'] ?? new Uint8Array()).replace('</worksheet>', more)
  const read = readWorkbook(zipSync({ ...parts, 'xl/worksheets/sheet1.xml': strToU8(tab) }), 'x.xlsx')
  expect(read.body.sheets[0]?.validations).toEqual([{ id: 'imp-dv-0', range: 'B2:B9', rule: { kind: 'list', values: ['Yes', 'No'] } }])
})

test('formulas that name the columns of a table read its cells', async () => {
  const book = new ExcelJS.Workbook()
  const [sales, sums] = [book.addWorksheet('Sales 2026'), book.addWorksheet('Sums')]
  const columns = ['Item', 'Count', 'Price [€]'].map((name) => ({ name }))
  sales.addTable({
    name: 'Sales',
    ref: 'B2',
    headerRow: true,
    totalsRow: true,
    columns,
    rows: [
      ['Clay', 2, 3],
      ['Glaze', 4, 5],
    ],
  })
  const formulas = {
    E4: "Sales[[#This Row],[Count]]*Sales[[#This Row],[Price '[€']]]",
    E5: 'SUM(Sales[count])&"Sales[Count]"',
    E6: 'SUM(Sales[[#All],[Item]:[Count]])',
  }
  for (const [place, formula] of Object.entries(formulas)) sales.getCell(place).value = { formula, result: 1 }
  sums.getCell('A1').value = { formula: 'SUM(Sales[Count])+Sales[[#Totals],[Count]]', result: 1 }
  sums.getCell('A2').value = { formula: 'SUM(Sales[Gone])', result: 7 }
  sums.getCell('A3').value = { formula: 'VLOOKUP("Clay",Sales,2,FALSE)+SUM(Counts)', result: 8 }
  const parts = unzipSync(new Uint8Array(await book.xlsx.writeBuffer()))
  const named = '</sheets><definedNames><definedName name="Counts">Sales[Count]</definedName></definedNames>'
  const main = strFromU8(parts['xl/workbook.xml'] ?? new Uint8Array()).replace('</sheets>', named)
  const { body: read, notKept } = readWorkbook(zipSync({ ...parts, 'xl/workbook.xml': strToU8(main) }), 'x.xlsx')
  expect(read.names).toEqual({ Counts: "'Sales 2026'!C3:C4" })
  expect(read.sheets[0]?.rows.slice(3).map((row) => row[4])).toEqual(['=C4*D4', '=SUM($C$3:$C$4)&"Sales[Count]"', '=SUM($B$2:$C$5)'])
  expect(read.sheets[1]?.rows.map(([cell]) => cell)).toEqual([
    "=SUM('Sales 2026'!$C$3:$C$4)+'Sales 2026'!$C$5",
    '7',
    `=VLOOKUP("Clay", 'Sales 2026'!$B$3:$D$4, 2, FALSE)+SUM(Counts)`,
  ])
  expect(notKept).toBe('1 formula not known here')
})

test('a text of several lines is shown whole on both ways, and a hidden tab is told, as is what was struck out', async () => {
  const book = new ExcelJS.Workbook()
  const tab = book.addWorksheet('List')
  tab.getColumn(1).width = 30
  tab.addRow(['A text that goes on below, since its column is narrow and it is long', 'up'])
  tab.addRow(['one\ntwo\nthree', 4])
  tab.addRow(['short', 'A text that does not go on below, since nobody has asked for it'])
  tab.getColumn(1).alignment = { wrapText: true }
  tab.getCell('A3').font = { strike: true }
  book.addWorksheet('Wages', { state: 'hidden' }).addRow([5000])
  const read = readWorkbook(new Uint8Array(await book.xlsx.writeBuffer()), 'x.xlsx')
  expect([read.body.sheets[0]?.rowHeights, read.notKept]).toEqual([{ 0: 60, 1: 60 }, '1 struck-out text, 1 hidden sheet'])

  const saved = new ExcelJS.Workbook()
  const bare = {
    name: 'List',
    rows: [
      ['one\ntwo', 'side'],
      ['long', '12'],
    ],
    rowHeights: { 1: 60 },
  }
  await saved.xlsx.load((await writeWorkbook(body(bare))).buffer as ArrayBuffer)
  const wraps = ['A1', 'B1', 'A2', 'B2'].map((place) => saved.getWorksheet('List')?.getCell(place).alignment?.wrapText ?? false)
  expect(wraps).toEqual([true, false, true, false])
})

test('a unit beside a number and an address behind words have no place here, and are told', () => {
  const cells = [
    { t: 'n', v: 4.5, z: '0.0" kg"' },
    { t: 'n', v: 2, z: '"CHF "0.00' },
    { t: 's', v: 'Offer', l: { Target: 'https://example.org/offer' } },
    { t: 's', v: 'https://example.org', l: { Target: 'https://example.org' } },
  ]
  const book = utils.book_new(utils.aoa_to_sheet([cells]), 'a')
  const { notKept } = readWorkbook(write(book, { type: 'buffer', bookType: 'xlsx' }), 'x.xlsx')
  expect(notKept).toBe('1 link behind a cell, 1 word or unit beside a number')
})

test('old days, escapes and long lists of choices come back as they were', async () => {
  const rows = [['1850-05-03'], ['1900-02-28'], ['1900-03-01'], ['0001-01-01'], ['_x0041_']]
  const many = Array.from({ length: 60 }, (_, at) => `Choice ${at}`)
  const rules = [['Smith, Ann', '5" pipe'], many, ['a', 'b']].map((values, at) => ({
    id: `imp-dv-${at}`,
    range: `${'ABC'[at]}1:${'ABC'[at]}9`,
    rule: { kind: 'list' as const, values },
  }))
  const condRules = [{ id: 'imp-cf-0', range: 'A1:A9', kind: 'compare' as const, op: 'eq' as const, value: '5" pipe', bold: true }]
  const { sheets } = await back(body({ name: 'a', rows, validations: rules, condRules }))
  expect(sheets).toMatchObject([{ rows, validations: rules, condRules }])
})

test('times of day and years leave as they came, also under the format of days', async () => {
  const times = ['13:30', '36:00', '1786', '2.5', '2024-03-05 14:30']
  const days = Object.fromEntries(times.map((_, r) => [`${r},0`, { numFmt: { kind: 'date' as const, pattern: 'YYYY-MM-DD' } }]))
  const sheet = body({ name: 'a', rows: times.map((time) => [time]), formats: days })
  expect(writeCsv(sheet)).toBe(`${times.join('\n')}\n`)
  const amounts = Object.fromEntries(times.map((_, r) => [`${r},0`, { numFmt: { kind: 'currency' as const, decimals: 0, symbol: '$' } }]))
  expect(writeCsv(body({ name: 'a', rows: times.map((time) => [time]), formats: amounts }))).toBe(
    '13:30\n36:00\n"$1,786"\n$3\n2024-03-05 14:30\n',
  )
  expect((await back(sheet)).sheets[0]?.rows.slice(0, 4)).toEqual([['13:30'], ['36:00'], ['1786'], ['2.5']])
})

test('comma-separated text holds the open tab as it is shown', () => {
  const formats = { '0,1': { numFmt: { kind: 'percent' as const, decimals: 2 } } }
  expect(toExcelNumFmt(formats['0,1'].numFmt)).toBe('0.00%')
  expect(writeCsv(body({ name: 'a', rows: [['say "hi"', '0.125', '=A1+1'], ['007'], ['a\nb', '1,5']], formats }))).toBe(
    '"say ""hi""",12.50%,=A1+1\n007,,\n"a\nb","1,5",\n',
  )
  const euros = { '0,0': { numFmt: { kind: 'currency', decimals: 2, symbol: '€' } } } as const
  expect(writeCsv(body({ name: 'a', rows: [['19,40'], ['19,40']], formats: euros }))).toBe('\ufeff€19.40\n"19,40"\n')
  const commands = ["=cmd|' /C calc'!A0", "+cmd|' /C calc'!A0", '@SUM(A1)|x', '-2+HYPERLINK("x")', '+44 (0)20 7946', '-5', '@ann', '=1+1']
  expect(writeCsv(body({ name: 'a', rows: commands.map((text) => [text]) }))).toBe(
    `'=cmd|' /C calc'!A0\n'+cmd|' /C calc'!A0\n'@SUM(A1)|x\n"'-2+HYPERLINK(""x"")"\n+44 (0)20 7946\n-5\n@ann\n=1+1\n`,
  )
  expect(readWorkbook(Buffer.from('M\xfcller;1\n00123,2', 'latin1'), 'x.CSV').body.sheets[0]?.rows).toEqual([
    ['Müller;1', ''],
    ['00123', '2'],
  ])
})

test('the first tab of a dropped workbook lies where it lay, and says what stays behind', async () => {
  const rows = [
    ['', ''],
    ['', 'Clay'],
    ['', '=Notes!A1'],
    ['', '="a!"&B2'],
  ]
  const rule = { id: 'r', range: 'B2:B3', op: 'gt' as const, value: '1' }
  const file = await writeWorkbook(
    body({ name: 'Costs', rows, formats: { '1,1': { bold: true } }, condRules: [rule] }, { name: 'Notes', rows: [['x']] }),
  )
  expect(readFirstSheet(file)).toEqual({
    ok: true,
    sheetName: 'Costs',
    body: { kind: 'sheet', origin: { r: 1, c: 1 }, rows: [['Clay'], ['x'], ['="a!"&B2']], formats: { '0,0': { bold: true } } },
    notes: ['First sheet of 2.', 'Formulas that read other sheets become their saved values.', 'Conditional formatting is not kept.'],
  })
  const unknown = new ExcelJS.Workbook()
  unknown.addWorksheet('a').getCell('A1').value = { formula: 'INDIRECT("B1")', result: 5 }
  expect(readFirstSheet(new Uint8Array(await unknown.xlsx.writeBuffer()))).toMatchObject({
    body: { rows: [['5']] },
    notes: ['Formulas not known here become their saved values.'],
  })
  const code = (bytes: Uint8Array) => (({ ok, ...answer }) => (ok ? '' : (answer as { code: string }).code))(readFirstSheet(bytes))
  expect(code(await writeWorkbook(body({ name: 'a', rows: [[' ']] })))).toBe('empty')
  expect(code(Buffer.from('no archive'))).toBe('unreadable')
  expect(code(Buffer.concat([Buffer.from([0xd0, 0xcf, 0x11, 0xe0]), Buffer.from('EncryptedPackage', 'utf16le')]))).toBe('protected')
  expect(readFirstSheet(new Uint8Array(12 * 2 ** 20))).toMatchObject({
    reason: expect.stringMatching(/^This workbook is 12 MB. Workbooks up to 10 MB/),
  })
})

test('a formula that reads another workbook keeps its last value, and what does not arrive is counted', async () => {
  const file = await writeWorkbook(body({ name: 'a', rows: [['=B1+1', '=Costs!A1', '="[1]x!"']] }, { name: 'Costs', rows: [['2']] }))
  const parts = unzipSync(file)
  const name = 'xl/worksheets/sheet1.xml'
  const xml = strFromU8(parts[name] ?? new Uint8Array()).replace(/<f>Costs!A1<\/f>(?:<v>[^<]*<\/v>)?/, '<f>[1]Costs!A1</f><v>2</v>')
  const { body: back, notKept } = readWorkbook(zipSync({ ...parts, [name]: strToU8(xml), 'xl/vbaProject.bin': strToU8('x') }), 'x.xlsm')
  expect(back.sheets[0]?.rows).toEqual([['=B1+1', '2', '="[1]x!"']])
  expect(notKept).toBe('1 link to another workbook, 1 macro project')
})

test('bookings as most of Europe writes them come in by their columns', () => {
  const csv = 'Datum;Art;Laden;Betrag\r\n03.01.2026;Food;"Market, south; gate";-61,01\r\n04.01.2026;Rent;Flat;-1.200,00\r\n'
  const named = 'sep=|\r\na|b;c;d\r\n'
  const rows = (text: string) => readWorkbook(strToU8(text), 'x.csv').body.sheets[0]?.rows
  expect(rows(csv)?.[1]).toEqual(['03.01.2026', 'Food', 'Market, south; gate', '-61,01'])
  expect(rows(named)).toEqual([['a', 'b;c;d']])
  expect(rows('Milk; bread\nTea\nA | B\nRice\n')).toEqual([['Milk; bread'], ['Tea'], ['A | B'], ['Rice']])
  expect(rows('name,note\nAnn,"one; two"\nBob,"x; y; z"\n')?.[1]).toEqual(['Ann', 'one; two'])
})

test('formulas without an equal here keep their last result, lists their values, codes their zeros', async () => {
  const workbook = new ExcelJS.Workbook()
  const lists = workbook.addWorksheet('Lists')
  lists.getCell('A1').value = 'Food'
  lists.getCell('A2').value = 'Rent'
  const sheet = workbook.addWorksheet('Main')
  sheet.getCell('A1').value = { formula: 'OFFSET(B1,0,1)', result: 42 }
  sheet.getCell('A2').value = { formula: 'SUMPRODUCT((B1:B2="x")*C1:C2)', result: 7.5 }
  sheet.getCell('A3').value = { formula: 'SUM(B1:B2)', result: 0 }
  sheet.getCell('A4').value = 501
  sheet.getCell('A4').numFmt = '00000'
  sheet.getCell('A5').value = 1.5
  sheet.getCell('A5').numFmt = '[h]:mm'
  sheet.getRow(2).hidden = true
  // A fifth darker than the theme's white, and words in its first accent.
  sheet.getCell('A3').fill = { type: 'pattern', pattern: 'solid', fgColor: { theme: 0, tint: -0.2 } as never }
  sheet.getCell('A3').font = { color: { theme: 4 } as never }
  sheet.getCell('B1').dataValidation = { type: 'list', formulae: ['Lists!$A$1:$A$2'] }
  const { body: read, notKept } = readWorkbook(new Uint8Array(await workbook.xlsx.writeBuffer()), 'x.xlsx')
  expect(read.sheets[1]?.rows.map(([text]) => text)).toEqual(['42', '=SUMPRODUCT((B1:B2="x")*C1:C2)', '=SUM(B1:B2)', '00501', '36:00'])
  expect(read.sheets[1]?.validations?.[0]?.rule).toEqual({ kind: 'list', values: ['Food', 'Rent'] })
  expect(notKept).toBe('1 formula not known here')
  expect(read.sheets[1]?.formats?.['2,0']).toEqual({ bg: '#cccccc', color: '#4f81bd' })
  expect([read.activeSheet, read.sheets[1]?.rowGroups]).toEqual([0, [{ start: 0, end: 1, collapsed: true }]])
})

test('what formulas gave has the room that it had there', async () => {
  const workbook = new ExcelJS.Workbook()
  const sheet = workbook.addWorksheet('Fees')
  sheet.getCell('A1').value = 8350.4
  sheet.getCell('B1').value = { formula: 'A1*1.2', result: 10020.480000000001 }
  sheet.getCell('B1').numFmt = '#,##0.00'
  // Too long there as well.
  sheet.getCell('C1').value = { formula: 'A1/3', result: 2783.4666666666667 }
  for (const letter of 'ABC') sheet.getColumn(letter).width = 9.14
  const { body: read } = readWorkbook(new Uint8Array(await workbook.xlsx.writeBuffer()), 'x.xlsx')
  expect(read.sheets[0]?.colWidths).toEqual({ 0: 64, 1: 88, 2: 64 })
})

test('a formula that fails here leaves its result, and those that read it go on', async () => {
  const workbook = new ExcelJS.Workbook()
  const sheet = workbook.addWorksheet('Sums')
  sheet.addRows([
    [1, 5],
    [3, 6],
    [4, 2],
  ])
  const array = { shareType: 'array', ref: 'C1' }
  sheet.getCell('C1').value = { formula: 'SUM(MONTH(A1:A3))', result: 6, ...array } as never
  sheet.getCell('C2').value = { formula: 'ROUND(C1)', result: 6 } as never
  sheet.getCell('C3').value = { formula: 'SUM(A1:A3)', result: 8 } as never
  const { body: read, notKept } = readWorkbook(new Uint8Array(await workbook.xlsx.writeBuffer()), 'x.xlsx')
  expect(read.sheets[0]?.rows.map((row) => row[2])).toEqual(['6', '=ROUND(C1)', '=SUM(A1:A3)'])
  expect(notKept).toBe('1 formula not known here')
})

test.each([
  ['2026-01-31', { date: new Date('2026-01-31T00:00:00Z'), code: 'yyyy-mm-dd' }],
  ['17:30', { number: 17.5 / 24, code: '[h]:mm' }],
  ['2026-13-01', { text: '2026-13-01' }],
])('"%s" leaves as what other programs compute with', (cell, content) => expect(contentOf(cell)).toEqual(content))

test('days and times that formulas give are shown as such in other programs', async () => {
  const file = await writeWorkbook(
    body({ columns: [...'ABCDEF'], rows: [['2026-01-31', '9:00', '17:30', '=A1+14', '=C1-B1', '=(C1-B1)*24']] }),
  )
  const workbook = new ExcelJS.Workbook()
  await workbook.xlsx.load(file.buffer as ArrayBuffer)
  const codes = ['D1', 'E1', 'F1'].map((cell) => workbook.worksheets[0]?.getCell(cell).numFmt)
  expect(codes).toEqual(['yyyy-mm-dd', '[h]:mm', undefined])
})
