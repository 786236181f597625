// How long something is thought to take, as people write it.
import { readNumber } from '../cellValues.ts'
import { readLength, withoutLength } from '../planner/intent.ts'
import { regionOf } from '../sheets/region.ts'

export const WORKDAY_MINUTES = 480
const UNITS = { m: 1, h: 60, d: WORKDAY_MINUTES, w: 5 * WORKDAY_MINUTES } as const
const AMOUNT = /^(.*?)\s*(?:(m)(?:in(?:ute)?s?)?|(h)(?:(?:ou)?rs?)?|(d)(?:ays?)?|(w)(?:(?:ee)?ks?)?)?\.?\s*$/i

/** The minutes of "3 days" and "2 weeks" of work, of "40h", "1,5 hours" and "90 min". A number alone counts what its field asks for. */
export function readEstimate(text: string, asked: keyof typeof UNITS): number | null {
  const [, amount = '', ...units] = AMOUNT.exec(text) ?? []
  const unit = units.find(Boolean)?.toLowerCase() as keyof typeof UNITS | undefined
  const number = readNumber(amount, regionOf())
  // "2 days 4h" is more than its hours.
  if (number === null) return /\d/.test(withoutLength(text)) ? null : (readLength(text)?.minutes ?? null)
  return number < 0 ? null : Math.round(number * UNITS[unit ?? asked])
}
