// What the editor of an item holds, and the change that follows from it: only what the user changed is written.
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { normalizeAssigneeIds, parseAssigneeIds } from '../../../shared/workItems/assignees.ts'
import { dueAtMoment, dueOnDay, parseDueValue } from '../../../shared/workItems/due.ts'
import { intentClassOf } from '../../../shared/workItems/intents.ts'
import type { WorkItemPatch } from '../../../shared/workItems/items.ts'
import { formatMentions, type ItemMention, parseMentions } from '../../../shared/workItems/mentions.ts'
import { formatTags, parseTags } from '../../../shared/workItems/tags.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { personName } from '../lib/services/personName.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { tellNodeChange } from '../lib/stores/nodeChanges.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { usePeopleStore } from '../lib/stores/people.ts'
import { announceWorkItems, useWorkItemStore } from '../lib/stores/workItems.ts'
import { recordUndo, recordUndoWithToast } from '../lib/undo/undo.ts'
import { readMeetingFields } from '../workItems/index.ts'
import { changeItemBlock } from './meetingTimes.ts'

export interface ItemEdits {
  title: string
  notes: string
  intentClass: string
  /** "YYYY-MM-DD", or empty. */
  dueDay: string
  /** "HH:MM"; empty: sometime that day. */
  dueTime: string
  assigneeIds: string[]
  urgency: string
  tags: string[]
  mentions: ItemMention[]
  deskId: string
  meetDay: string
  /** "HH:MM". */
  meetTime: string
  meetMinutes: string
  meetUrl: string
  meetLocation: string
  meetAttendees: string
  meetRsvp: string
}

