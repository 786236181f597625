import { expect, test } from 'vitest'
import { chartSeriesToRows } from '../../../../shared/charts/series.ts'
import { chartDataFromRange, figuresAround, newChart } from './chartSpec.ts'

const reader = (rows: readonly string[]) => {
  const cells = rows.map((row) => row.split('|'))
  return (r: number, c: number) => cells[r]?.[c] ?? ''
}
const whole = (rows: readonly string[]) => ({ r0: 0, c0: 0, r1: rows.length - 1, c1: (rows[0]?.split('|').length ?? 1) - 1 })

test('a new chart knows names from figures, and draws what the cells show', () => {
  const table = ['|Sales|Cost', 'Jan|10|4', 'Feb| 20 |oops', 'Mar||6']
  const chart = newChart('one', 'bar', whole(table), reader(table))
  expect(chart).toEqual({ id: 'one', type: 'bar', range: 'A1:C4', headerRow: true, headerCol: true })
  expect(chartDataFromRange(chart, reader(table))).toEqual({
    categories: ['Jan', 'Feb', 'Mar'],
    series: [
      { name: 'Sales', values: [10, 20, 0] },
      { name: 'Cost', values: [4, 0, 6] },
    ],
  })
  const figures = ['1|2', '3|4']
  const plain = newChart('two', 'line', whole(figures), reader(figures))
  expect(chartDataFromRange(plain, reader(figures))).toEqual({
    categories: ['Row 1', 'Row 2'],
    series: [
      { name: 'Series 1', values: [1, 3] },
      { name: 'Series 2', values: [2, 4] },
    ],
  })
  const hours = ['8:30', '0:45']
  expect(chartDataFromRange(newChart('three', 'bar', whole(hours), reader(hours)), reader(hours)).series[0]?.values).toEqual([8.5, 0.75])
  expect(chartDataFromRange({ range: '#REF!' }, reader(figures))).toEqual({ categories: [], series: [] })
})

test.each([
  [['Year|Members', '2024|325', '2025|340'], ['2024', '2025'], ['Members']],
  [
    ['Kind|2024|2025', 'Bar|90|80', 'Fuel|30|20'],
    ['Bar', 'Fuel'],
    ['2024', '2025'],
  ],
  [['2024|325', '2025|340'], ['2024', '2025'], ['Men']],
  [['Month|Net', '1|38', '2|26', '3|17'], ['1', '2', '3'], ['Net']],
  [['09:00|3', '10:00|5'], ['09:00', '10:00'], ['Men']],
  [['Item|Date|Price', 'Clay|2026-03-01|12.5', 'Ink||8'], ['Clay', 'Ink'], ['Price']],
  [
    ['|09:00|10:00', 'Mon|3|0', 'Tue|5|4'],
    ['Mon', 'Tue'],
    ['09:00', '10:00'],
  ],
  [
    ['1999|2001', '1987|2010'],
    ['Row 1', 'Row 2'],
    ['Series 1', 'Men'],
  ],
])('years and counted lines beside amounts name them, and headings of the sheet name the rest: %j', (rows, categories, names) => {
  const data = chartDataFromRange(newChart('one', 'bar', whole(rows), reader(rows)), reader(rows), ['A', 'Men', 'C'])
  expect([data.categories, data.series.map(({ name }) => name)]).toEqual([categories, names])
})

test('series keep their values whatever they are called', () => {
  const series = ['name', 'Sales', 'Sales', ' '].map((name, at) => ({ name, values: [at + 1] }))
  expect(chartSeriesToRows({ categories: ['Jan'], series })).toEqual({
    rows: [{ name: 'Jan', values: [1, 2, 3, 4] }],
    keys: ['name', 'Sales', 'Sales (2)', 'Series 4'],
  })
})

test.each([
  [['Date|Shop|Paid|Note', '2026-03-01|Bakery|€4.20|x', '2026-03-02|Kiosk|€9|'], 0, [1, 2]],
  [['Kind|2025|2026', 'Bar|90|80', 'Fuel|30|n/a', 'Tea|1|2', 'Ink|3|4'], 2, [0, 2]],
  [['No|Name|Code|Hours', '1|Ann|01067|8:30', '2|Bob|01069|7:00'], 0, [2, 3]],
  [['Year|Members', '2024|325', '2025|340'], 0, [0, 1]],
  [['5', '6'], 0, [0, 0]],
  [['Name|Town', 'Ann|Ulm'], 1, null],
])('one cell of %j stands for the figures around it and their names', (rows, column, columns) => {
  const found = figuresAround(whole(rows), column, reader(rows))
  expect(found && [found.c0, found.c1]).toEqual(columns)
})
