// Tables and charts of PowerPoint.
import { SSF } from '@e965/xlsx'
import type { SeriesChartType } from '../../../shared/charts/series.ts'
import { readColour } from '../../../shared/colours.ts'
import type { CellLook, SlideChart, TableElement } from '../../../shared/slides/types.ts'
import { all, at, childOf, childrenOf, first, isOn, numberOf, type OfficeParts, textOf, type Xml } from '../package.ts'
import { colorIn, type ThemeColors } from './colors.ts'
import { tableStyleOf } from './tableStyle.ts'
import { plainParagraphs } from './texts.ts'

const USUAL_POINTS = 18

type ReadTable = Pick<TableElement, 'cells' | 'headerRow' | 'fontSize' | 'merges' | 'fills' | 'looks' | 'columnWidths' | 'accent'>

/** Black, white and the greys between them are the ink of the page. */
function isTinted(color: string): boolean {
  const channels = readColour(color) ?? [0]
  return Math.max(...channels) - Math.min(...channels) >= 24
}

/** What all words of a cell have; those of a head row are bold by themselves. */
function lookOfWords(body: Xml | undefined, isHead: boolean, theme: ThemeColors): CellLook {
  const looks = all(body, 'a:r').map((run) => childOf(run, 'a:rPr'))
  const isAll = (holds: (look: Xml | undefined) => boolean) => looks.length > 0 && looks.every(holds)
  const color = colorIn(childOf(looks[0], 'a:solidFill'), theme)
  const side = at(body, 'a:p', 'a:pPr')?.attribs.algn
  return {
    ...(!isHead && isAll((look) => isOn(look, 'b')) && { bold: true }),
    ...(isAll((look) => isOn(look, 'i')) && { italic: true }),
    ...(isAll((look) => (look?.attribs.u ?? 'none') !== 'none') && { underline: true }),
    ...(color && isTinted(color) && isAll((look) => colorIn(childOf(look, 'a:solidFill'), theme) === color) && { color }),
    ...((side === 'ctr' || side === 'r') && { align: side === 'r' ? ('right' as const) : ('center' as const) }),
  }
}

/** `unit`: of the slide, in one point. */
export function tableOf(frame: Xml, unit: number, theme: ThemeColors, parts: OfficeParts): ReadTable | null {
  const table = at(frame, 'a:graphic', 'a:graphicData', 'a:tbl')
  const merges: NonNullable<TableElement['merges']> = []
  const fills: Record<string, string> = {}
  const looks: Record<string, CellLook> = {}
  const headerRow = isOn(childOf(table, 'a:tblPr'), 'firstRow')
  const rows = childrenOf(table)
    .filter(({ name }) => name === 'a:tr')
    .map((row) => childrenOf(row).filter(({ name }) => name === 'a:tc'))
    .filter((row) => row.length)
  if (!rows.length) return null
  const style = tableStyleOf(table, { rows: rows.length, cols: rows[0]?.length ?? 0 }, parts, theme)
  const cells = rows.map((row, r) =>
    row.map((cell, c) => {
      const block = { r, c, rows: numberOf(cell, 'rowSpan') ?? 1, cols: numberOf(cell, 'gridSpan') ?? 1 }
      if (block.rows * block.cols > 1) merges.push(block)
      const look = childOf(cell, 'a:tcPr')
      const fill = colorIn(childOf(look, 'a:solidFill'), theme) ?? (childOf(look, 'a:noFill') ? undefined : style.fillAt(r, c))
      if (fill) fills[`${r},${c}`] = fill
      const words = childOf(cell, 'a:txBody')
      const own = lookOfWords(words, headerRow && r === 0, theme)
      if (Object.keys(own).length) looks[`${r},${c}`] = own
      return plainParagraphs(words).join('\n')
    }),
  )
  const edge = colorIn(at(rows[0]?.[0], 'a:tcPr', 'a:lnB', 'a:solidFill'), theme) ?? style.edge
  const widths = childrenOf(childOf(table, 'a:tblGrid')).map((column) => Math.round((numberOf(column, 'w') ?? 0) / 12_700))
  const hasWidths = widths.length === cells[0]?.length && widths.every((width) => width > 0) && new Set(widths).size > 1
  const size =
    all(table, 'a:rPr')
      .map((look) => numberOf(look, 'sz'))
      .find((value) => value) ?? USUAL_POINTS * 100
  return {
    cells,
    headerRow,
    fontSize: Math.round((size / 100) * unit),
    ...(merges.length > 0 && { merges }),
    ...(Object.keys(fills).length > 0 && { fills }),
    ...(Object.keys(looks).length > 0 && { looks }),
    ...(hasWidths && { columnWidths: widths }),
    ...(edge && { accent: edge }),
  }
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

/** Of a hundred in each place, as a chart shows them whose piles are all equally high. */
const inShares = (series: SlideChart['data']['series']): SlideChart['data']['series'] =>
  series.map(({ name, values }) => ({
    name,
    values: values.map((value, at) => {
      const total = series.reduce((sum, one) => sum + Math.abs(one.values[at] ?? 0), 0)
      return total ? Math.round((value / total) * 1000) / 10 : 0
    }),
  }))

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
  const head = childOf(chart, 'c:title')
  const own = all(head, 'a:t').map(textOf).join('').trim()
  // Without words of its own, a title says what the one series is called.
  const title = own || (head && series.length === 1 ? series[0]?.name : '')
  const groupings = all(plot, 'c:grouping').map(({ attribs }) => attribs.val)
  const isShared = groupings.includes('percentStacked')
  const isStacked = isShared || groupings.includes('stacked')
  const type = KINDS.find(([name]) => first(plot, name))?.[1] ?? 'bar'
  const smooth = all(plot, 'c:smooth').map((one) => isOn(one, 'val'))
  const isStraight = (type === 'line' || type === 'area') && !smooth.includes(true)
  return {
    type,
    ...(title && { title }),
    data: {
      categories: categories.length ? categories : (series[0]?.values.map((_, index) => String(index + 1)) ?? []),
      series: isShared ? inShares(series) : series,
    },
    ...(isStacked && { stacked: true }),
    ...(isStraight && { straight: true }),
  }
}
