// Which currency a sheet means: the one its amounts are written with, else that of the user's region.
import { readWrittenAmount, SIGN } from './numbers.ts'

const CURRENCY = new RegExp(SIGN, 'u')
/** "€" of "12,50 €" and of "50 EUR"; letters that have no sign stand apart from the digits. */
export function currencyOf(amount: string): string | undefined {
  const sign = readWrittenAmount(amount) === undefined ? undefined : CURRENCY.exec(amount)?.[0]
  if (!sign || !/^[A-Z]{3}$/.test(sign)) return sign
  const parts = new Intl.NumberFormat('en', { style: 'currency', currency: sign, currencyDisplay: 'narrowSymbol' }).formatToParts(0)
  const short = parts.find(({ type }) => type === 'currency')?.value ?? sign
  return short === sign ? `${sign} ` : short
}

const REGIONS: Readonly<Record<string, string>> = {
  '€': 'AT BE BG CY DE EE ES FI FR GR HR IE IT LT LU LV MT NL PT SI SK',
  '£': 'GB',
  'CHF ': 'CH LI',
  '¥': 'JP CN',
  '₹': 'IN',
}
export function currencyOfRegion(locale = new Intl.NumberFormat().resolvedOptions().locale): string | undefined {
  const region = new Intl.Locale(locale).maximize().region
  return region && Object.keys(REGIONS).find((sign) => REGIONS[sign]?.split(' ').includes(region))
}
