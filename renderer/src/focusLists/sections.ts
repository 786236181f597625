// The lists of the Focus cards. Each has a rule of its own for what is snoozed, detached or closed.
import { shortcutLabel } from '../../../shared/commands.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { addDays, parseDueValue } from '../../../shared/workItems/due.ts'
import { intentClassOf } from '../../../shared/workItems/intents.ts'
import { isSnoozed } from '../../../shared/workItems/items.ts'
import { isTerminalWorkItemState } from '../../../shared/workItems/states.ts'
import { api } from '../lib/api/index.ts'
import { spacedKeys } from '../lib/kit/keyNames.ts'

export const CAPTURE_HINT = `Capture with ${spacedKeys(shortcutLabel(['mod', 'k'], api.platform))}.`

export const FOCUS_SECTIONS = [
  { key: 'all', label: 'Focus', icon: 'notifications', empty: `Nothing needs you. ${CAPTURE_HINT}` },
  { key: 'to_do', label: 'To Do', icon: 'checklist', empty: `Nothing to do. ${CAPTURE_HINT}` },
  { key: 'to_review', label: 'Review', icon: 'rate_review', empty: 'No reviews waiting.' },
  { key: 'to_respond', label: 'Respond', icon: 'reply', empty: 'No one waiting on you.' },
  { key: 'upcoming', label: 'Coming up', icon: 'event', empty: 'Nothing dated. Clear runway.' },
  { key: 'completed', label: 'Completed', icon: 'task_alt', empty: 'Loops close here as you finish things.' },
  { key: 'system', label: 'System', icon: 'settings', empty: 'No system signals. All quiet.' },
  { key: 'stale', label: 'Stale desks', icon: 'bedtime', empty: 'Every open desk has a pulse.' },
] as const
export type FocusSection = (typeof FOCUS_SECTIONS)[number]['key']

/** Sections under names of earlier versions. */
const RETIRED: Partial<Record<string, FocusSection>> = {
  tasks: 'to_do',
  action: 'to_do',
  reviews: 'to_review',
  review: 'to_review',
  ack: 'to_respond',
  acknowledgment: 'to_respond',
  calendar: 'upcoming',
  scheduling: 'upcoming',
}
export const readSection = (stored: unknown): FocusSection =>
  FOCUS_SECTIONS.find(({ key }) => key === stored)?.key ?? RETIRED[String(stored)] ?? 'all'

const isOpen = (item: WorkItem) => !isTerminalWorkItemState(item.workItemState)
const needsAttention = (item: WorkItem, now: number) => isOpen(item) && !item.detachedFromId && !isSnoozed(item, now)

/** Each item with its due time, which is read once. */
function byDue(items: readonly WorkItem[], undated: number): WorkItem[] {
  return items
    .map((item) => ({ item, due: parseDueValue(item.dueAt)?.ms ?? undated }))
    .sort((a, b) => (a.due === b.due ? b.item.createdAt - a.item.createdAt : a.due - b.due))
    .map(({ item }) => item)
}

export const selectQueueItems = (items: readonly WorkItem[], intentClass: string, now = Date.now()): WorkItem[] =>
  byDue(
    items.filter((item) => needsAttention(item, now) && intentClassOf(item) === intentClass),
    Number.POSITIVE_INFINITY,
  )

export function selectSectionItems(items: readonly WorkItem[], section: FocusSection, now: number): WorkItem[] {
  switch (section) {
    case 'to_do':
    case 'to_review':
    case 'to_respond':
      return selectQueueItems(items, section, now)
    case 'upcoming':
      return byDue(
        items.filter((item) => isOpen(item) && !item.detachedFromId && (item.dueAt || intentClassOf(item) === 'to_meet')),
        addDays(now, 365),
      )
    case 'completed':
      return items
        .filter(
          (item) => !isOpen(item) && !['dismissed', 'reclassified'].includes(item.workItemState ?? '') && item.updatedAt > addDays(now, -7),
        )
        .sort((a, b) => b.updatedAt - a.updatedAt)
    case 'system':
      return items.filter((item) => isOpen(item) && item.wiOrigin === 'system')
    case 'stale':
      return []
    default:
      // By due time, so that what is late never falls off the end of a short card.
      return byDue(
        items.filter((item) => needsAttention(item, now) && item.wiOrigin !== 'system'),
        Number.POSITIVE_INFINITY,
      )
  }
}
