import { expect, test } from 'vitest'
import { columnLetters } from '../address.ts'
import type { SheetBody } from '../body.ts'
import { remapWorkbookRefs } from '../language/rewrite.ts'
import { Calculator } from './calculator.ts'

const bodyOf = (...sheets: string[][][]): SheetBody => ({
  version: 2,
  activeSheet: 0,
  sheets: sheets.map((rows, k) => {
    const width = rows.reduce((widest, row) => Math.max(widest, row.length), 0)
    return { id: `s${k}`, name: k ? `Tab ${k + 1}` : 'Data', columns: Array.from({ length: width }, (_, c) => columnLetters(c)), rows }
  }),
})
const textsOf = (calculator: Calculator) =>
  calculator.workbook.sheets.map((sheet, tab) => sheet.rows.map((row, r) => row.map((_, c) => calculator.text(tab, r, c))))
const shown = (rows: string[][]) => textsOf(new Calculator(bodyOf(rows)))[0]
const first = (formula: string, ...more: string[]) => shown([[formula, ...more]])?.[0]?.[0]

function withCell(body: SheetBody, tab: number, r: number, c: number, text: string): SheetBody {
  const sheets = body.sheets.map((sheet, k) => {
    const row = sheet.rows[r]
    return k === tab && row ? { ...sheet, rows: sheet.rows.with(r, row.with(c, text)) } : sheet
  })
  return { ...body, sheets }
}

/** The same numbers each time. */
function seeded(seed: number) {
  let state = seed
  return (below: number) => {
    state = (state * 1103515245 + 12345) % 2147483648
    return Math.floor((state / 2147483648) * below)
  }
}
type Random = ReturnType<typeof seeded>

const HEIGHT = 9
const WIDTH = 4
const cell = (random: Random) => `${random(4) ? '' : '$'}${columnLetters(random(WIDTH))}${random(HEIGHT) + 1}`
const range = (random: Random) => `${random(6) ? '' : "'Tab 2'!"}${cell(random)}:${cell(random)}`
function randomCell(random: Random): string {
  const forms = [
    () => '',
    () => String(random(20)),
    () => ['word', '2024-03-05', ' padded ', 'TRUE'][random(4)] ?? '',
    () => `=${cell(random)}+${cell(random)}*2`,
    () => `=SUM(${range(random)})`,
    () => `=IF(${cell(random)}>5, ${cell(random)}, ${cell(random)})`,
    () => `=IFERROR(${cell(random)}/${cell(random)}, COUNTIF(${range(random)}, ">3"))`,
    () => `=SEQUENCE(${random(3)}, 2, ${cell(random)})`,
    () => `=XLOOKUP(${cell(random)}, $A$1:$A$9, $B$1:$B$9, "none")`,
    () => `=Data!${cell(random)}&"x"`,
  ]
  return forms[random(forms.length)]?.() ?? ''
}
const randomRows = (random: Random) => Array.from({ length: HEIGHT }, () => Array.from({ length: WIDTH }, () => randomCell(random)))

test('changes step by step give what computing all gives', () => {
  for (let seed = 1; seed <= 60; seed++) {
    const random = seeded(seed)
    let body = bodyOf(randomRows(random), randomRows(random))
    const calculator = new Calculator(body)
    for (let step = 0; step < 12; step++) {
      body = withCell(body, random(2), random(HEIGHT), random(WIDTH), randomCell(random))
      calculator.update(body)
      if (random(2)) calculator.compute()
      expect(textsOf(calculator), `seed ${seed}, step ${step}`).toEqual(textsOf(new Calculator(body)))
    }
  }
})

test('inserting and deleting rows keeps what every formula means', () => {
  for (let seed = 100; seed < 160; seed++) {
    const random = seeded(seed)
    const body = bodyOf(randomRows(random), randomRows(random))
    const at = random(HEIGHT)
    const blank = new Array<string>(WIDTH).fill('')
    const before = textsOf(new Calculator(body))
    const [data, other] = body.sheets
    if (!data || !other) throw new Error('Two sheets are needed.')
    // Spilled arrays keep their size while the rows under them move, so they are left out of this law.
    if (JSON.stringify(body).includes('SEQUENCE')) continue
    const inserted = { ...body, sheets: [{ ...data, rows: data.rows.toSpliced(at, 0, blank) }, other] }
    const grown = remapWorkbookRefs(
      inserted,
      0,
      (r) => (r < at ? r : r + 1),
      (c) => c,
    )
    const after = textsOf(new Calculator(grown))
    expect([after[0]?.toSpliced(at, 1), after[1]], `seed ${seed}`).toEqual(before)
    const removed = { ...grown, sheets: grown.sheets.map((sheet, k) => (k ? sheet : { ...sheet, rows: sheet.rows.toSpliced(at, 1) })) }
    const back = remapWorkbookRefs(
      removed,
      0,
      (r) => (r === at ? undefined : r < at ? r : r - 1),
      (c) => c,
    )
    expect(textsOf(new Calculator(back)), `seed ${seed}`).toEqual(before)
  }
})

