// Tables and charts of PowerPoint.
import type { SeriesChartType } from '../../../shared/charts/series.ts'
import type { SlideChart } from '../../../shared/slides/types.ts'
import { all, at, childOf, childrenOf, first, isOn, type OfficeParts, textOf, type Xml } from '../package.ts'
import { plainParagraphs } from './texts.ts'

export function tableOf(frame: Xml): { cells: string[][]; headerRow: boolean } | null {
  const table = at(frame, 'a:graphic', 'a:graphicData', 'a:tbl')
  const cells = childrenOf(table)
    .filter(({ name }) => name === 'a:tr')
    .map((row) =>
      childrenOf(row)
        .filter(({ name }) => name === 'a:tc')
        .map((cell) => plainParagraphs(childOf(cell, 'a:txBody')).join('\n')),
    )
    .filter((row) => row.length)
  return cells.length ? { cells, headerRow: isOn(childOf(table, 'a:tblPr'), 'firstRow') } : null
}

const KINDS: readonly [element: string, type: SeriesChartType][] = [
  ['c:barChart', 'bar'],
  ['c:bar3DChart', 'bar'],
  ['c:lineChart', 'line'],
  ['c:pie3DChart', 'pie'],
  ['c:pieChart', 'pie'],
  ['c:doughnutChart', 'pie'],
  ['c:areaChart', 'area'],
  ['c:scatterChart', 'scatter'],
]

/** The values as they were last shown, in their places: those that are empty are not written. */
function cached(holder: Xml | undefined): string[] {
  const values: string[] = []
  for (const point of all(holder, 'c:pt')) values[Number(point.attribs.idx) || 0] = textOf(childOf(point, 'c:v')).trim()
  return Array.from(values.slice(0, 10_000), (value) => value ?? '')
}

export function chartOf(frame: Xml, slide: string, parts: OfficeParts): SlideChart | null {
  const id = at(frame, 'a:graphic', 'a:graphicData', 'c:chart')?.attribs['r:id']
  const target = parts.relations(slide).find((relation) => relation.id === id)?.target
  const chart = target ? at(parts.root(target), 'c:chart') : undefined
  const plot = childOf(chart, 'c:plotArea')
  const rows = all(plot, 'c:ser')
  if (!rows.length) return null
  const categories = rows
    .map((row) => cached(childOf(row, 'c:cat', 'c:xVal')))
    .reduce((most, one) => (one.length > most.length ? one : most), [])
  const series = rows.map((row, index) => {
    const numbers = cached(childOf(row, 'c:val', 'c:yVal')).map((value) => Number(value))
    return {
      name: cached(childOf(row, 'c:tx'))[0] || `Series ${index + 1}`,
      values: numbers.map((value) => (Number.isFinite(value) ? value : 0)),
    }
  })
  const title = all(childOf(chart, 'c:title'), 'a:t').map(textOf).join('').trim()
  const isStacked = all(plot, 'c:grouping').some(({ attribs }) => attribs.val === 'stacked')
  return {
    type: KINDS.find(([name]) => first(plot, name))?.[1] ?? 'bar',
    ...(title && { title }),
    data: { categories: categories.length ? categories : (series[0]?.values.map((_, index) => String(index + 1)) ?? []), series },
    ...(isStacked && { stacked: true }),
  }
}
