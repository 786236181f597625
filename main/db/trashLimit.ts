// Up to when something must have been deleted to go for good. A single start with a clock that is ahead would empty the trash, so a day only
// counts once the application has been started on a later one.
import { parseJson } from '../../shared/records/common.ts'
import { getMeta, setMeta } from './session.ts'

export const PURGE_WINDOW_MS = 604_800_000
const DAY_MS = 86_400_000
const KEY = 'trash_days'

interface Days {
  /** The last start before that. */
  settled: number
  latest: number
}

function readDays(now: number): Days {
  const noted = parseJson(getMeta(KEY) ?? '')
  const [settled, latest] = Array.isArray(noted) ? noted : []
  return typeof settled === 'number' && typeof latest === 'number' ? { settled, latest } : { settled: now, latest: now }
}

function nextDays({ settled, latest }: Days, now: number): Days {
  // The clock was put right.
  if (now < latest) return { settled: Math.min(settled, now), latest: now }
  return now - latest < DAY_MS ? { settled, latest } : { settled: latest, latest: now }
}

export function trashLimit(now = Date.now()): number {
  const { settled, latest } = nextDays(readDays(now), now)
  setMeta(KEY, JSON.stringify([settled, latest]))
  return settled - PURGE_WINDOW_MS
}
