// Up to when something must have been deleted to go for good. A clock that is ahead would empty the trash at the next start, so time is
// counted in days on which the application was started: however far the clock jumps, that is one day.
import { parseJson } from '../../shared/records/common.ts'
import { getMeta, setMeta } from './session.ts'

export const PURGE_WINDOW_MS = 604_800_000
const DAY_MS = 86_400_000
/** Seven whole days, and one more that may be a jump of the clock. */
const COUNTED_STARTS = 9
const KEY = 'trash_days'

/** The starts that were at least a day apart. Later ones than now come from a clock that was put right. */
function countedStarts(now: number): number[] {
  const noted = parseJson(getMeta(KEY) ?? '')
  const starts = (Array.isArray(noted) ? noted : []).filter((at): at is number => typeof at === 'number' && at <= now)
  const last = starts.at(-1)
  return last !== undefined && now - last < DAY_MS ? starts : [...starts, now].slice(-COUNTED_STARTS)
}

export function trashLimit(now = Date.now()): number {
  const starts = countedStarts(now)
  setMeta(KEY, JSON.stringify(starts))
  const [first = now] = starts
  return starts.length < COUNTED_STARTS ? first - PURGE_WINDOW_MS : first
}