test.each([
  ['=1/0', '#DIV/0!'],
  ['=2^1024', '#ERR'],
  ['=-2^2', '4'],
  ['=0.1+0.2', '0.3'],
  ['=2/3', '0.666667'],
  ['=1/3000000', '0'],
  ['=1061765901495*1', '1061765901495'],
  ['=4000000000.55+0', '4000000000.55'],
  ['="abc"+1', '1'],
  ['=TRUE+TRUE', '2'],
  ['=B1*2', '24', ' 12 '],
  ['="5"=5', 'TRUE'],
  ['=TRUE=1', 'FALSE'],
  ['="a"="A"', 'FALSE'],
  ['=B1', '', ''],
  ['=#N/A', '#N/A'],
  ['=1+', '#ERR'],
  ['=NOSUCH(1)', '#NAME?'],
  ['=Gone!A1', '#REF!'],
  ['=IF(B1=0, "none", 5/B1)', 'none', ''],
  ['=B1=""', 'TRUE', ''],
  ['=B1=""', 'FALSE', '0'],
  ['=""=0', 'FALSE'],
  ['=MIN(B1, C1)', '7', '', '7'],
  ['=MAX(B1:C1)', '2024-03-05', '2024-03-05', '2023-12-31'],
  ['=C1-B1', '28', '2024-02-05', '2024-03-04'],
  ['=B1+30', '2024-03-06', '2024-02-05'],
  ['=COUNTIF(B1:D1, "<5")', '1', '', 'word', '3'],
  ['=SUM(A2:A99999999)', '0'],
  ['=SUM(FILTER(B1:D1, TRUE))', '6', '1', '2', '3'],
  ['=LET(x, 5, y, x*2, x+y)', '15'],
  ['=LET(double, LAMBDA(n, n*2), double(4))', '8'],
  ['=REDUCE(0, B1:D1, LAMBDA(sum, n, sum+n))', '6', '1', '2', '3'],
  ['=IF(FALSE, A1, 3)', '3'],
  ['=IFERROR(A1, 3)', '#ERR'],
  ['=SUM(FILTER(TOCOL(B1:D1), TOCOL(B1:D1)>1))', '5', '1', '2', '3'],
  ['=SUMPRODUCT((B1:C1="Food")*D1:E1)', '7', 'Food', 'Rent', '7', '9'],
  ['=SUMPRODUCT(--(B1:C1="Food"), D1:E1)', '7', 'Food', 'Rent', '7', '9'],
  ['=SUM(B1:C1*D1)', '9', '1', '2', '3'],
  ['=SUM(B1:C1/D1:E1)', '#DIV/0!', '1', '2', '3', '0'],
  ['=B1:C1*2', '#ERR', '1', '2'],
])('%s shows %s', (formula, result, ...more) => {
  expect(first(formula, ...more)).toBe(result)
})

test('array formulas fill blank cells, and references see only what a cell itself holds', () => {
  const rows = [
    ['=SEQUENCE(3)', ''],
    ['', '=A2'],
    ['', ''],
  ]
  expect(shown(rows)).toEqual([
    ['1', ''],
    ['2', ''],
    ['3', ''],
  ])
  expect(shown(rows.with(2, ['text', '']))).toEqual([
    ['#SPILL!', ''],
    ['', ''],
    ['text', ''],
  ])
  expect(
    shown([
      ['=SORT(C1:D3, 2, FALSE)', '', 'a', '1'],
      ['', '', 'b', '2'],
      ['', '', 'c', '1'],
    ])?.map((row) => row.slice(0, 2)),
  ).toEqual([
    ['b', '2'],
    ['a', '1'],
    ['c', '1'],
  ])
})

test('a circle fails with everything that reads it; a loop that no evaluation runs into does not', () => {
  expect(shown([['=B1', '=A1', '=A1+1', '=IFERROR(A1, 1)', '5']])).toEqual([['#ERR', '#ERR', '#ERR', '#ERR', '5']])
  expect(shown([['=IF(C1, B1, 1)', '=IF(C1, 2, A1)', 'TRUE']])).toEqual([['2', '2', 'TRUE']])
  expect(shown([['=IF(C1, B1, 1)', '=IF(C1, 2, A1)', 'FALSE']])).toEqual([['1', '1', 'FALSE']])
})

