// People who go on with one shared list at the same time, as the editor does it: rows are begun, inserted and deleted, with formulas and
// formats that belong to them.
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { seededRandom } from '../draw/seededRandom.ts'
import type { Sheet, SheetBody } from '../sheets/body.ts'
import { Calculator } from '../sheets/engine/calculator.ts'
import { deleteLines, insertLines, moveLines } from '../sheets/structure.ts'
import { seedLiveDocument } from './seed.ts'
import { type Fields, SharedBody } from './sharedBody.ts'

const HEAD = ['Item', 'Price', 'Double', 'Both']
const ROWS = 9
const START: SheetBody = {
  version: 2,
  activeSheet: 0,
  sheets: [
    {
      id: 's',
      name: 'Sheet 1',
      columns: ['A', 'B', 'C', 'D'],
      rows: [HEAD, ['old', '4', '=B2*2', '=SUM(B2:C2)'], ...Array.from({ length: ROWS }, () => ['', '', '', ''])],
      formats: { '1,0': { bold: true } },
    },
  ],
}

class Person {
  readonly doc = new Y.Doc()
  readonly shared = new SharedBody(this.doc)
  isHere = true

  get body(): SheetBody {
    return this.shared.value as unknown as SheetBody
  }
  get sheet(): Sheet {
    return this.body.sheets[0] as Sheet
  }
  change(next: (body: SheetBody) => SheetBody): void {
    this.shared.change((body) => next(body as unknown as SheetBody) as unknown as Fields, this)
  }
  changeSheet(change: (sheet: Sheet) => Sheet): void {
    this.change((body) => ({ ...body, sheets: body.sheets.with(0, change(body.sheets[0] as Sheet)) }))
  }
  /** In the first free row, cell by cell. */
  write(name: string, price: number): void {
    const r = this.sheet.rows.findIndex((row) => row.every((text) => text === ''))
    if (r < 0) return
    const put = (c: number, text: string) =>
      this.changeSheet((sheet) => ({ ...sheet, rows: sheet.rows.with(r, (sheet.rows[r] ?? []).with(c, text)) }))
    put(0, name)
    put(1, String(price))
    this.changeSheet((sheet) => ({ ...sheet, formats: { ...sheet.formats, [`${r},0`]: { bold: true } } }))
    put(2, `=B${r + 1}*2`)
    put(3, `=SUM(B${r + 1}:C${r + 1})`)
  }
}

const meet = (people: readonly Person[]) => {
  const here = people.filter(({ isHere }) => isHere)
  for (const one of here) for (const other of here) if (one !== other) Y.applyUpdate(other.doc, Y.encodeStateAsUpdate(one.doc), 'remote')
}

test('whoever begins the same free row has a row, with formulas and formats that follow it', async () => {
  const start = await seedLiveDocument(JSON.stringify(START), (doc) => new SharedBody(doc).change(() => START as unknown as Fields, 'seed'))
  const faults: string[] = []
  for (let seed = 1; seed <= 150; seed++) {
    const random = seededRandom(seed)
    const people = [new Person(), new Person(), new Person()]
    for (const { doc } of people) Y.applyUpdate(doc, start, 'remote')
    const written = new Map<string, number>([['old', 4]])
    for (let step = 0; step < 12; step++) {
      const person = people[Math.floor(random() * 3)] as Person
      const dice = random()
      if (dice < 0.45 && written.size < ROWS) {
        const [name, price] = [`entry ${step}`, 1 + Math.floor(random() * 9)]
        person.write(name, price)
        if (person.sheet.rows.some(([text]) => text === name)) written.set(name, price)
      } else if (dice < 0.6) person.change((body) => insertLines(body, 0, 'row', 1 + Math.floor(random() * 2)))
      else if (dice < 0.65) {
        // Free rows at the end are nobody's.
        const last = person.sheet.rows.length - 1
        if (person.sheet.rows.slice(-2).every((row) => row.every((text) => text === '')))
          person.change((body) => deleteLines(body, 0, 'row', last))
      } else if (dice < 0.8) person.isHere = !person.isHere
      else meet(people)
    }
    for (const person of people) person.isHere = true
    meet(people)
    meet(people)
    const [first, ...others] = people.map(({ sheet }) => JSON.stringify({ ...sheet, formats: Object.entries(sheet.formats ?? {}).sort() }))
    if (others.some((other) => other !== first)) faults.push(`${seed}: apart`)
    const { body, sheet } = people[0] as Person
    const calculator = new Calculator(body)
    for (const [name, price] of written) {
      const r = sheet.rows.findIndex(([text]) => text === name)
      const results = [2, 3].map((c) => calculator.text(0, r, c))
      if (r < 0) faults.push(`${seed}: ${name} is lost`)
      else if (sheet.rows[r]?.[1] !== String(price)) faults.push(`${seed}: ${name} has another price`)
      else if (results.join() !== `${price * 2},${price * 3}`)
        faults.push(`${seed}: ${name} reads other cells: ${sheet.rows[r]} in row ${r + 1}`)
      else if (!sheet.formats?.[`${r},0`]?.bold) faults.push(`${seed}: ${name} has lost its format`)
    }
  }
  expect(faults).toEqual([])
})

