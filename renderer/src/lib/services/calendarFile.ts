// Takes what a calendar file holds onto the user's calendar, as one step to undo: new events, new times of known ones, and what was
// called off.
import { counted } from '../../../../shared/counted.ts'
import { newId } from '../../../../shared/newId.ts'
import { type CalendarFile, type CalendarFileEvent, isMoved } from '../../../../shared/records/calendar.ts'
import type { BlockMeeting } from '../../../../shared/records/timeBlock.ts'
import { showNotice } from '../notice/notices.ts'
import { useTimeBlockStore } from '../stores/timeBlocks.ts'
import { recordUndoWithToast, useUndoStore } from '../undo/undo.ts'

const NOTICE_MS = 9000

const meetingOf = ({ joinUrl, location, description }: CalendarFileEvent): BlockMeeting | null =>
  joinUrl || location || description ? { roomId: newId(), invitees: [], joinUrl, location, agenda: description } : null

async function take(event: CalendarFileEvent, cancelled: boolean): Promise<boolean> {
  const { create, update, remove } = useTimeBlockStore.getState()
  const { id, title, startMs, durationMin, known, uid: fileUid, sequence: fileSequence } = event
  if (cancelled) {
    // Its week may not be loaded, and undo needs to know it all the same.
    if (known) await remove(known.id, 'one', { title })
    return known !== null
  }
  if (!known) {
    await create({ id, title, startMs, durationMin, meeting: meetingOf(event), fileUid, fileSequence })
    return true
  }
  if (!isMoved(event)) return false
  const after = { startMs, durationMin, fileUid, fileSequence }
  await update(known.id, after)
  const before = { startMs: known.startMs, durationMin: known.durationMin, fileSequence: known.sequence }
  useUndoStore.getState().record({
    label: `Moved “${title}”`,
    undo: () => update(known.id, before),
    redo: () => update(known.id, after),
  })
  return true
}

export async function takeCalendarFile({ events, cancelled, isCut }: CalendarFile): Promise<void> {
  const { beginBatch, endBatch } = useUndoStore.getState()
  let taken = 0
  let failed = false
  beginBatch()
  try {
    for (const event of events) if (await take(event, cancelled)) taken++
  } catch (error) {
    console.error('[calendar] an event of a file could not be kept:', error)
    failed = true
  }
  const name = events.length === 1 ? `“${events[0]?.title}”` : counted(taken, 'event')
  const label = cancelled ? `Took ${name} off the calendar` : `Put ${name} on the calendar`
  const nothing = async () => {}
  if (taken) recordUndoWithToast({ label, toastIcon: 'event_available', undo: nothing, redo: nothing })
  endBatch(label)
  if (failed)
    showNotice(
      { text: `Only ${taken} of ${counted(events.length, 'event')} could be saved. Try again for the rest.`, icon: 'error' },
      NOTICE_MS,
    )
  else if (isCut)
    showNotice({ text: `The file has more events than that: the first ${events.length} were taken.`, icon: 'info' }, NOTICE_MS)
  else if (!taken) showNotice({ text: 'All of it is on your calendar already.', icon: 'info' }, NOTICE_MS)
}
