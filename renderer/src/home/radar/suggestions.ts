// What is worth a look now: rules over the day's blocks, the desks and the newest mail.
import { isObject } from '../../../../shared/records/common.ts'
import type { Node } from '../../../../shared/records/node.ts'
import { DAY_MS, resolveDueInfo } from '../../../../shared/workItems/due.ts'
import type { DayBlock } from '../cards/timeBlocks.ts'
import { daysAgoLabel, daysUntilLabel, minutesUntilLabel } from './dayLabels.ts'

export const RADAR_ICONS = {
  overdue: 'schedule',
  due_soon: 'upcoming',
  stalled: 'hourglass_empty',
  reply_needed: 'mail',
  meeting_soon: 'event',
} as const
export type RadarKind = keyof typeof RADAR_ICONS

export interface RadarSuggestion {
  /** The kind and what it is about, joined by a colon. */
  id: string
  kind: RadarKind
  title: string
  detail: string
  nav: { view: 'task'; taskId: string } | { view: 'mail'; uid: string } | { view: 'calendar' }
  severity: 'warn' | 'info'
}

const MOST = 6
const MINUTE = 60_000
const KIND_ORDER: readonly RadarKind[] = ['overdue', 'due_soon', 'stalled']

export function collectTaskRadarSuggestions(nodes: readonly Node[], now: number): RadarSuggestion[] {
  const found = nodes.flatMap((node): RadarSuggestion[] => {
    const { id, kind, status, archived, dueDate, startedAt } = node
    if (kind !== 'task' || archived || status === 'done' || status === 'parked') return []
    const title = `"${node.title.trim() || 'Untitled task'}"`
    const suggest = (kind: RadarKind, what: string, detail: string, severity: RadarSuggestion['severity'] = 'info') => [
      { id: `${kind}:${id}`, kind, title: `${title} ${what}`, detail, severity, nav: { view: 'task', taskId: id } as const },
    ]
    const due = resolveDueInfo(dueDate, now)
    if (due?.overdue) return suggest('overdue', 'is overdue', `was due ${daysAgoLabel(now, due.ms)}`, 'warn')
    if (due && due.ms < now + 2 * DAY_MS) return suggest('due_soon', `is due ${daysUntilLabel(now, due.ms)}`, 'coming up')
    if (status !== 'in_progress' || startedAt === null || now - startedAt <= 5 * DAY_MS) return []
    return suggest('stalled', 'has stalled', `in progress since ${daysAgoLabel(now, startedAt)}, not finished`)
  })
  return found.sort((a, b) => KIND_ORDER.indexOf(a.kind) - KIND_ORDER.indexOf(b.kind)).slice(0, MOST)
}

export function collectMeetingRadarSuggestions(blocks: readonly DayBlock[], now: number): RadarSuggestion[] {
  return blocks
    .filter(({ status, startMs }) => status === 'planned' && startMs <= now + 60 * MINUTE && startMs >= now - 15 * MINUTE)
    .map(
      ({ id, title, startMs }): RadarSuggestion => ({
        id: `meeting_soon:${id}`,
        kind: 'meeting_soon',
        title: `"${title || 'Focus time'}" starts ${minutesUntilLabel(now, startMs)}`,
        detail: 'on your calendar',
        nav: { view: 'calendar' },
        severity: 'warn',
      }),
    )
    .sort((a, b) => (a.id < b.id ? -1 : 1))
    .slice(0, MOST)
}

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

/** `answer`: what the mailbox said, whatever that is. */
export function collectReplyRadarSuggestions(answer: unknown, now: number): RadarSuggestion[] {
  const items = isObject(answer) && answer.ok === true && Array.isArray(answer.items) ? answer.items : []
  return items
    .flatMap((mail: unknown): RadarSuggestion[] => {
      if (!isObject(mail) || mail.seen === true) return []
      const date = new Date(mail.date as string | number).getTime()
      if (!(now - date <= 3 * DAY_MS)) return []
      const subject = textOf(mail.subject) || '(no subject)'
      const uid = String(mail.uid)
      return [
        {
          id: `reply_needed:${uid}`,
          kind: 'reply_needed',
          title: `Reply to ${textOf(mail.fromName) || textOf(mail.fromAddress) || 'someone'}`,
          detail: `"${subject.length > 80 ? `${subject.slice(0, 77)}…` : subject}"`,
          nav: { view: 'mail', uid },
          severity: 'info',
        },
      ]
    })
    .sort((a, b) => (a.id < b.id ? 1 : -1))
    .slice(0, MOST)
}
