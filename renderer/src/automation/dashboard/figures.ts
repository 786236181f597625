// What the dashboards of all modules have in common: their records have a time at which they were made.
import { sevenDayDelta, weeklyBuckets } from '../../lib/services/dashboard.ts'

export const counted = (count: number, one: string): string => `${count} ${one}${count === 1 ? '' : 's'}`

/** The figures of a tile that counts the records. */
export function growthOf(records: readonly { createdAt: number }[]) {
  const times = records.map(({ createdAt }) => createdAt)
  const points = weeklyBuckets(times, 8)
  return { value: records.length, delta: sevenDayDelta(times), sparkline: points, points }
}