test('three sort, write and delete at once: each row stays whole, and the total counts them all', async () => {
  const prices = [3, 1, 5, 2, 4, 6]
  const list = prices.map((price, at) => [`name ${at}`, `${price}`, `=B${at + 2}*2`, `=SUM(B${at + 2}:C${at + 2})`])
  const body = { ...START, sheets: [{ ...START.sheets[0], rows: [HEAD, ...list, ['Total', '=SUM(B2:B7)', '', '']] }] } as SheetBody
  const start = await seedLiveDocument('w', (doc) => new SharedBody(doc).change(() => body as unknown as Fields, 'seed'))
  const faults: string[] = []
  for (let seed = 1; seed <= 150; seed++) {
    const random = seededRandom(seed)
    const upTo = (count: number) => Math.floor(random() * count)
    const people = [new Person(), new Person(), new Person()]
    people.forEach(({ doc }, at) => {
      doc.clientID = at + 1
      Y.applyUpdate(doc, start, 'remote')
    })
    const deleted = new Set<string>()
    for (let step = 0; step < 10; step++) {
      const person = people[upTo(3)] as Person
      const { rows } = person.sheet
      const r = 1 + upTo(rows.length - 2)
      const [dice, column, name = ''] = [random(), upTo(2), rows[r]?.[0]]
      if (dice < 0.4) {
        const order = rows.map((_, at) => at)
        const sorted = order.slice(1, -1).sort((a, b) => `${rows[a]?.[column]}`.localeCompare(`${rows[b]?.[column]}`))
        person.change((now) => moveLines(now, 0, 'row', [0, ...(step % 2 ? sorted : sorted.reverse()), rows.length - 1]).fixed)
      } else if (dice < 0.55 && deleted.size < 4) {
        deleted.add(name)
        person.change((now) => deleteLines(now, 0, 'row', r))
      } else if (dice < 0.8) {
        person.changeSheet((sheet) => ({ ...sheet, rows: rows.with(r, (rows[r] ?? []).with(1, `${10 + step}`)) }))
      } else meet(people)
    }
    meet(people)
    meet(people)
    const [first, ...others] = people.map(({ sheet }) => JSON.stringify(sheet.rows))
    if (others.some((other) => other !== first)) faults.push(`${seed}: apart`)
    const { body: last, sheet } = people[0] as Person
    const calculator = new Calculator(last)
    const entries = sheet.rows.slice(1, -1)
    const names = entries.map(([name = '']) => name)
    if (new Set(names).size < names.length || list.some(([name = '']) => !names.includes(name) && !deleted.has(name)))
      faults.push(`${seed}: ${names}`)
    entries.forEach(([name, price], at) => {
      const results = [2, 3].map((c) => calculator.text(0, at + 1, c)).join()
      if (results !== `${Number(price) * 2},${Number(price) * 3}`) faults.push(`${seed}: ${name} has ${results} for ${price}`)
    })
    const total = calculator.text(0, sheet.rows.length - 1, 1)
    if (total !== `${entries.reduce((sum, [, price]) => sum + Number(price), 0)}`) faults.push(`${seed}: the total is ${total}`)
  }
  expect(faults).toEqual([])
})