test('chains of any length work in both directions, and a change runs through them', () => {
  const count = 150_000
  const up = Array.from({ length: count }, (_, r) => [r ? `=A${r}+1` : '1', r === count - 1 ? '1' : `=B${r + 2}+1`])
  const body = bodyOf(up)
  const calculator = new Calculator(body)
  expect([calculator.text(0, count - 1, 0), calculator.text(0, 0, 1)]).toEqual([String(count), String(count)])
  calculator.update(withCell(body, 0, 0, 0, '11'))
  expect(calculator.text(0, count - 1, 0)).toBe(String(count + 10))
})

test('what would take too long is stopped and says so', () => {
  const calculator = new Calculator(
    bodyOf([
      ['=SEQUENCE(100000, 10000)'],
      ['=REPT("x", 2000000)'],
      ['=SUM(MAP(SEQUENCE(900, 900), LAMBDA(n, SUM(SEQUENCE(500)))))'],
      ['=SUM(MAP(SEQUENCE(900, 900), LAMBDA(n, LEN(UPPER(REPT("ab", 400000))))))'],
      ['=SUM(MAP(SEQUENCE(900, 900), LAMBDA(n, MATCH(n, SEQUENCE(9999), 1))))'],
    ]),
  )
  expect([0, 1, 2, 3, 4].map((r) => calculator.text(0, r, 0))).toEqual(['#ERR', '#VALUE!', '#ERR', '#ERR', '#ERR'])
  expect(calculator.explain(0, 2, 0)).toBe('The formula takes too long and was stopped.')
})

test('work in slices shows the last results until the new ones are there', () => {
  const rows = Array.from({ length: 5000 }, (_, r) => [r ? `=A${r}+1` : '1'])
  const body = bodyOf(rows)
  const calculator = new Calculator(body)
  calculator.compute()
  calculator.update(withCell(body, 0, 0, 0, '2'))
  expect([calculator.isPending(0, 4999, 0), calculator.peekText(0, 4999, 0)]).toEqual([true, '5000'])
  let slices = 0
  while (!calculator.compute(0)) slices += 1
  expect([slices > 10, calculator.peekText(0, 4999, 0)]).toEqual([true, '5001'])
})

test('the clock is read once a change, and again when asked', () => {
  let now = new Date(2024, 1, 28, 23, 59)
  const calculator = new Calculator(bodyOf([['=TODAY()', '=A1+1']]), { now: () => now })
  const row = () => textsOf(calculator)[0]?.[0]
  expect(row()).toEqual(['2024-02-28', '2024-02-29'])
  now = new Date(2024, 1, 29, 0, 1)
  expect(row()).toEqual(['2024-02-28', '2024-02-29'])
  calculator.refresh()
  expect(row()).toEqual(['2024-02-29', '2024-03-01'])
})

test('named ranges, other tabs and sparklines', () => {
  const body = {
    ...bodyOf(
      [['=SUM(Sales)', '=SPARKLINE(Sales, "bar")']],
      [
        ['4', 'x'],
        ['5', '=Data!A1'],
      ],
    ),
    names: { sales: "'Tab 2'!A1:B2" },
  }
  const calculator = new Calculator(body)
  expect(calculator.text(0, 0, 0)).toBe('#ERR')
  const fixed = { ...body, names: { sales: "'tab 2'!A1:A2" } }
  calculator.update(fixed)
  expect([calculator.text(0, 0, 0), calculator.text(1, 1, 1), calculator.sparkline(0, 0, 1)]).toEqual([
    '9',
    '9',
    { values: [4, 5], type: 'bar' },
  ])
  const amounts = new Calculator(bodyOf([['€1,204.10', '12:00', 'free', '=SPARKLINE(A1:C1)']]))
  expect(amounts.sparkline(0, 0, 3)?.values).toEqual([1204.1, 0.5])
})

