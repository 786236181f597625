// Takes what a calendar file holds onto the user's calendar, as one step to undo: new events, new times of known ones, and what was
// called off.
import { counted } from '../../../../shared/counted.ts'
import { roomOfUid } from '../../../../shared/meetings/room.ts'
import { type CalendarFile, type CalendarFileEvent, isMoved, isReworded, type KnownEvent } from '../../../../shared/records/calendar.ts'
import type { BlockMeeting } from '../../../../shared/records/timeBlock.ts'
import { showNotice } from '../notice/notices.ts'
import { useTimeBlockStore } from '../stores/timeBlocks.ts'
import { recordUndoWithToast, useUndoStore } from '../undo/undo.ts'

const NOTICE_MS = 9000

/** Where the organiser waits: a room of one's own would be empty. */
function meetingOf({ uid, joinUrl, location, description }: CalendarFileEvent): BlockMeeting | null {
  const roomId = roomOfUid(uid) ?? ''
  return roomId || joinUrl || location || description ? { roomId, invitees: [], joinUrl, location, agenda: description } : null
}

/** What it keeps of the version that called it off holds against the older letters. */
async function takeOff({ id, title, sequence }: KnownEvent, version: number): Promise<void> {
  const { update, remove } = useTimeBlockStore.getState()
  const keep = (fileSequence: number) => async () => void (await update(id, { fileSequence }))
  const off = keep(Math.max(version, sequence + 1))
  await off()
  useUndoStore.getState().record({ label: `Called off “${title}”`, undo: keep(sequence), redo: off })
  // Its week may not be loaded, and undo needs to know it all the same.
  await remove(id, 'one', { title })
}

type Taken = 'added' | 'changed' | 'removed'

async function take(event: CalendarFileEvent, cancelled: boolean): Promise<Taken | null> {
  const { create, update } = useTimeBlockStore.getState()
  const { id, title, startMs, durationMin, joinUrl, location, known, uid: fileUid, sequence: fileSequence } = event
  if (cancelled) {
    if (known) await takeOff(known, fileSequence)
    return known && 'removed'
  }
  if (event.isOff) return null
  if (!known) {
    await create({ id, title, startMs, durationMin, meeting: meetingOf(event), fileUid, fileSequence })
    return 'added'
  }
  const reworded = isReworded(event)
  if (!isMoved(event) && !reworded) return null
  const { meeting } = known
  const words = reworded && { title, meeting: meeting ? { ...meeting, joinUrl, location } : meetingOf(event) }
  const after = { startMs, durationMin, fileUid, fileSequence, ...words }
  await update(known.id, after)
  const before = { startMs: known.startMs, durationMin: known.durationMin, fileSequence: known.sequence, title: known.title, meeting }
  useUndoStore.getState().record({
    label: `Moved “${title}”`,
    undo: () => update(known.id, before),
    redo: () => update(known.id, after),
  })
  return 'changed'
}

export async function takeCalendarFile({ events, dropped, cancelled, isCut }: CalendarFile): Promise<void> {
  const { beginBatch, endBatch } = useUndoStore.getState()
  const done: Taken[] = []
  let failed = false
  beginBatch()
  try {
    for (const event of events) done.push(...[(await take(event, cancelled)) ?? []].flat())
    for (const day of dropped) {
      await takeOff(day, day.version)
      done.push('changed')
    }
  } catch (error) {
    console.error('[calendar] an event of a file could not be kept:', error)
    failed = true
  }
  const taken = done.length
  const name = events.length === 1 ? `“${events[0]?.title}”` : counted(taken, 'event')
  const isNew = done.includes('added')
  const label = cancelled ? `Took ${name} off the calendar` : isNew ? `Put ${name} on the calendar` : `Changed ${name} on the calendar`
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
  else if (!taken) {
    const text = events.every(({ isOff }) => isOff) ? 'It has been called off.' : 'All of it is on your calendar already.'
    showNotice({ text, icon: 'info' }, NOTICE_MS)
  }
}
