// What follows from the planning fields of a task: when it starts, how long it takes, what is attached.

import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { Node, NodePatch } from '../../../../shared/records/node.ts'
import { addDays, calendarDaysBetween, endOfDueDay, startOfDay } from '../../../../shared/workItems/due.ts'

export interface Start {
  at: number | null
  /** It follows from the task this one waits for. */
  isDerived: boolean
}

export const predecessorOf = (task: Node, among: readonly Node[]): Node | undefined =>
  task.dependsOn ? among.find((node) => node.id === task.dependsOn && node.id !== task.id) : undefined

export function startOf(task: Node, predecessor: Node | undefined): Start {
  if (task.plannedStartAt !== null) return { at: task.plannedStartAt, isDerived: false }
  const ends = predecessor?.dueDate ?? null
  return ends === null ? { at: null, isDerived: false } : { at: addDays(ends, task.lagDays ?? 0), isDerived: true }
}

export function durationOf(start: number | null, due: number | null): number | null {
  if (start === null || due === null) return null
  const days = calendarDaysBetween(start, due)
  // Due before it starts, it takes no number of days.
  return days < 0 ? null : days
}

/** The dates that make the task take so many days; null for a text that is no such number. */
export function patchForDuration(text: string, task: Node, predecessor: Node | undefined, now: number): NodePatch | null {
  const days = text.trim() === '' ? 0 : Number(text)
  if (!Number.isFinite(days) || days < 0 || days > 36_500) return null
  const start = startOf(task, predecessor).at
  // The day that it is due was chosen and stays; it begins in time for that.
  if (start === null && task.dueDate !== null) return { plannedStartAt: startOfDay(addDays(task.dueDate, -Math.round(days))) }
  const base = start ?? now
  const dueDate = endOfDueDay(addDays(base, Math.round(days)))
  return task.plannedStartAt === null && !predecessor ? { plannedStartAt: base, dueDate } : { dueDate }
}

export interface TaskAttachment {
  /** Of the stored file. */
  id: string
  name: string
  mime: string
  size: number
}

export function readAttachments(stored: string | null): TaskAttachment[] {
  const list = parseJson(stored)
  return (Array.isArray(list) ? list : []).flatMap((entry): TaskAttachment[] => {
    if (!isObject(entry) || typeof entry.id !== 'string') return []
    const { id, name, mime, size } = entry
    return [{ id, name: typeof name === 'string' ? name : 'File', mime: typeof mime === 'string' ? mime : '', size: Number(size) || 0 }]
  })
}

export const TASK_STATUSES = [
  { value: 'open', label: 'Open', colour: 'var(--text-3)' },
  { value: 'in_progress', label: 'In progress', colour: 'var(--info)' },
  { value: 'done', label: 'Done', colour: 'var(--good)' },
  { value: 'parked', label: 'Parked', colour: 'var(--warn)' },
] as const satisfies readonly { value: Node['status']; label: string; colour: string }[]

export const countDone = (subtasks: readonly Node[]): number => subtasks.filter(({ status }) => status === 'done').length

export const initialsOfAssignee = (name: string): string =>
  name
    .trim()
    .split(/\s+/)
    .slice(0, 2)
    .map((word) => [...word][0] ?? '')
    .join('')
    .toUpperCase()
