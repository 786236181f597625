import { expect, it } from 'vitest'
import { findInPdf } from './pdfSearch.ts'

const run = (text: string, ends = false) => ({ text, ends, x: 0, y: 0, width: 10, size: 1, font: 'serif', angle: 0 })
const pages = [[run('The ki'), run('ln and the', true), run('Kiln shelf')], [run('kiln')]]

it('finds words across the pieces of a line and across lines', () => {
  expect(findInPdf(pages, ' KILN ').map(({ page, parts }) => [page, parts.length])).toEqual([
    [0, 2],
    [0, 1],
    [1, 1],
  ])
  expect(findInPdf(pages, 'the kiln')).toEqual([
    {
      page: 0,
      parts: [
        { run: 0, from: 0, to: 6 },
        { run: 1, from: 0, to: 2 },
      ],
    },
    {
      page: 0,
      parts: [
        { run: 1, from: 7, to: 10 },
        { run: 2, from: 0, to: 4 },
      ],
    },
  ])
  expect(findInPdf(pages, '  ')).toEqual([])
})
