// Tables and charts of PowerPoint.
import { SSF } from '@e965/xlsx'
import type { SeriesChartType } from '../../../shared/charts/series.ts'
import type { SlideChart } from '../../../shared/slides/types.ts'
import { all, at, childOf, childrenOf, first, isOn, numberOf, type OfficeParts, textOf, type Xml } from '../package.ts'
import { plainParagraphs } from './texts.ts'

const USUAL_POINTS = 18

/** `unit`: of the slide, in one point. */
export function tableOf(frame: Xml, unit: number): { cells: string[][]; headerRow: boolean; fontSize: number } | null {
  const table = at(frame, 'a:graphic', 'a:graphicData', 'a:tbl')
  const cells = childrenOf(table)
    .filter(({ name }) => name === 'a:tr')
    .map((row) =>
      childrenOf(row)
        .filter(({ name }) => name === 'a:tc')
        .map((cell) => plainParagraphs(childOf(cell, 'a:txBody')).join('\n')),
    )
    .filter((row) => row.length)
  if (!cells.length) return null
  const size =
    all(table, 'a:rPr')
      .map((look) => numberOf(look, 'sz'))
      .find((value) => value) ?? USUAL_POINTS * 100
  return { cells, headerRow: isOn(childOf(table, 'a:tblPr'), 'firstRow'), fontSize: Math.round((size / 100) * unit) }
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

/** Days stand in the file as numbers, with a format that says so. */
function shownDays(holder: Xml | undefined, date1904: boolean): string[] {
  const code = textOf(first(holder, 'c:formatCode')).trim()
  const texts = cached(holder)
  return SSF.is_date(code) ? texts.map((text) => (Number(text) ? SSF.format(code, Number(text), { date1904 }) : text)) : texts
}

export function chartOf(frame: Xml, slide: string, parts: OfficeParts): SlideChart | null {
  const id = at(frame, 'a:graphic', 'a:graphicData', 'c:chart')?.attribs['r:id']
  const target = parts.relations(slide).find((relation) => relation.id === id)?.target
  const chart = target ? at(parts.root(target), 'c:chart') : undefined
  const plot = childOf(chart, 'c:plotArea')
  const rows = all(plot, 'c:ser')
  const date1904 = isOn(childOf(target ? parts.root(target) : undefined, 'c:date1904'), 'val')
  if (!rows.length) return null
  const categories = rows
    .map((row) => shownDays(childOf(row, 'c:cat', 'c:xVal'), date1904))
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
