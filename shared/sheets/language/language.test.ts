import { expect, test } from 'vitest'
import { compileShape } from '../engine/compile.ts'
import { newScan, readShape } from '../engine/scan.ts'
import { isFormulaSyntaxValid, parseFormula } from './parse.ts'
import { printFormula } from './print.ts'
import { remapFormulaRefs, shiftFormulaRefs } from './rewrite.ts'
import { formulaForWorkbook, formulaFromWorkbook } from './workbookFormulas.ts'

test.each([
  ['1+2*3', '1+2*3'],
  ['(A1-B1)-C1', 'A1-B1-C1'],
  ['A1-(B1-C1)', 'A1-(B1-C1)'],
  ['(2^3)^2', '(2^3)^2'],
  ['2^(3^2)', '2^3^2'],
  ['((A1))', 'A1'],
  ['sum(b2:a1, 3)', 'SUM(A1:B2, 3)'],
  ['true', 'TRUE'],
  ['"say ""hi"""', '"say ""hi"""'],
  ["'Q3 plan'!b2&'It''s'!A1", "'Q3 plan'!B2&'It''s'!A1"],
  ['Übersicht!b2+Jan24!A1', "'Übersicht'!B2+'Jan24'!A1"],
  ['Sheet2!A1:$B2', undefined],
  ['SUM(Sheet2!A1:$B2)', 'SUM(Sheet2!A1:$B2)'],
  ['0.0000001', '0.0000001'],
  ['-(1+A1)', '-(1+A1)'],
  ['1e3', undefined],
  ['.5', undefined],
  ['50%', undefined],
  ['my_total*net.2026+_x1', 'my_total*net.2026+_x1'],
  ['my_total(1)', undefined],
  ['STDEV.S(A1:A2)', undefined],
  ['A1:B2', undefined],
  ['"open', undefined],
  ['', undefined],
])('%s prints as %s', (text, printed) => {
  const tree = parseFormula(text)
  expect(tree && printFormula(tree)).toBe(printed)
  expect(isFormulaSyntaxValid(`=${text}`)).toBe(printed !== undefined)
})

test('what is nested too deeply or goes on for too long is no formula', () => {
  for (const text of ['('.repeat(1000) + 1 + ')'.repeat(1000), `1${'+1'.repeat(100_000)}`])
    expect([parseFormula(text), isFormulaSyntaxValid(`=${text}`)]).toEqual([undefined, false])
})

test.each([
  ['=A1+$B$2', 1, 2, '=C2+$B$2'],
  ['=A$1', 3, 0, '=A$1'],
  ['=A1', -1, 0, '=#REF!'],
  ['=SUM(A1:A3)', -1, 0, '=SUM(#REF!)'],
  ['= 1 + 1', 0, 0, '= 1 + 1'],
  ['= 1 + 1', 1, 0, '=1+1'],
  ['=A1*0.0000001', 1, 0, '=A2*0.0000001'],
  ['Hello world', 1, 0, 'Hello world'],
])('%s copied by %i, %i is %s', (text, rows, columns, shifted) => {
  expect(shiftFormulaRefs(text, rows, columns)).toBe(shifted)
})

test('references follow deleted rows, and those that name the changed tab only when asked', () => {
  const same = (index: number) => index
  const withoutSecond = (r: number) => (r === 1 ? undefined : r > 1 ? r - 1 : r)
  const texts = ['=SUM(A1:A3)', '=A2', '=Data!A5', '=SUM(A2:A2)']
  expect(texts.map((text) => remapFormulaRefs(text, withoutSecond, same))).toEqual(['=SUM(A1:A2)', '=#REF!', '=Data!A5', '=SUM(#REF!)'])
  expect(remapFormulaRefs('=Data!A5+Other!A5', withoutSecond, same, 'Data')).toBe('=Data!A4+Other!A5')
  const below = (index: number) => index + 1
  expect(remapFormulaRefs('=SUM(A$1:A$1048576)+SUM(A1:A9)', below, same)).toBe('=SUM(A$1:A$1048576)+SUM(A2:A10)')
})

test.each([
  [
    '_xlfn.XLOOKUP(A1,B:B,$C:$C,,0)',
    'XLOOKUP(A1, B$1:B$1048576, $C$1:$C$1048576, #N/A, 0)',
    '_xlfn.XLOOKUP(A1, B$1:B$1048576, $C$1:$C$1048576, #N/A, 0)',
  ],
  ['50%*A1', '50/100*A1', '50/100*A1'],
  ['SUM(A1,2)%+.5', 'SUM(A1, 2)/100+0.5', undefined],
  ['1.5E3+2^3^2', '1500+(2^3)^2', undefined],
  ['2^-1^2*3', '(2^-1)^2*3', undefined],
  ['SUM(Ausgaben_März!A:A)', "SUM('Ausgaben_März'!A$1:A$1048576)", "SUM('Ausgaben_März'!A$1:A$1048576)"],
  ['STDEV.S(Sheet1!1:2)', 'STDEV(Sheet1!$A1:$XFD2)', undefined],
  ['_xlfn._xlws.SORT(A1:A3,1,-1)', 'SORT(A1:A3, 1, FALSE)', '_xlfn._xlws.SORT(A1:A3, 1, -1)'],
  ['_xlfn.LET(_xlpm.x,5,_xlpm.x*2)', 'LET(x, 5, x*2)', '_xlfn.LET(_xlpm.x, 5, _xlpm.x*2)'],
  ['IF(A1,"50% .5",#DIV/0!)', 'IF(A1, "50% .5", #DIV/0!)', undefined],
  ['SUM({1,2})', 'SUM({1,2})', undefined],
  ['Table1[Sales]', 'Table1[Sales]', undefined],
])('%s from a workbook file reads %s', (file, ours, back) => {
  expect(formulaFromWorkbook(file)).toBe(ours)
  if (back) expect(formulaForWorkbook(`=${ours}`)).toBe(back)
})

test.each([
  ['=2^3^2', '2^(3^2)'],
  ['=1+', undefined],
  ['=#ERR', undefined],
  [`="${'x'.repeat(300)}"`, undefined],
  ['=SUM(A1:A99999999)', 'SUM(A1:A1048576)'],
])('%s is written to a workbook file as %s', (ours, file) => {
  expect(formulaForWorkbook(ours)).toBe(file)
})

test('the quick scan finds the operands that the parser finds', () => {
  const pieces =
    'A1 $B$2 B$3 LOG10 ( ) , : + - * / ^ & 12 3.5 "a""b" "A1" Data! \'Q3 "x"\'! #DIV/0! #N/A TRUE x1 é1 A0 ABCD12 < > = . _ 1e3 % \' " !'.split(
      ' ',
    )
  let state = 7
  const next = (below: number) => {
    state = (state * 48271) % 2147483647
    return state % below
  }
  const scan = newScan()
  let parsed = 0
  for (let k = 0; k < 200_000; k++) {
    const text = Array.from({ length: 1 + next(7) }, () => pieces[next(pieces.length)]).join(next(3) ? '' : ' ')
    const tree = parseFormula(text)
    if (!tree) continue
    parsed += 1
    readShape(text, 0, scan)
    const { size } = compileShape(tree, { tabIndex: () => 0, reference: () => undefined })
    if (size !== scan.count) expect(`${text}: ${scan.count}`).toBe(`${text}: ${size}`)
  }
  expect(parsed).toBeGreaterThan(5000)
})
