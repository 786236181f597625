// A plan as a Microsoft Project XML file.
import type { PlanTask, ProjectPlan, TaskDependency } from './types.ts'

/**
 * These numbers do not follow the order of `LINK_TYPES`, so an index into that list cannot replace
 * them.
 */
const DEP_CODE: Readonly<Record<string, number>> = { FF: 0, FS: 1, SF: 2, SS: 3 }
const HOURS_PER_DAY = 8

/**
 * `esc` replaces all signs in one pass, so the `&` of a new entity is not escaped again.
 */
const entities: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
/** Control characters, which pasted titles may hold, would make the whole file unreadable. */
const esc = (text: string) =>
  text.replace(/[^\t\n\r\u{20}-\u{d7ff}\u{e000}-\u{fffd}\u{10000}-\u{10ffff}]/gu, '').replace(/[&<>"]/g, (sign) => entities[sign] ?? sign)

const digits = (value: number, count = 2) => String(value).padStart(count, '0')
/**
 * Only the local date of `time` counts; the hour comes from the caller, and no zone is written.
 */
function xmlDate(time: number, hour: number): string {
  const date = new Date(time)
  return `${digits(date.getFullYear(), 4)}-${digits(date.getMonth() + 1)}-${digits(date.getDate())}T${digits(hour)}:00:00`
}
/**
 * Rounds to whole hours and never goes below zero: 1.5 days become `PT12H0M0S`.
 */
const xmlDuration = (days: number) => `PT${Math.max(0, Math.round(days * HOURS_PER_DAY))}H0M0S`

type Line = [name: string, value: string | number]
/**
 * Values are written as they are, so free text has to go through `esc` first.
 */
const lines = (depth: number, children: readonly Line[]) =>
  children.map(([name, value]) => `${'  '.repeat(depth)}<${name}>${value}</${name}>`)
/**
 * `content` must already be indented; `depth` applies only to the two tags.
 */
const element = (depth: number, name: string, content: readonly string[]) => [
  `${'  '.repeat(depth)}<${name}>`,
  ...content,
  `${'  '.repeat(depth)}</${name}>`,
]

export function toProjectXml(plan: ProjectPlan): string {
  // Numbers start at 1, so that a missing task is the only falsy result when a predecessor is
  // looked up.
  const uids = new Map(plan.tasks.map(({ id }, index) => [id, index + 1]))
  // Names that differ only in outer spaces become one resource. No assignee and a blank one both
  // give an empty string, which the filters drop.
  const ownerOf = ({ assignee }: PlanTask) => assignee?.trim() ?? ''
  const owners = [...new Set(plan.tasks.map(ownerOf))].filter(Boolean)
  // Links are grouped by successor, because each task element lists its own predecessors.
  const linksTo = new Map<string, TaskDependency[]>()
  for (const link of plan.deps) linksTo.set(link.succId, [...(linksTo.get(link.succId) ?? []), link])

  const taskLines = (task: PlanTask) => {
    const uid = uids.get(task.id) as number
    // A deadline or cost of null leaves its element out, while a cost of 0 is still written.
    return element(2, 'Task', [
      ...lines(3, [
        ['UID', uid],
        ['ID', uid],
        ['Name', esc(task.title) || 'Untitled'],
        ['Active', 1],
        ['Milestone', Number(task.isMilestone)],
        ['Start', xmlDate(task.scheduledStartMs, 8)],
        ['Finish', xmlDate(task.scheduledEndMs, 17)],
        ['Duration', xmlDuration(task.isMilestone ? 0 : task.durationDays)],
        ['DurationFormat', 7],
        ['PercentComplete', Math.round(Math.min(100, Math.max(0, task.progressPct)))],
        ...(task.deadlineMs === null ? [] : ([['Deadline', xmlDate(task.deadlineMs, 17)]] as Line[])),
        ...(task.cost === null ? [] : ([['Cost', (task.cost * 100).toFixed(0)]] as Line[])),
      ]),
      ...(linksTo.get(task.id) ?? []).flatMap(({ predId, type, lag }) => {
        const predecessor = uids.get(predId)
        // A link from a task outside the plan is dropped, as its number would point at nothing.
        if (!predecessor) return []
        // The lag counts in tenths of a minute: one day is 8 * 60 * 10 = 4800, and a negative lag
        // stays negative.
        return element(
          3,
          'PredecessorLink',
          lines(4, [
            ['PredecessorUID', predecessor],
            ['Type', DEP_CODE[type] ?? 1],
            ['LinkLag', Math.round(lag * HOURS_PER_DAY * 60 * 10)],
            ['LagFormat', 7],
          ]),
        )
      }),
    ])
  }

  // Resources are numbered by their place in `owners`, and assignments find them by that same
  // place plus 1, so both must use the same unchanged list. Assignments are numbered after the
  // filter and so have no gaps.
  return [
    '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>',
    '<Project xmlns="http://schemas.microsoft.com/project">',
    ...lines(1, [
      ['Name', esc(plan.title)],
      ['Title', esc(plan.title)],
      ['ScheduleFromStart', 1],
      ['StartDate', xmlDate(plan.anchorMs, 8)],
      ['FinishDate', xmlDate(plan.projectEndMs, 17)],
    ]),
    ...element(1, 'Tasks', plan.tasks.flatMap(taskLines)),
    ...element(
      1,
      'Resources',
      owners.flatMap((name, index) =>
        element(
          2,
          'Resource',
          lines(3, [
            ['UID', index + 1],
            ['ID', index + 1],
            ['Name', esc(name)],
            ['Type', 1],
          ]),
        ),
      ),
    ),
    ...element(
      1,
      'Assignments',
      plan.tasks.filter(ownerOf).flatMap((task, index) =>
        element(
          2,
          'Assignment',
          lines(3, [
            ['UID', index + 1],
            ['TaskUID', uids.get(task.id) as number],
            ['ResourceUID', owners.indexOf(ownerOf(task)) + 1],
            ['Units', 1],
          ]),
        ),
      ),
    ),
    '</Project>',
  ].join('\n')
}
