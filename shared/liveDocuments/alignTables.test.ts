import { expect, test } from 'vitest'
import { mergeBodies } from './mergeBodies.ts'

type Rows = string[][]
const paragraph = (text: string) => ({ type: 'paragraph', ...(text && { content: [{ type: 'text', text }] }) })
const inText = (rows: Rows) => {
  const cell = (text: string) => ({ type: 'tableCell', content: [paragraph(text)] })
  const table = { type: 'table', content: rows.map((row) => ({ type: 'tableRow', content: row.map(cell) })) }
  return { type: 'doc', content: [paragraph('Guests'), table, paragraph('See you')] }
}
const onSlide = (rows: Rows) => {
  // Each price is marked.
  const marks = rows.flatMap((row, r) => row.flatMap((text, c) => (/^\d/.test(text) ? [[`${r},${c}`, '#ffe']] : [])))
  const fills = marks.length ? { fills: Object.fromEntries(marks) } : {}
  return { slides: [{ id: 's', elements: [{ id: 't', type: 'table', cells: rows, ...fills }] }] }
}
const table = (...rows: string[]): Rows => rows.map((row) => row.split('|'))

const BASE = table('Dish|Price|Cook', 'Soup|3|Ann', 'Trout|9|Ben', 'Cake|4|Cid')
test.each<[string, Rows, Rows, Rows]>([
  [
    'a row inserted, words below',
    table('Dish|Price|Cook', 'Bread|1|Dan', 'Soup|3|Ann', 'Trout|9|Ben', 'Cake|4|Cid'),
    table('Dish|Price|Cook', 'Soup|3|Ann', 'Trout|9|Ben', 'Cake|4|Eve'),
    table('Dish|Price|Cook', 'Bread|1|Dan', 'Soup|3|Ann', 'Trout|9|Ben', 'Cake|4|Eve'),
  ],
  [
    'a row deleted, another price in it',
    table('Dish|Price|Cook', 'Soup|3|Ann', 'Cake|4|Cid'),
    table('Dish|Price|Cook', 'Soup|3|Ann', 'Trout|11|Ben', 'Cake|4|Cid'),
    table('Dish|Price|Cook', 'Soup|3|Ann', 'Trout|11|Ben', 'Cake|4|Cid'),
  ],
  [
    'a column deleted, a row below',
    table('Dish|Cook', 'Soup|Ann', 'Trout|Ben', 'Cake|Cid'),
    table('Dish|Price|Cook', 'Soup|3|Ann', 'Trout|9|Ben', 'Cake|4|Cid', 'Tea||Fay'),
    table('Dish|Cook', 'Soup|Ann', 'Trout|Ben', 'Cake|Cid', 'Tea|Fay'),
  ],
  [
    'a column inserted, a row moved',
    table('Dish|Plates|Price|Cook', 'Soup|12|3|Ann', 'Trout|7|9|Ben', 'Cake|20|4|Cid'),
    table('Dish|Price|Cook', 'Cake|4|Cid', 'Soup|3|Ann', 'Trout|9|Ben'),
    table('Dish|Plates|Price|Cook', 'Cake|20|4|Cid', 'Soup|12|3|Ann', 'Trout|7|9|Ben'),
  ],
])('tables in documents and on slides: %s', (_what, first, second, merged) => {
  for (const make of [inText, onSlide] as ((rows: Rows) => object)[])
    for (const [one, other] of [
      [first, second],
      [second, first],
    ] as const)
      expect(mergeBodies(make(BASE), make(one), make(other))).toEqual(make(merged))
})
