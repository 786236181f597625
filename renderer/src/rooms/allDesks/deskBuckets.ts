// Which desks need the user now, and in which order.

import type { EnergyLevel } from '../../../../shared/records/focus.ts'
import type { Node } from '../../../../shared/records/node.ts'
import { addDays, resolveDueInfo } from '../../../../shared/workItems/due.ts'
import { formatDay } from '../../lib/dates.ts'

/**
 * The order here is the order of the segments on screen, and the type is derived from the same
 * list, so the two cannot drift apart.
 */
export const BUCKETS = ['today', 'overdue', 'upcoming', 'open', 'done'] as const
export type DeskBucket = (typeof BUCKETS)[number]
export const SORTS = ['smart', 'energy', 'due', 'updated', 'alpha'] as const
export type DeskSort = (typeof SORTS)[number]

const isOverdue = (desk: Node, now: number) => resolveDueInfo(desk.dueDate, now)?.overdue ?? false

/**
 * Tests one bucket at a time, and a desk may pass several. Done is settled first; a parked desk is
 * in no bucket. What gets past both checks is open, which is why the last line needs no test.
 */
export function inDeskBucket(desk: Node, bucket: DeskBucket, now: number): boolean {
  if (bucket === 'done') return desk.status === 'done'
  if (desk.status === 'done' || desk.status === 'parked') return false
  const due = resolveDueInfo(desk.dueDate, now)
  // Today means what needs attention now: a desk in progress belongs here even without a due date,
  // and so does everything overdue.
  if (bucket === 'today') return desk.status === 'in_progress' || (due !== null && (due.overdue || due.days === 0))
  if (bucket === 'overdue') return due?.overdue ?? false
  // The lower bound counts days, which leaves out today; the upper one compares the due moment
  // itself with the moment `addDays` gives for seven days on.
  if (bucket === 'upcoming') return due !== null && due.days > 0 && due.ms <= addDays(now, 7)
  return true
}

const weightOf = ({ priority, importance }: Node) => priority + importance
const LEVELS: readonly EnergyLevel[] = ['low', 'medium', 'high']
/** What weighs much asks for much. */
const demandOf = (desk: Node) => (weightOf(desk) >= 8 ? 2 : weightOf(desk) >= 5 ? 1 : 0)

/**
 * Returns a new array, because `sort` works in place and the desks given belong to the caller.
 * `energy` matters to the 'energy' order only.
 */
export function sortDesks(desks: readonly Node[], sort: DeskSort, now: number, energy: EnergyLevel | null = null): Node[] {
  const late = (desk: Node) => Number(isOverdue(desk, now))
  // Desks without a due date go last. Two of them give exactly 0, so the weight decides next; with
  // Infinity the difference would be NaN.
  const byDue = (a: Node, b: Node) => (a.dueDate ?? Number.MAX_VALUE) - (b.dueDate ?? Number.MAX_VALUE)
  // Overdue first, then the earlier due date, then the greater weight. Each comparison counts only
  // when those before it give 0.
  const smart = (a: Node, b: Node) => late(b) - late(a) || byDue(a, b) || weightOf(b) - weightOf(a)
  // The distance between what the desk asks and what the user has, 0 to 2. Priority 4 and
  // importance 4 make 8, so demand 2: that is 2 away from 'low' and 0 away from 'high'.
  const mismatch = (desk: Node) => (energy ? Math.abs(demandOf(desk) - LEVELS.indexOf(energy)) : 0)
  const orders: Record<DeskSort, (a: Node, b: Node) => number> = {
    smart,
    energy: (a, b) => mismatch(a) - mismatch(b) || smart(a, b),
    due: byDue,
    updated: (a, b) => b.updatedAt - a.updatedAt,
    alpha: (a, b) => a.title.localeCompare(b.title),
  }
  return [...desks].sort(orders[sort])
}

export interface DuePill {
  text: string
  tone?: 'bad' | 'warn'
}

/**
 * From near to far: -3 days gives "3d late", 0 and 1 are named, 2 to 7 give "5d" and the like
 * without a tone, and later ones show the date. A desk due today can be overdue already; it still
 * says "today", but in the bad tone.
 */
export function duePillOf(dueDate: number | null, now: number): DuePill | null {
  const due = resolveDueInfo(dueDate, now)
  if (!due) return null
  if (due.days < 0) return { text: `${-due.days}d late`, tone: 'bad' }
  if (due.days < 2) return { text: due.days ? 'tomorrow' : 'today', tone: due.overdue ? 'bad' : 'warn' }
  if (due.days <= 7) return { text: `${due.days}d` }
  return { text: formatDay(due.ms, now) }
}