test.each([
  ['=SUM(B1:F1)', ['1,200', '$45.20', '12,50', '8%', '(50)'], '1207.78'],
  ['=B1*2', ['$45.20'], '90.4'],
  ['=B1&""', ['$45.20'], '$45.20'],
  ['=IF(B1>300, "over", "under")', ['1,200'], 'over'],
  ['=IF(B1<0, "debt", "none")', [''], 'none'],
  ['=COUNTIF(B1:D1, ">100")', ['1,200', '$45.20', '150'], '2'],
  ['=SUM(COUNTIF(B1:D1, E1:F1))', ['a', 'b', 'a', 'a', 'b'], '3'],
  ['=COUNTIF(B1:D1, E1:F1)', ['a', 'b', 'a', 'a', 'b'], '#ERR'],
  ['=(C1-B1)*24', ['9:00', '17:30'], '8.5'],
  ['=SUM(B1:C1, D1)', ['8:30', '17:45', '0:10'], '26:25'],
  ['=MOD(C1-B1, 1)*24', ['22:00', '6:15'], '8.25'],
  ['=HOUR(B1)*100+MINUTE(C1-B1)', ['22:10', '22:55'], '2245'],
  ['=HOUR(B1)', ['2026-03-01T09:30:00'], '9'],
  ['=AVERAGE(B1:C1)', ['0:30', '0:45'], '0:37:30'],
  ['=SUBTOTAL(9, B1:C1)', ['0:30', '0:45'], '1:15'],
  ['=SUM(D1:E1-B1:C1)', ['9:00', '9:30', '17:30', '18:00'], '17:00'],
  ['=SUM(B1:C1*24, 1)', ['0:30', '0:45'], '2.25'],
  ['=SUMIF(B1:D1, ">1:00")', ['0:30', '8:30', '17:45'], '26:15'],
  ['=SUMIFS(B1:D1, B1:D1, "<>x")', ['0:30', '2', '3'], '5'],
  ['=C1-B1', ['15.01.2026', '03.02.2026'], '19'],
  ['=MAX(B1:C1)', ['15.01.2026', '03.02.2026'], '03.02.2026'],
  ['=TEXTBEFORE(B1, ";", 1, 1)', ['Tea, milk'], '#N/A'],
  ['=TEXTBEFORE(B1, ";", 1, "none")', ['Tea, milk'], 'none'],
  ['=TEXTAFTER(B1, "X", 1, 1)', ['1x2'], '2'],
  ['=TEXTBEFORE(B1, ",", 2, 0, 1, "none")', ['Tea, milk'], 'Tea, milk'],
  ['=TEXTAFTER(B1, ",", 3, 0, 1, "none")', ['Tea, milk'], 'none'],
  ['=TEXTJOIN(",", FALSE, SORT(B1:E1, 1, FALSE, TRUE))', ['b', '', 'a', 'c'], 'c,b,a,'],
  ['=TEXTJOIN(",", TRUE, UNIQUE(B1:E1, TRUE))', ['a', 'b', 'a', 'a'], 'a,b'],
  ['=SEARCH("~d", "My dear")', [], '4'],
  ['=SUM(IF(B1:D1>2, B1:D1))', ['1', '3', '4'], '7'],
  ['=MIN(IF(B1:D1="", 9, B1:D1*2))', ['4', '', '5'], '8'],
  ['=IF(B1:D1>2, "a", "b")', ['1', '3', '4'], '#ERR'],
  ['=ROUND(0.1*1.15, 2)', [], '0.12'],
  ['=0.1+0.2=0.3', [], 'TRUE'],
  ['=4111111111111111=4111111111111112', [], 'FALSE'],
])('%s counts what people write as what it is', (formula, cells, result) => {
  expect(first(formula, ...cells)).toBe(result)
})

test('SUBTOTAL leaves out what a filter hides, as soon as it hides it', () => {
  const [sheet, ...others] = bodyOf([
    ['a', '1'],
    ['b', '2'],
    ['=A1', '4'],
    ['', '=SUBTOTAL(9, B1:B3)'],
  ]).sheets
  if (!sheet) throw new Error('There is a sheet.')
  const calculator = new Calculator({ sheets: [sheet, ...others] })
  const total = (filters: Record<number, string[]>) => {
    calculator.update({ sheets: [{ ...sheet, filters }] })
    return calculator.text(0, 3, 1)
  }
  expect([calculator.text(0, 3, 1), total({ 0: ['a'] }), total({ 1: ['4'] }), total({})]).toEqual(['7', '2', '3', '7'])
})

test('names of ranges may have underscores, dots and digits', () => {
  const sheet = {
    id: 's',
    name: 'Data',
    columns: ['A', 'B'],
    rows: [
      ['2', '=net_2026*vat.rate'],
      ['0.5', '=SUM(both_1)'],
    ],
  }
  const names = { net_2026: 'A1', 'vat.rate': 'A2', both_1: 'A1:A2' }
  const calculator = new Calculator({ sheets: [sheet], names })
  expect([calculator.text(0, 0, 1), calculator.text(0, 1, 1)]).toEqual(['1', '2.5'])
})
