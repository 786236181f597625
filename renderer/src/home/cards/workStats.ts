// Figures about the user's work: what is open, what was closed, and what that says. All pure; times in milliseconds.
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { DAY_MS, parseDueValue, startOfDay } from '../../../../shared/workItems/due.ts'
import { canonicalIntentClass, INTENT_CLASSES, INTENT_LABELS, type IntentClass } from '../../../../shared/workItems/intents.ts'
import { isLiveWorkItem } from '../../../../shared/workItems/items.ts'
import { matchesWorkItemFilter, wasClosed } from '../../../../shared/workItems/lists.ts'
import { isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'

const WEEK = 7 * DAY_MS
const UNDERWAY = ['in_progress', 'delegated', 'needs_review', 'needs_approval']

const queueOf = (item: WorkItem): IntentClass | null => (item.intentClass ? canonicalIntentClass(item.intentClass) : 'to_do')
const within = (time: number, from: number, to: number) => time > from && time <= to

export interface PulseStats {
  open: number
  dueToday: number
  overdue: number
  closed7d: number
  /** The oldest day first. */
  closedByDay: number[]
}

export function pulseStats(items: readonly WorkItem[], now: number, days = 14): PulseStats {
  const endOfDay = new Date(now).setHours(23, 59, 59, 999)
  const stats: PulseStats = { open: 0, dueToday: 0, overdue: 0, closed7d: 0, closedByDay: Array.from({ length: days }, () => 0) }
  for (const item of items) {
    if (isLiveWorkItem(item, now)) {
      const due = parseDueValue(item.dueAt)?.ms
      stats.open++
      if (due !== undefined && due < now) stats.overdue++
      else if (due !== undefined && due <= endOfDay) stats.dueToday++
    } else if (wasClosed(item)) {
      const ago = now - item.updatedAt
      const slot = days - 1 - Math.floor(ago / DAY_MS)
      if (ago < WEEK) stats.closed7d++
      if (ago >= 0 && slot >= 0) stats.closedByDay[slot] = (stats.closedByDay[slot] ?? 0) + 1
    }
  }
  return stats
}

export interface KpiTile {
  key: 'open' | 'due_today' | 'overdue' | 'in_progress' | 'waiting' | 'closed_7d'
  label: string
  value: number
  tone: string
  hint?: string
}
const KPIS: readonly (readonly [KpiTile['key'], string, string])[] = [
  ['open', 'Open', '#0ea5e9'],
  ['due_today', 'Due today', '#f59e0b'],
  ['overdue', 'Overdue', '#ef4444'],
  ['in_progress', 'In progress', '#8b5cf6'],
  ['waiting', 'Waiting', '#eab308'],
  ['closed_7d', 'Closed · 7d', '#10b981'],
]

export function kpiTiles(items: readonly WorkItem[], now: number): KpiTile[] {
  const made = items.filter(({ createdAt }) => within(createdAt, now - WEEK, now)).length
  const before = items.filter((item) => wasClosed(item) && within(item.updatedAt, now - 2 * WEEK, now - WEEK)).length
  return KPIS.map(([key, label, tone]) => {
    const value = items.filter((item) => matchesWorkItemFilter(item, key.replaceAll('_', '-'), now)).length
    const change = value - before
    const hint =
      key === 'open' && made
        ? `${made} new this week`
        : key === 'closed_7d' && before
          ? `${change < 0 ? '' : '+'}${change} vs prior week`
          : ''
    return { key, label, value, tone, ...(hint && { hint }) }
  })
}

export interface QueueBreakdown {
  queue: IntentClass
  label: string
  notStarted: number
  inProgress: number
  waiting: number
  done7d: number
  total: number
}

export function queueBreakdown(items: readonly WorkItem[], now: number): QueueBreakdown[] {
  const open = (row: QueueBreakdown) => row.notStarted + row.inProgress + row.waiting
  return INTENT_CLASSES.map((queue) => {
    const row: QueueBreakdown = { queue, label: INTENT_LABELS[queue], notStarted: 0, inProgress: 0, waiting: 0, done7d: 0, total: 0 }
    for (const item of items) {
      if (queueOf(item) !== queue) continue
      row.total++
      const state = item.workItemState ?? ''
      if (isTerminalWorkItemState(state)) {
        if (wasClosed(item) && now - item.updatedAt < WEEK) row.done7d++
      } else if (item.detachedFromId) continue
      else if (UNDERWAY.includes(state)) row.inProgress++
      else if (state === 'waiting' || state === 'blocked') row.waiting++
      else row.notStarted++
    }
    return row
  })
    .filter(({ total }) => total > 0)
    .sort((a, b) => open(b) - open(a))
}

const MOST_INSIGHTS = 4

/** Days in a row with something closed. Today may still be empty. */
function closingStreak(items: readonly WorkItem[], now: number): number {
  const days = new Set(items.filter(wasClosed).map(({ updatedAt }) => startOfDay(updatedAt)))
  const day = new Date(startOfDay(now))
  let streak = 0
  for (let step = 0; step < 60; step++) {
    if (days.has(day.getTime())) streak++
    else if (step > 0) break
    // By date: a day on which the clocks change is one day.
    day.setDate(day.getDate() - 1)
  }
  return streak
}

const trend = (what: string, change: number) => `${what} are ${change > 0 ? 'up' : 'down'} ${Math.abs(change)}% this week.`

export function workInsights(items: readonly WorkItem[], now: number): string[] {
  const found: string[] = []
  const streak = closingStreak(items, now)
  if (streak >= 2) found.push(`You've closed something ${streak} days in a row.`)

  const isNew = ({ createdAt }: WorkItem) => within(createdAt, now - WEEK, now)
  const wasNew = ({ createdAt }: WorkItem) => within(createdAt, now - 2 * WEEK, now - WEEK)
  const made = items.filter(isNew)
  const madeBefore = items.filter(wasNew)
  if (madeBefore.length >= 3 && made.length >= 1) {
    const change = Math.round(((made.length - madeBefore.length) / madeBefore.length) * 100)
    if (Math.abs(change) >= 25) found.push(trend('New tasks', change))
  }
  let strongest: { queue: IntentClass; change: number } | null = null
  for (const queue of INTENT_CLASSES) {
    const count = made.filter((item) => queueOf(item) === queue).length
    const before = madeBefore.filter((item) => queueOf(item) === queue).length
    if (before < 2 || count + before < 4) continue
    const change = Math.round(((count - before) / before) * 100)
    if (Math.abs(change) >= 30 && Math.abs(change) > Math.abs(strongest?.change ?? 0)) strongest = { queue, change }
  }
  if (strongest) found.push(trend(`${INTENT_LABELS[strongest.queue]} tasks`, strongest.change))

  const closed = items.filter((item) => wasClosed(item) && now - item.updatedAt < WEEK).length
  if (closed > 0 && made.length > 0) {
    if (closed > made.length) found.push(`Closing faster than new work arrives — ${closed} closed vs ${made.length} new this week.`)
    else if (made.length > 2 * closed && made.length >= 4) {
      found.push(`Arrivals are outpacing closures ${made.length} to ${closed} this week.`)
    }
  }

  let oldest: WorkItem | null = null
  for (const item of items) if (isLiveWorkItem(item, now) && item.updatedAt < (oldest?.updatedAt ?? Number.POSITIVE_INFINITY)) oldest = item
  if (oldest && now - oldest.updatedAt > WEEK) {
    const days = Math.floor((now - oldest.updatedAt) / DAY_MS)
    found.push(`“${oldest.title.slice(0, 40)}” has waited ${days} days for a touch.`)
  }
  return found.slice(0, MOST_INSIGHTS)
}