const two = (value: number) => String(value).padStart(2, '0')
function dayText(time: number | undefined): string {
  if (time === undefined) return ''
  const date = new Date(time)
  return `${String(date.getFullYear()).padStart(4, '0')}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
}

const timeText = (time: number | undefined): string => {
  const date = new Date(time ?? 0)
  return time === undefined ? '' : `${two(date.getHours())}:${two(date.getMinutes())}`
}

export function readItemEdits(item: WorkItem): ItemEdits {
  const due = parseDueValue(item.dueAt)
  const dueMoment = due && !due.allDay ? due.ms : undefined
  // "Dentist on Friday at 3:30" was captured with its time; that is when the meeting is.
  const meets = readMeetingFields(item).startAtMs ?? (intentClassOf(item) === 'to_meet' ? dueMoment : undefined)
  return {
    title: item.title,
    notes: item.description,
    intentClass: intentClassOf(item),
    dueDay: dayText(due?.ms),
    dueTime: timeText(dueMoment),
    assigneeIds: parseAssigneeIds(item.assigneeIds),
    urgency: item.wiUrgency || 'normal',
    tags: parseTags(item.tags),
    mentions: parseMentions(item.mentions),
    deskId: item.parentId ?? '',
    meetDay: dayText(meets),
    meetTime: timeText(meets),
    meetMinutes: item.meetDurationMin ? String(item.meetDurationMin) : '',
    meetUrl: item.meetUrl ?? '',
    meetLocation: item.meetLocation ?? '',
    meetAttendees: item.meetAttendees ?? '',
    meetRsvp: item.meetRsvp ?? '',
  }
}

/** What was due when it takes place stays so, unless another day or hour was chosen for that: it would be called past due before it begins. */
export function withDue(item: WorkItem, edits: ItemEdits, part: Partial<Pick<ItemEdits, 'meetDay' | 'meetTime'>>): Partial<ItemEdits> {
  const was = readItemEdits(item)
  if (!was.dueTime || was.dueDay !== was.meetDay || was.dueTime !== was.meetTime) return part
  // A field that is being typed in is empty now and then.
  const follows = (due: string, before: string, meets: string) => due === before || due === meets || !meets
  return {
    ...part,
    ...(part.meetDay && follows(edits.dueDay, was.dueDay, edits.meetDay) && { dueDay: part.meetDay }),
    ...(part.meetTime && follows(edits.dueTime, was.dueTime, edits.meetTime) && { dueTime: part.meetTime }),
  }
}

/** A date field reports the year 0002 while "2026" is being typed. */
export const isWholeDay = (day: string): boolean => day === '' || Number(day.slice(0, 4)) >= 1900

function localTime(day: string, time: string): number {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number)
  const [hour = 0, minute = 0] = (time || '09:00').split(':').map(Number)
  return new Date(year, month - 1, date, hour, minute).getTime()
}

const orNull = (text: string): string | null => text.trim() || null

export const meetStartOf = ({ meetDay, meetTime }: ItemEdits): string | null =>
  meetDay ? new Date(localTime(meetDay, meetTime)).toISOString() : null

export const meetingPatch = (edits: ItemEdits) => ({
  meetStartAt: meetStartOf(edits),
  meetDurationMin: Math.round(Number(edits.meetMinutes)) || null,
  meetUrl: orNull(edits.meetUrl),
  meetLocation: orNull(edits.meetLocation),
  meetAttendees: orNull(edits.meetAttendees),
  meetRsvp: edits.meetRsvp || null,
})

function dueOf({ dueDay, dueTime }: ItemEdits): string | null {
  if (!dueDay) return null
  return dueTime ? dueAtMoment(localTime(dueDay, dueTime)) : dueOnDay(localTime(dueDay, '12:00'))
}

interface ItemChange {
  patch: WorkItemPatch
  /** What puts the same fields back. */
  back: WorkItemPatch
}

function changeOf(item: WorkItem, edits: ItemEdits): ItemChange {
  const before = readItemEdits(item)
  const whole = (from: ItemEdits): WorkItemPatch => ({
    title: from.title.trim(),
    notes: from.notes,
    intentClass: from.intentClass,
    dueAt: dueOf(from),
    assigneeIds: normalizeAssigneeIds(from.assigneeIds) || null,
    // A focus task is a desk task: it has none of these.
    ...(item.kind === 'work_item' && {
      wiUrgency: from.urgency === 'normal' ? null : from.urgency,
      tags: formatTags(from.tags),
      mentions: formatMentions(from.mentions),
      ...(edits.intentClass === 'to_meet' && meetingPatch(from)),
    }),
  })
  const [old, next] = [whole(before), whole(edits)]
  const changed = (Object.keys(next) as (keyof WorkItemPatch)[]).filter((key) => next[key] !== old[key])
  const only = (from: WorkItemPatch): WorkItemPatch => Object.fromEntries(changed.map((key) => [key, from[key] ?? null]))
  return { patch: only(next), back: only(old) }
}

export const itemPatch = (item: WorkItem, edits: ItemEdits): WorkItemPatch => changeOf(item, edits).patch

const NOT_ON_CALENDAR = 'Saved, but your calendar could not be changed with it.'

/** False when it was not kept. `deskId` moves the item; null is no desk. */
async function write(item: WorkItem, { patch, back }: ItemChange, deskId?: string | null): Promise<boolean> {
  const { id, kind } = item
  if (Object.keys(patch).length && !(await useWorkItemStore.getState().updateFields(id, patch, back.notes ?? undefined))) return false
  if (kind === 'work_item' && intentClassOf(item) === 'to_meet')
    changeItemBlock(item, patch, back).catch(() => showNotice({ text: NOT_ON_CALENDAR, icon: 'error' }, 9000))
  if (deskId === undefined) return true
  await api.nodes.move(id, deskId, null)
  // With a new desk it has a place again, and stands under "Their desk is gone" no more.
  if (kind === 'work_item' && deskId) await api.workItems.clearDetached(id)
  tellNodeChange({ type: 'updated', id, patch: { parentId: deskId } })
  await Promise.all([useWorkItemStore.getState().refresh(), kind === 'task' && useNodeStore.getState().refresh()])
  announceWorkItems()
  return true
}

/** Who has it now that it is gone from the user's own lists. */
function newOwners(assigneeIds: WorkItemPatch['assigneeIds']): string | null {
  const ids = parseAssigneeIds(assigneeIds)
  const me = useAccountStore.getState().account?.id
  if (!ids.length || !me || ids.includes(me)) return null
  const { people } = usePeopleStore.getState()
  const named = people.filter(({ accountId }) => ids.includes(accountId)).map(personName)
  return named.join(', ') || 'somebody else'
}

export type Saved = { ok: true; changed: boolean } | { ok: false; error: string }

let saving = false

export async function saveWorkItemEdits(item: WorkItem, edits: ItemEdits): Promise<Saved> {
  if (saving) return { ok: false, error: '' }
  if (!edits.title.trim()) return { ok: false, error: 'A task needs a title.' }
  if (!isWholeDay(edits.dueDay) || !isWholeDay(edits.meetDay)) return { ok: false, error: 'That date is not complete yet.' }
  saving = true
  try {
    const change = changeOf(item, edits)
    const { patch, back } = change
    const [from, to] = [item.parentId || null, edits.deskId || null]
    const moves = from !== to
    const changed = moves || Object.keys(patch).length > 0
    if (!(await write(item, change, moves ? to : undefined)))
      return { ok: false, error: 'That change could not be saved. Nothing was changed.' }
    const again = (one: ItemChange, deskId: string | null) => async () => {
      if (!(await write(item, one, moves ? deskId : undefined))) throw new Error('The item is no longer there.')
    }
    const label = `Change “${item.title || 'Untitled task'}”`
    const step = { label, undo: again({ patch: back, back: patch }, from), redo: again(change, to) }
    const owners = newOwners(patch.assigneeIds)
    if (owners) recordUndoWithToast({ ...step, toast: `“${edits.title.trim()}” is with ${owners} now`, toastIcon: 'person_add' })
    else if (changed) recordUndo(step)
    return { ok: true, changed }
  } catch (error) {
    return { ok: false, error: (error instanceof Error && error.message) || 'Could not save those changes.' }
  } finally {
    saving = false
  }
}
