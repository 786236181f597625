// Cells as the different programs write them.
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { readWorkbook } from './read.ts'
import { movedFormula } from './readCells.ts'

const relation = (id: string, target: string) =>
  `<Relationship Id="${id}" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/worksheet" Target="${target}"/>`
const SPACE = 'xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"'

function workbook(cells: string, strings = ''): Uint8Array {
  const parts = {
    '[Content_Types].xml': `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Override PartName="/xl/workbook.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml"/><Override PartName="/xl/worksheets/sheet1.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml"/></Types>`,
    'xl/workbook.xml': `<workbook ${SPACE} xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"><sheets><sheet name="One" sheetId="1" r:id="r1"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${relation('r1', 'worksheets/sheet1.xml')}</Relationships>`,
    'xl/worksheets/sheet1.xml': `<worksheet ${SPACE}><sheetData>${cells}</sheetData></worksheet>`,
    'xl/sharedStrings.xml': `<sst ${SPACE}>${strings}</sst>`,
  }
  return zipSync(Object.fromEntries(Object.entries(parts).map(([name, text]) => [name, strToU8(text)])))
}

test('cells of every kind, some without their place', () => {
  const strings = `<si><t>Clay &amp; glaze</t></si><si/><si><r><t xml:space="preserve">two </t></r><r><rPr><b/></rPr><t>words</t></r><r><rPr><vertAlign val="superscript"/></rPr><t>2</t></r><rPh sb="0"><t>said</t></rPh></si>`
  const cells = `<row r="1"><c r="A1" t="s"><v>0</v></c><c t="s"><v>2</v></c><c r="D1" t="inlineStr"><is><t>here_x000A_below</t></is></c></row>
    <row><c><v>1.5E-3</v></c><c t="b"><v>1</v></c><c t="e"><v>#N/A</v></c><c t='d'><v>2026-03-05T00:00:00</v></c></row>
    <row r="4"><c r="A4"><f t="shared" ref="A4:B5" si="0">A1+$A$1</f><v>1</v></c><c r="B4"><f t="shared" si="0"/><v>2</v></c><c r="D4" t="str"><v>=A1+1</v></c></row>
    <row r="5"><c r="A5"><f t="shared" si="0"></f><v>3</v></c><c r="B5" t="str"><f>A1&amp;"x"</f><v></v></c></row>`
  expect(readWorkbook(workbook(cells, strings), 'x.xlsx').body.sheets[0]?.rows).toEqual([
    ['Clay & glaze', 'two words²', '', 'here\nbelow'],
    ['0.0015', 'TRUE', '#N/A', '2026-03-05'],
    ['', '', '', ''],
    ['=A1+$A$1', '=B1+$A$1', '', "'=A1+1"],
    ['=A2+$A$1', '=A1&"x"', '', ''],
  ])
})

test('only a height that somebody chose makes a row lower than its letters', () => {
  const cells = ['ht="12.8" customHeight="false"', 'ht="12.75"', 'ht="12" customHeight="1"', 'ht="30"', '']
    .map((height) => `<row ${height}><c><v>1</v></c></row>`)
    .join('')
  expect(readWorkbook(workbook(cells), 'x.xlsx').body.sheets[0]?.rowHeights).toEqual({ 2: 16, 3: 40 })
})

test.each([
  ['SUM(A1:$B$2)+\'A1 B2\'!C3&"A1"', 'SUM(B3:$B$2)+\'A1 B2\'!D5&"A1"'],
  ['SUM(A:A,$1:1)+LOG10(B1)+Tab1!A$1', 'SUM(B:B,$1:3)+LOG10(C3)+Tab1!B$1'],
  ['XFD1', '#REF!'],
])('%s, two rows down and one column to the right, is %s', (formula, moved) => expect(movedFormula(formula, 2, 1)).toBe(moved))

test('markup that ends in the middle ends the reading', () => {
  for (const cells of ['<row r="1"><c r="A1"><v>1', '<row><c><f>A1', '<row><c t="inlineStr"><is><t>a', '<row><c r="A1" s="'])
    expect(readWorkbook(workbook(cells), 'x.xlsx').body.sheets).toHaveLength(1)
})
