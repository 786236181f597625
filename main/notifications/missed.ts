// Planned time of the last days that was neither done nor moved. It is brought up once after a start, in one window. Meetings and other
// appointments took place without anybody marking them, and nobody can plan them anew.
import { blockEnd, type TimeBlock } from '../../shared/records/timeBlock.ts'
import { addDays, startOfDay } from '../../shared/workItems/due.ts'
import { listBlocksInRange } from '../calendar/blocks.ts'
import { sql } from '../db/statements.ts'
import { isOpen } from '../workItems/notifications.ts'

const DAYS_BACK = 7
let wasTaken = false

export function takeMissedBlocks(now = Date.now()): TimeBlock[] {
  if (wasTaken) return []
  wasTaken = true
  const today = startOfDay(now)
  const isAppointment = sql<[string], unknown>('SELECT 1 FROM time_blocks WHERE id = ? AND file_uid IS NOT NULL')
  return listBlocksInRange(addDays(today, -DAYS_BACK), today).filter((block) => {
    const { id, status, startMs, meeting, taskId } = block
    // A night shift begins yesterday and still goes on.
    const isOver = startMs < today && blockEnd(block) <= now
    return isOver && status === 'planned' && !meeting && (!taskId || isOpen(taskId)) && !isAppointment.get(id)
  })
}
