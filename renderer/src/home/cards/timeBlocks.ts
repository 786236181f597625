// The blocks of planned time that a day holds.
import { useEffect, useState } from 'react'
import { isObject } from '../../../../shared/records/common.ts'
import { addDays, startOfDay } from '../../../../shared/workItems/due.ts'
import { api } from '../../lib/api/index.ts'

export interface DayBlock {
  id: string
  title: string
  startMs: number
  endMs: number
  isMeeting: boolean
  status: string
  place: string | null
}

export function readBlocks(answer: unknown): DayBlock[] {
  if (!Array.isArray(answer)) return []
  return answer.flatMap((block: unknown) => {
    if (!isObject(block) || typeof block.id !== 'string' || typeof block.startMs !== 'number') return []
    const { id, startMs, durationMin, status } = block
    const meeting = isObject(block.meeting) ? block.meeting : null
    const minutes = typeof durationMin === 'number' ? durationMin : 0
    return {
      id,
      title: typeof block.title === 'string' ? block.title.trim() : '',
      startMs,
      endMs: startMs + minutes * 60_000,
      isMeeting: meeting !== null,
      status: String(status ?? 'planned'),
      place: typeof meeting?.location === 'string' && meeting.location ? meeting.location : null,
    }
  })
}

/** Asked anew with every minute, since other windows and the calendar change them too. */
export function useBlocksOfDay(now: number): DayBlock[] {
  const [blocks, setBlocks] = useState<DayBlock[]>([])
  useEffect(() => {
    let wanted = true
    const from = startOfDay(now)
    api.timeBlocks.list(from, startOfDay(addDays(now, 1)) - 1).then(
      (answer: unknown) => wanted && setBlocks(readBlocks(answer).filter(({ startMs }) => startMs >= from)),
      () => {},
    )
    return () => {
      wanted = false
    }
  }, [now])
  return blocks
}
