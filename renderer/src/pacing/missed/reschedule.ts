// Finds new time for what was planned and never happened. The old block keeps its honest record.

import { counted } from '../../../../shared/counted.ts'
import { findFreeWindows, nextDay } from '../../../../shared/planner/freeTime.ts'
import type { PlannerSettings } from '../../../../shared/planner/settings.ts'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { closeActionFor } from '../../../../shared/workItems/intents.ts'
import { isLiveWorkItem } from '../../../../shared/workItems/items.ts'
import { getPlannerSettings } from '../../calendar/index.ts'
import { api } from '../../lib/api/index.ts'
import { offerLetterToGuests } from '../../lib/services/meetingGuests.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { recordUndo, recordUndoWithToast, useUndoStore } from '../../lib/undo/undo.ts'
import { closeTask } from '../../workItems/index.ts'

const LEAST_MIN = 15
const DAYS_AHEAD = 8
const QUARTER_MS = 15 * 60_000
export interface Slot {
  startMs: number
  durationMin: number
}

export function findRescheduleSlot(
  blocks: readonly TimeBlock[],
  placed: readonly Slot[],
  dayStart: number,
  durationMin: number,
  settings: PlannerSettings,
  now: number,
): Slot | null {
  const taken = placed.map((slot) => ({ ...slot, status: 'planned', meeting: null, taskId: null }))
  const needed = Math.min(durationMin, LEAST_MIN)
  for (const { startMs, endMs } of findFreeWindows([...blocks, ...taken], dayStart, settings, now)) {
    const room = Math.floor((endMs - startMs) / 60_000)
    if (room >= needed) return { startMs, durationMin: Math.min(durationMin, room) }
  }
  return null
}

/** First the new time, then the mark: a failure between them loses nothing. */
async function move(missed: TimeBlock, slot: Slot): Promise<void> {
  const { id, taskId, title, meeting, status } = missed
  const { create, update } = useTimeBlockStore.getState()
  const block = await create({ taskId, title, meeting, origin: 'manual', ...slot })
  const mark = async () => {
    await update(id, { status: 'missed' })
    offerLetterToGuests(missed, block)
  }
  const unmark = async () => {
    await update(id, { status })
    offerLetterToGuests(block, missed)
  }
  await mark()
  // Undone, it is offered again at the next launch.
  recordUndo({ label: 'Missed block', undo: unmark, redo: mark })
}

async function inOneStep(label: string, work: () => Promise<void>): Promise<void> {
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    await work()
  } finally {
    endBatch(label)
  }
}

/** False when the user has thought better of it. */
export async function finishMissedBlock({ id, status }: TimeBlock, title: string, item: WorkItem | undefined): Promise<boolean> {
  const mark = () => useTimeBlockStore.getState().update(id, { status: 'done' })
  let isDone = true
  await inOneStep(`Finished “${title}”`, async () => {
    if (item) {
      await closeTask(item, closeActionFor(item.intentClass).state)
      isDone = !useWorkItemStore.getState().items.some((now) => now.id === item.id && isLiveWorkItem(now))
    }
    if (!isDone) return
    await mark()
    recordUndoWithToast({
      label: title,
      toastIcon: 'event_available',
      undo: () => useTimeBlockStore.getState().update(id, { status }),
      redo: mark,
    })
  })
  return isDone
}

export async function rescheduleMissedBlock(block: TimeBlock, dayStart: number): Promise<void> {
  const blocks = await api.timeBlocks.list(dayStart, nextDay(dayStart))
  const found = findRescheduleSlot(blocks, [], dayStart, block.durationMin, getPlannerSettings(), Date.now())
  const old = new Date(block.startMs)
  // In the evening that hour of today is over, and the time would slip past once more.
  const soon = Math.ceil(Date.now() / QUARTER_MS) * QUARTER_MS
  const sameTime = Math.max(new Date(dayStart).setHours(old.getHours(), old.getMinutes(), 0, 0), soon)
  await inOneStep('Rescheduled 1 missed block', () => move(block, found ?? { startMs: sameTime, durationMin: block.durationMin }))
}

/** The number of those that found a place in the coming days. */
export async function rescheduleAllMissedBlocks(missed: readonly TimeBlock[]): Promise<number> {
  const now = Date.now()
  const today = new Date(now).setHours(0, 0, 0, 0)
  const days = [today]
  while (days.length < DAYS_AHEAD) days.push(nextDay(days.at(-1) ?? today))
  const blocks = await api.timeBlocks.list(today, nextDay(days.at(-1) ?? today))
  const placed: Slot[] = []
  const moves: [TimeBlock, Slot][] = []
  for (const block of missed) {
    for (const day of days) {
      const slot = findRescheduleSlot(blocks, placed, day, block.durationMin, getPlannerSettings(), now)
      if (!slot) continue
      placed.push(slot)
      moves.push([block, slot])
      break
    }
  }
  await inOneStep(`Rescheduled ${counted(moves.length, 'missed block')}`, async () => {
    for (const [block, slot] of moves) await move(block, slot)
  })
  return moves.length
}
