import { expect, test } from 'vitest'
import { chartToSvg } from './chartSvg.ts'

/** From top to bottom, in the order in which they are drawn. */
const barsOf = (svg: string) =>
  [...svg.matchAll(/<rect x="[\d.]+" y="([\d.]+)" width="[\d.]+" height="([\d.]+)" fill="#(?:6366f1|0ea5e9)"\/>/g)]
    .slice(0, -2)
    .map(([, y, height]) => ({
      from: Number(y),
      to: Math.round(10 * (Number(y) + Number(height))) / 10,
    }))
const data = {
  categories: ['Jan', 'Feb'],
  series: [
    { name: 'In', values: [40, -30] },
    { name: 'Out', values: [-20, -10] },
  ],
}
// 100 high, from -40 to 40.
const draw = (stacked: boolean) => barsOf(chartToSvg({ type: 'bar', data, stacked }, 300, 154))

test('what is less than nothing hangs from the line, in a pile of its own', () => {
  expect(draw(false)).toEqual([
    { from: 8, to: 58 },
    { from: 58, to: 95.5 },
    { from: 58, to: 83 },
    { from: 58, to: 70.5 },
  ])
  expect(draw(true)).toEqual([
    { from: 8, to: 58 },
    { from: 58, to: 95.5 },
    { from: 58, to: 83 },
    { from: 95.5, to: 108 },
  ])
})

test('the axis has the steps that the screen shows', () => {
  const steps = (...values: number[]) => {
    const svg = chartToSvg({ type: 'bar', data: { categories: values.map(String), series: [{ name: '', values }] } }, 600, 400)
    return [...svg.matchAll(/text-anchor="end">([^<]*)</g)].map(([, step]) => step).join(' ')
  }
  expect([steps(500), steps(81, 3), steps(-5, 7), steps(0)]).toEqual(['0 200 400 600', '0 50 100', '-5 0 5 10', '0 0.5 1'])
})

test('names below the axis stand beside each other, and long ones end with a sign', () => {
  const names = (categories: string[]) => {
    const svg = chartToSvg({ type: 'line', data: { categories, series: [{ name: '', values: [] }] } }, 352, 154)
    return [...svg.matchAll(/text-anchor="middle">([^<]*)</g)].map(([, name]) => name)
  }
  const days = Array.from({ length: 30 }, (_, at) => `2026-03-${10 + at}`)
  expect(names(days)).toEqual(['2026-03-10', '2026-03-16', '2026-03-22', '2026-03-28', '2026-03-34'])
  expect(names(['Clay from a quarry far away', 'Glaze', 'Gas'])).toEqual(['Clay from a qua…', 'Glaze', 'Gas'])
})
