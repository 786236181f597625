import { expect, test } from 'vitest'
import type { CalendarFileEvent } from '../../../../shared/records/calendar.ts'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { answerCalls } from '../api/fakeApi.ts'
import { useUndoStore } from '../undo/undo.ts'
import { takeCalendarFile } from './calendarFile.ts'

const HOUR = 3_600_000
const event = (more: Partial<CalendarFileEvent>): CalendarFileEvent => ({
  ...{ id: 'file-a', uid: 'a', title: 'Roof terrace', startMs: 14 * HOUR, durationMin: 60, allDay: false, sequence: 0 },
  ...{ location: null, description: null, joinUrl: null, organizer: null, known: null, isOff: false },
  ...more,
})

test('what a letter calls off comes back by undo, also when its week is not on the screen', async () => {
  let isThere = true
  const block = { id: 'file-a', title: 'Roof terrace' } as TimeBlock
  answerCalls({
    timeBlocks: {
      list: () => [],
      update: () => block,
      delete() {
        isThere = false
        return true
      },
      restore() {
        isThere = true
        return block
      },
    },
  })
  const known = { id: 'file-a', title: 'Roof terrace', startMs: 14 * HOUR, durationMin: 60, sequence: 0, meeting: null }
  await takeCalendarFile({ events: [event({ known })], dropped: [], answer: null, cancelled: true, isCut: false })
  expect(isThere).toBe(false)
  await useUndoStore.getState().undo()
  expect(isThere).toBe(true)
})

test.each([
  ['meet-a-b@ombridesk', 'meet-a-b'],
  ['lunch@example.org', ''],
])('whoever takes the invitation %s joins its organiser in the room “%s”', async (uid, roomId) => {
  const core = answerCalls({ timeBlocks: { create: (draft) => ({ ...draft, seriesId: null }) as TimeBlock, list: () => [] } })
  await takeCalendarFile({ events: [event({ uid, location: 'Town hall' })], dropped: [], answer: null, cancelled: false, isCut: false })
  expect(core.argsOf('timeblocks:create')[0]?.[0]).toMatchObject({ meeting: { roomId, location: 'Town hall' } })
})

test.each([
  { version: 'a newer', sequence: 2, moves: 1 },
  { version: 'the same', sequence: 1, moves: 1 },
  { version: 'an outdated', sequence: 0, moves: 0 },
])('$version version of an invitation moves its appointment $moves times', async ({ sequence, moves }) => {
  const core = answerCalls({ timeBlocks: { update: () => ({ id: 'file-a' }) as TimeBlock } })
  const known = { id: 'file-a', title: 'Roof terrace', startMs: 16 * HOUR, durationMin: 60, sequence: 1, meeting: null }
  await takeCalendarFile({ events: [event({ known, sequence })], dropped: [], answer: null, cancelled: false, isCut: false })
  expect(core.argsOf('timeblocks:update')).toHaveLength(moves)
})
