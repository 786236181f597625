// Booked time and what linked calendars hold.

import type { TimeBlock, TimeBlockPatch } from '../../../shared/records/timeBlock.ts'
import type { WorkspaceDeps } from '../deps/index.ts'
import { asNumber, parseIsoMs, str } from '../mcp/arguments.ts'
import { NOTHING_TO_CHANGE, resolveDesk } from '../mcp/checks.ts'
import { creatingTool, editingTool, number, readTool, string } from '../mcp/defineTool.ts'
import { text, toolError, written } from '../mcp/results.ts'
import { fields, iso } from '../mcp/texts.ts'
import type { McpTool } from '../mcp/types.ts'

/**
 * Times are kept in milliseconds since 1970 and lengths in whole minutes, so an end is always
 * worked out: 30 minutes add 1,800,000 ms to the start. Reading merges the blocks of Ombrix with
 * events from linked calendars, while the two writing tools touch only blocks and check their
 * arguments before anything is stored.
 */
const MINUTE_MS = 60_000
const WEEK_MS = 604_800_000
const LEAST_MINUTES = 5
/**
 * A full day; both limits are themselves allowed.
 */
const MOST_MINUTES = 1440
/** Time that was planned for a task has no title of its own. */
const titleOf = ({ title, taskId }: Pick<TimeBlock, 'title' | 'taskId'>, deps: WorkspaceDeps): string =>
  title || (taskId && deps.getNode(taskId)?.title) || 'Focus time'
const NO_LENGTH = 'durationMin must be between 5 and 1440.'

const readCalendar = readTool({
  name: 'ombrix_calendar',
  title: 'Read the calendar',
  description:
    'Everything on the calendar between two ISO-8601 times (default: today through 7 days ahead): Ombrix time blocks AND events from linked Google / Outlook / ICS calendars, merged in time order and each labelled with where it came from. Use this before answering when someone is free — a linked calendar entry is real commitment even though nothing here can change it. Read-only.',
  input: { from: string('ISO-8601 start (default: now).'), to: string('ISO-8601 end (default: from + 7 days).') },
  run(args, deps) {
    // An unreadable time is null here just like a missing one, so it takes the default without a
    // refusal.
    const from = parseIsoMs(args.from) ?? Date.now()
    // The week counts from `from` and not from today: 4 March alone reads up to 11 March.
    const to = parseIsoMs(args.to) ?? from + WEEK_MS
    // Equal times are refused as well, since such a range has no length.
    if (to <= from) return toolError('"to" must be after "from".')
    // The start stays beside the finished line, because blocks and events can only be sorted
    // together by number.
    const blocks = deps.listBlocksInRange(from, to).map((block) => {
      const { id, startMs, durationMin, status, meeting, taskId } = block
      const named = `[${status}] ${titleOf(block, deps)}`
      const line = fields(id, iso(startMs), `${durationMin} min`, named, meeting && 'meeting', taskId && `desk ${taskId}`, 'Ombrix')
      return { startMs, line }
    })
    const calendars = deps.listExternalCalendars()
    const names = new Map(calendars.map(({ id, name }) => [id, name]))
    const events = deps.listExternalEvents(from, to).map(({ id, startMs, endMs, allDay, title, location, calendarId }) => {
      // All-day events show no minutes. Others are rounded but never to nothing: 20 seconds would
      // round to 0 and are given as 1 min.
      const length = allDay ? 'all day' : `${Math.max(1, Math.round((endMs - startMs) / MINUTE_MS))} min`
      // `||` also covers a calendar whose name is empty, not just one missing from the map.
      const source = `${names.get(calendarId) || 'linked calendar'} (read-only)`
      return { startMs, line: fields(id, iso(startMs), length, title, location, source) }
    })
    // The sort is stable, so where starts are equal the blocks stand before the events.
    const lines = [...blocks, ...events].sort((a, b) => a.startMs - b.startMs).map(({ line }) => line)
    if (!lines.length) {
      const alone =
        ' (No linked calendars, so this covers Ombrix time blocks only — anything in an external calendar that is not connected to Ombrix will not show here.)'
      // An empty answer could be taken for free time. With no calendar linked it therefore says
      // how little was looked at.
      return text(`Nothing scheduled between ${iso(from)} and ${iso(to)}.${calendars.length ? '' : alone}`)
    }
    const note = calendars.length ? '' : '\n\n(No calendars are linked to Ombrix, so this shows time blocks only.)'
    return text(lines.join('\n') + note)
  },
})

