// Planned time of the last days that was neither done nor moved. It is brought up once after a start, in one window.
import type { TimeBlock } from '../../shared/records/timeBlock.ts'
import { addDays, startOfDay } from '../../shared/workItems/due.ts'
import { listBlocksInRange } from '../calendar/blocks.ts'

const DAYS_BACK = 7
let wasTaken = false

export function takeMissedBlocks(now = Date.now()): TimeBlock[] {
  if (wasTaken) return []
  wasTaken = true
  const today = startOfDay(now)
  return listBlocksInRange(addDays(today, -DAYS_BACK), today).filter(({ status, startMs }) => status === 'planned' && startMs < today)
}