test('what one writes while another moves its column stands in that column', async () => {
  const start = await seedLiveDocument('v', (doc) => new SharedBody(doc).change(() => START as unknown as Fields, 'seed'))
  const [ann, ben] = [new Person(), new Person()]
  for (const { doc } of [ann, ben]) Y.applyUpdate(doc, start, 'remote')
  ann.change((now) => moveLines(now, 0, 'col', [1, 2, 0, 3]).fixed)
  ben.changeSheet((sheet) => ({ ...sheet, rows: sheet.rows.with(1, ['new', '5', '=B2*2', '=SUM(B2:C2)']) }))
  meet([ann, ben])
  const rows = [
    ['Price', 'Double', 'Item', 'Both'],
    ['5', '=A2*2', 'new', '=SUM(A2:B2)'],
  ]
  expect([ann, ben].map(({ sheet }) => sheet.rows.slice(0, 2))).toEqual([rows, rows])
})

test('what was typed into a free row is taken back, and what others wrote there stays', async () => {
  const start = await seedLiveDocument('x', (doc) => new SharedBody(doc).change(() => START as unknown as Fields, 'seed'))
  const [ann, ben] = [new Person(), new Person()]
  for (const { doc } of [ann, ben]) Y.applyUpdate(doc, start, 'remote')
  const undo = new Y.UndoManager(ann.shared.map, { trackedOrigins: new Set([ann]), captureTimeout: 0 })
  ann.changeSheet((sheet) => ({ ...sheet, rows: sheet.rows.with(2, ['mine', '', '', '']) }))
  meet([ann, ben])
  ben.changeSheet((sheet) => ({ ...sheet, rows: sheet.rows.with(2, ['mine', '7', '', '']) }))
  meet([ann, ben])
  undo.undo()
  meet([ann, ben])
  expect([ann.sheet.rows[2], ben.sheet.rows[2], ann.sheet.rows.length]).toEqual([['', '7', '', ''], ['', '7', '', ''], 2 + ROWS])
})

test('a row that one inserts above a total is counted for everybody, and one that is taken back spoils no total', async () => {
  const rows = [HEAD, ['Rent', '5', '', ''], ['Food', '3', '', ''], ['Total', '=SUM(B2:B3)', '', '']]
  const body = { ...START, sheets: [{ ...START.sheets[0], rows }] } as SheetBody
  const start = await seedLiveDocument('t', (doc) => new SharedBody(doc).change(() => body as unknown as Fields, 'seed'))
  const [ann, ben] = [new Person(), new Person()]
  for (const { doc } of [ann, ben]) Y.applyUpdate(doc, start, 'remote')
  const undo = new Y.UndoManager(ann.shared.map, { trackedOrigins: new Set([ann]), captureTimeout: 0 })
  const totals = () => [ann, ben].map(({ body, sheet }) => [sheet.rows.at(-1)?.[1], new Calculator(body).text(0, sheet.rows.length - 1, 1)])
  ann.change((now) => insertLines(now, 0, 'row', 3))
  ann.write('Bus', 2)
  meet([ann, ben])
  expect(totals()).toEqual(Array(2).fill(['=SUM(B2:B4)', '10']))
  ben.change((now) => insertLines(now, 0, 'row', 4))
  ben.write('Tea', 1)
  meet([ann, ben])
  expect(totals()).toEqual(Array(2).fill(['=SUM(B2:B5)', '11']))
  while (undo.canUndo()) undo.undo()
  meet([ann, ben])
  expect(totals()).toEqual(Array(2).fill(['=SUM(B2:B5)', '9']))
})