/** Null outside the lengths that a block may have. */
function readMinutes(value: unknown): number | null {
  // Cut before it is compared: 1440.7 becomes 1440 and passes, 4.9 becomes 4 and is refused. What
  // is no number counts as 0 and falls out the same way.
  const minutes = Math.trunc(asNumber(value) ?? 0)
  return minutes >= LEAST_MINUTES && minutes <= MOST_MINUTES ? minutes : null
}
const blockLine = ({ id, startMs, durationMin, title }: TimeBlock) => `${id}: ${iso(startMs)} · ${durationMin} min · ${title}`

const createBlock = creatingTool({
  name: 'ombrix_create_time_block',
  title: 'Create a time block',
  description: 'Put a time block on the calendar (optionally attached to a desk).',
  input: {
    title: string('Block title.'),
    start: string('ISO-8601 start time.'),
    durationMin: number('Duration in minutes (5–1440).'),
    deskId: string('Desk this block is for (optional).'),
  },
  required: ['title', 'start', 'durationMin'],
  run(args, deps) {
    const title = str(args.title)
    if (!title) return toolError('ombrix_create_time_block needs a title.')
    const startMs = parseIsoMs(args.start)
    // Compared with null because 0, the first moment of 1970, is a valid time.
    if (startMs === null) return toolError('start must be ISO-8601.')
    const durationMin = readMinutes(args.durationMin)
    if (durationMin === null) return toolError(NO_LENGTH)
    const desk = resolveDesk(deps, args.deskId)
    if ('error' in desk) return toolError(desk.error)
    const endMs = startMs + durationMin * MINUTE_MS
    // Looked up before the block is stored, or it would be found in its own range and reported as
    // overlapping itself. A clash is only mentioned and does not stop the block.
    const clashes = [
      ...deps.listBlocksInRange(startMs, endMs).map((block) => titleOf(block, deps)),
      ...deps.listExternalEvents(startMs, endMs).map((event) => `${event.title} (linked calendar)`),
    ]
    const block = deps.createTimeBlock({ taskId: desk.id, title, startMs, durationMin })
    // The count appears from two on: "It overlaps 2 things: A, B." but "It overlaps A."
    const many = clashes.length > 1 ? `${clashes.length} things: ` : ''
    const clash = clashes.length ? ` It overlaps ${many}${clashes.join(', ')}.` : ''
    return written(block.id, `Created time block ${blockLine(block)}.${clash}`)
  },
})

const updateBlock = editingTool({
  name: 'ombrix_update_time_block',
  title: 'Edit a time block',
  description: 'Reschedule or rename a calendar block.',
  input: {
    id: string('The block id (from ombrix_calendar).'),
    title: string(),
    start: string('New ISO-8601 start.'),
    durationMin: number('New duration, 5–1440.'),
  },
  required: ['id'],
  run(args, deps) {
    const id = str(args.id)
    if (!id) return toolError('ombrix_update_time_block needs an id.')
    // Holds just the fields that were given. `in` tells a field left out, which stays as it is,
    // from one sent with an unusable value, which is refused.
    const patch: TimeBlockPatch = {}
    if ('title' in args) patch.title = str(args.title)
    // Without a title in the arguments this is undefined and passes; only a title given as empty
    // stops here.
    if (patch.title === '') return toolError('title cannot be emptied.')
    if ('start' in args) {
      const startMs = parseIsoMs(args.start)
      if (startMs === null) return toolError('start must be ISO-8601.')
      patch.startMs = startMs
    }
    if ('durationMin' in args) {
      const durationMin = readMinutes(args.durationMin)
      if (durationMin === null) return toolError(NO_LENGTH)
      patch.durationMin = durationMin
    }
    if (!Object.keys(patch).length) return toolError(NOTHING_TO_CHANGE)
    const block = deps.updateTimeBlock(id, patch)
    // The store is what tells whether the id exists, so an unknown one is refused only after all
    // other checks.
    return block ? written(id, `Updated block ${blockLine(block)}`) : toolError('No time block with that id.')
  },
})

export const calendarTools: readonly McpTool[] = [readCalendar, createBlock, updateBlock]
