// How the user's region writes days and amounts: "1/5/2026" and "1.200" mean one thing here and another there.
export interface Region {
  /** 1/5/2026 is 5 January. */
  monthFirst: boolean
  /** 1.200 is twelve hundred, and 1,200 little more than one. */
  decimalComma: boolean
}

const partsOf = (locale: string | undefined) => ({
  day: new Intl.DateTimeFormat(locale).formatToParts(0).map(({ type }) => type),
  decimal: new Intl.NumberFormat(locale).formatToParts(0.5).find(({ type }) => type === 'decimal')?.value,
})

/** How the user's region writes; another one for tests. */
export function regionOf(locale?: string): Region {
  const { day, decimal } = partsOf(locale)
  return { monthFirst: day.indexOf('month') < day.indexOf('day') && day[0] !== 'year', decimalComma: decimal === ',' }
}

const SINGLE_GROUP = /^([^\d.,]*)([1-9]\d{0,2})((?:\.\d{3})+|,\d{3})([^\d.,]*)$/

/** An amount that only the region tells, written so that everybody reads the same: "1.200" and "1,200" are "1200" and "1.200" there. */
export function settleAmount(text: string, { decimalComma }: Pick<Region, 'decimalComma'>): string {
  const group = decimalComma ? SINGLE_GROUP.exec(text) : null
  if (!group) return text
  const [, before, whole, rest = '', after] = group
  return `${before}${whole}${rest.startsWith(',') ? rest.replace(',', '.') : rest.replaceAll('.', '')}${after}`
}