test('merged cells, heights, groups, widths and rules stay with their rows while others insert rows above and add their own', async () => {
  const rule = { id: 'old', range: 'B2:B5', op: 'gt' as const, value: '3' }
  const merge = (r: number) => ({ r1: r, c1: 0, r2: r + 1, c2: 1 })
  const body = { ...START, sheets: [{ ...START.sheets[0], condRules: [rule], merges: [merge(3)], rowHeights: { 4: 50 } }] } as SheetBody
  const start = await seedLiveDocument('y', (doc) => new SharedBody(doc).change(() => body as unknown as Fields, 'seed'))
  const [ann, ben] = [new Person(), new Person()]
  for (const { doc } of [ann, ben]) Y.applyUpdate(doc, start, 'remote')
  ann.change((now) => insertLines(now, 0, 'row', 1, 2))
  ann.changeSheet((sheet) => ({ ...sheet, merges: [...(sheet.merges ?? []), merge(9)], colWidths: { 0: 200 } }))
  ben.changeSheet((sheet) => ({
    ...sheet,
    merges: [...(sheet.merges ?? []), merge(5)],
    rowHeights: { ...sheet.rowHeights, 6: 70 },
    rowGroups: [{ start: 2, end: 4, collapsed: true }],
    filters: { 1: ['4'] },
    colWidths: { 1: 90 },
    condRules: [...(sheet.condRules ?? []), { ...rule, id: 'new', range: 'A3' }],
  }))
  meet([ann, ben])
  expect(ann.sheet).toEqual(ben.sheet)
  const { merges, rowHeights, rowGroups, filters, colWidths, condRules } = ben.sheet
  expect({ merges, rowHeights, rowGroups, filters, colWidths }).toEqual({
    merges: [merge(5), merge(7), merge(9)],
    rowHeights: { 6: 50, 8: 70 },
    rowGroups: [{ start: 4, end: 6, collapsed: true }],
    filters: { 1: ['4'] },
    colWidths: { 0: 200, 1: 90 },
  })
  expect(condRules?.map(({ id, range }) => `${id} ${range}`)).toEqual(['old B4:B7', 'new A5'])
  ben.change((now) => deleteLines(now, 0, 'row', 1, 2))
  meet([ann, ben])
  expect([ann.sheet.merges, ann.sheet.condRules?.map(({ range }) => range)]).toEqual([
    [merge(3), merge(5), merge(7)],
    ['B2:B5', 'A3'],
  ])
})

test('what is printed and the widgets in cells follow their rows while others insert rows above', async () => {
  const widget = { id: 'w', widgetId: 'x', mode: 'cell' as const, r: 4, c: 1, x: 0, y: 0, w: 90, h: 60 }
  const body = { ...START, sheets: [{ ...START.sheets[0], printArea: 'A1:B4', repeatRows: '2:2', widgets: [widget] }] } as SheetBody
  const start = await seedLiveDocument('z', (doc) => new SharedBody(doc).change(() => body as unknown as Fields, 'seed'))
  const [ann, ben] = [new Person(), new Person()]
  for (const { doc } of [ann, ben]) Y.applyUpdate(doc, start, 'remote')
  const shown = ({ sheet }: Person) => [
    sheet.printArea,
    (sheet as { repeatRows?: string }).repeatRows,
    sheet.widgets?.map(({ id, r, c }) => `${id} ${r},${c}`),
  ]
  ann.change((now) => insertLines(now, 0, 'row', 1, 2))
  ben.changeSheet((sheet) => ({ ...sheet, printArea: 'A3:C5', widgets: [...(sheet.widgets ?? []), { ...widget, id: 'new', r: 6 }] }))
  meet([ann, ben])
  expect([shown(ann), shown(ben)]).toEqual(Array(2).fill(['A5:C7', '4:4', ['w 6,1', 'new 8,1']]))
  // Both at once: the one who takes it away, and the one who moves its rows.
  ann.change((now) => insertLines(now, 0, 'row', 0))
  ben.changeSheet(({ printArea: _, ...sheet }) => ({ ...sheet, widgets: (sheet.widgets ?? []).map((one) => ({ ...one, c: 2 })) }))
  meet([ann, ben])
  expect([shown(ann), shown(ben)]).toEqual(Array(2).fill([undefined, '5:5', ['w 7,2', 'new 9,2']]))
})
