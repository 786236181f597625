// What every chart of a document draws: categories along one axis, and series with one value for each of them.
export interface SeriesData {
  categories: string[]
  series: { name: string; values: number[] }[]
}

export const SERIES_CHARTS = ['bar', 'line', 'pie', 'area', 'scatter'] as const
export type SeriesChartType = (typeof SERIES_CHARTS)[number]

/** Read by their places: a series may have any name, even one that another has as well. */
export function chartSeriesToRows({ categories, series }: SeriesData): { rows: { name: string; values: number[] }[]; keys: string[] } {
  const counts = new Map<string, number>()
  const keys = series.map(({ name }, at) => {
    const word = name.trim() ? name : `Series ${at + 1}`
    const count = (counts.get(word) ?? 0) + 1
    counts.set(word, count)
    return count === 1 ? word : `${word} (${count})`
  })
  const rows = categories.map((name, at) => ({
    name,
    values: series.map(({ values }) => (Number.isFinite(values[at]) ? (values[at] as number) : 0)),
  }))
  return { rows, keys }
}

/** A single row of figures, such as one for each year, would be loose points, or a pie of its first figure alone: they follow each other. */
export function inOneLine(type: SeriesChartType, data: SeriesData): SeriesData {
  const { categories, series } = data
  if (type === 'bar' || type === 'scatter' || categories.length !== 1 || series.length < 2) return data
  return {
    categories: series.map(({ name }) => name),
    series: [{ name: categories[0] ?? '', values: series.map(({ values }) => values[0] ?? 0) }],
  }
}
