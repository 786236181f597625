// What the focus sessions of some days tell.
import type { EnergyLevel, FocusSession } from '../../../../shared/records/focus.ts'
import type { Node } from '../../../../shared/records/node.ts'

export interface FocusSummary {
  sessions: number
  completed: number
  abandoned: number
  focusedMinutes: number
  medianMinutes: number
  /** 0 to 1. */
  completionRate: number
}
const minutesOf = ({ actualSeconds }: FocusSession) => (actualSeconds ?? 0) / 60
const isComplete = ({ outcome }: FocusSession) => outcome === 'done' || outcome === 'continued'

export function summariseFocusSessions(sessions: readonly FocusSession[], since: number): FocusSummary {
  const counted = sessions.filter(({ startedAt }) => startedAt >= since)
  const completed = counted.filter(isComplete).length
  const lengths = counted.map(minutesOf).filter((minutes) => minutes > 0)
  const sorted = lengths.sort((a, b) => a - b)
  return {
    sessions: counted.length,
    completed,
    abandoned: counted.filter(({ outcome }) => outcome === 'abandoned').length,
    focusedMinutes: Math.round(lengths.reduce((sum, minutes) => sum + minutes, 0)),
    medianMinutes: Math.round(sorted[Math.floor(sorted.length / 2)] ?? 0),
    completionRate: counted.length ? completed / counted.length : 0,
  }
}

/** Minutes worked in each hour of the day. A session counts for the hour in which it began. */
export function minutesByHour(sessions: readonly FocusSession[]): number[] {
  const hours = Array.from({ length: 24 }, () => 0)
  for (const session of sessions) {
    const hour = new Date(session.startedAt).getHours()
    hours[hour] = (hours[hour] ?? 0) + minutesOf(session)
  }
  return hours.map(Math.round)
}

export function minutesByDesk(sessions: readonly FocusSession[], most = 5): { deskId: string; minutes: number }[] {
  const found = new Map<string, number>()
  for (const session of sessions) if (session.taskId) found.set(session.taskId, (found.get(session.taskId) ?? 0) + minutesOf(session))
  return [...found]
    .map(([deskId, minutes]) => ({ deskId, minutes: Math.round(minutes) }))
    .filter(({ minutes }) => minutes > 0)
    .sort((a, b) => b.minutes - a.minutes)
    .slice(0, most)
}

/** What holds one's interest goes with little energy; what does not, needs much. */
export const energyFitOf = ({ interest }: Pick<Node, 'interest'>): EnergyLevel =>
  interest >= 4 ? 'low' : interest <= 2 ? 'high' : 'medium'

export function desksFor(level: EnergyLevel, nodes: readonly Node[], most = 3): Node[] {
  return nodes
    .filter((node) => node.kind === 'task' && !node.archived && node.status !== 'done' && energyFitOf(node) === level)
    .sort((a, b) => b.importance - a.importance || b.priority - a.priority)
    .slice(0, most)
}

export const formatMinutes = (minutes: number): string =>
  minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h${minutes % 60 ? ` ${minutes % 60}m` : ''}`
