// Days side by side with their hours: the user's blocks, the events of other calendars and what the planner proposes. Drawing,
// dropping, moving and resizing book time at once.

import { type DragEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { PlanGhost } from '../../../../shared/planner/place.ts'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import { blockEnd, type TimeBlock } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { addDays, parseDueValue, startOfDay } from '../../../../shared/workItems/due.ts'
import { intentClassOf } from '../../../../shared/workItems/intents.ts'
import { isLiveWorkItem } from '../../../../shared/workItems/items.ts'
import { useNow } from '../../focusLists/index.ts'
import { formatHour, formatLongWeekday, formatShortWeekday } from '../../lib/dates.ts'
import { daysOfEvent } from '../../lib/daysOfEvent.ts'
import { join } from '../../lib/kit/join.ts'
import {
  CALENDAR_COLOUR,
  claimEventRange,
  useExternalCalendarsStore,
  useExternalEventsStore,
  watchCalendars,
} from '../../lib/stores/calendars.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useShownBlocks } from '../../lib/stores/shownBlocks.ts'
import { claimBlockRange, useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { BlockEditorDialog, type EditorRequest } from '../booking/BlockEditorDialog.tsx'
import { updateBlockWithUndo, useLastBooked } from '../booking/booking.ts'
import { NODE_DRAG, WORK_ITEM_DRAG } from '../drag.ts'
import { getPlannerSettings } from '../planner/settings.ts'
import { linkedNodes, orSay } from './blockActions.ts'
import { DayColumn } from './DayColumn.tsx'
import { DeadlineBand } from './DeadlineBand.tsx'
import { COMPACT_PX_PER_HOUR, dayIndex, HOURS, LEAST_MIN, minuteOfDay, PX_PER_HOUR, snapMinute, snapTime, timeAt } from './geometry.ts'
import { InlineTitle } from './InlineTitle.tsx'
import { takeProposals } from './proposals.ts'
import { useGridDrag } from './useGridDrag.ts'
import styles from './WeekTimeGrid.module.css'
import { blockFillsDays, fillsDays, WholeDayBand } from './WholeDayBand.tsx'

export interface WeekTimeGridProps {
  /** Midnight of the first day. */
  weekStart: number
  days?: number
  compact?: boolean
  ghosts?: readonly PlanGhost[]
  /** Its moment is brought into view. */
  sought?: { day?: number } | null
  onGhostRemove?: (itemId: string) => void
  /** Above the days only what belongs to this queue. */
  filterQueue?: string
  /** Answers true when the host took the block, dropped at that point of the window. */
  onBlockDragOut?: (block: TimeBlock, x: number, y: number) => boolean
  onBlockDragActive?: (active: boolean) => void
  /** Takes the whole height of its host. */
  fill?: boolean
}

const NONE: readonly never[] = []
const NO_GHOSTS: readonly PlanGhost[] = []
const DROP_MINUTES = 30
const EDGE = 56
/** The names of the days stay above the hours. */
const HEAD_ROOM = 60

function bringIntoView(area: HTMLElement | null, minute: number, pxPerHour: number) {
  if (!area) return
  const top = (minute / 60) * pxPerHour
  const isSeen = top >= area.scrollTop && top + pxPerHour < area.scrollTop + area.clientHeight - HEAD_ROOM
  if (!isSeen) area.scrollTo({ top: Math.max(0, top - pxPerHour) })
}

function byDay<T>(weekStart: number, days: number, list: readonly T[], daysOf: (one: T) => readonly number[]): (readonly T[])[] {
  const found = Array.from({ length: days }, (): T[] => [])
  for (const one of list) for (const day of daysOf(one)) found[dayIndex(weekStart, day)]?.push(one)
  return found.map((own) => (own.length ? own : (NONE as readonly T[])))
}
const daysOfBlock = (block: Pick<TimeBlock, 'startMs' | 'durationMin'>) =>
  daysOfEvent({ startMs: block.startMs, endMs: blockEnd(block), allDay: false })
const startOnly = ({ startMs }: { startMs: number }) => [startMs]
/** Days whose list says the same keep the old one, so that they are not drawn again. */
function useSteadyDays<T>(next: (readonly T[])[]): (readonly T[])[] {
  const before = useRef(next)
  const steady = next.map((list, day) => {
    const old = before.current[day]
    return old && old.length === list.length && old.every((one, index) => one === list[index]) ? old : list
  })
  before.current = steady
  return steady
}

export function WeekTimeGrid({
  weekStart,
  days = 7,
  compact = false,
  ghosts = NO_GHOSTS,
  sought,
  onGhostRemove,
  filterQueue,
  onBlockDragOut,
  onBlockDragActive,
  fill = false,
}: WeekTimeGridProps) {
  const pxPerHour = compact ? COMPACT_PX_PER_HOUR : PX_PER_HOUR
  const scroller = useRef<HTMLDivElement>(null)
  const [editor, setEditor] = useState<EditorRequest | null>(null)
  const [titled, setTitled] = useState<TimeBlock | null>(null)
  const dayStarts = useMemo(() => Array.from({ length: days }, (_, day) => addDays(weekStart, day)), [weekStart, days])
  const rangeEnd = addDays(weekStart, days)

  const blocks = useShownBlocks()
  const events = useExternalEventsStore((state) => state.events)
  const calendars = useExternalCalendarsStore((state) => state.calendars)
  const nodes = useNodeStore((state) => state.nodes)
  const items = useWorkItemStore((state) => state.items)
  const now = useNow()

  useEffect(() => watchCalendars(), [])
  useEffect(() => {
    // With the days before and after, which are then at hand when they are turned to.
    const [from, to] = [addDays(weekStart, -days), addDays(rangeEnd, days)]
    const release = [claimBlockRange(from, to), claimEventRange(from, to)]
    return () => {
      for (const let_go of release) let_go()
    }
  }, [weekStart, rangeEnd, days])
  useEffect(() => {
    if (!useWorkItemStore.getState().loaded) void useWorkItemStore.getState().refresh()
  }, [])
  useEffect(() => takeProposals((startMs, durationMin, proposal) => setEditor({ startMs: snapTime(startMs), durationMin, proposal })), [])
  // Other days, and the first hours of this one, open in the morning: further down, the meetings there would not be seen.
  const isCurrent = now >= weekStart && now < rangeEnd
  useLayoutEffect(() => {
    const area = scroller.current
    if (!area) return
    const hour = minuteOfDay(Date.now()) / 60 - 1
    const morning = getPlannerSettings().dayStartMin / 60 - 1
    const seesNow = hour + 3 < morning + area.clientHeight / pxPerHour
    const first = !isCurrent || (seesNow && hour > morning) ? morning : hour
    // The name of the first hour stands across its line.
    area.scrollTo({ top: Math.max(0, first * pxPerHour - 8) })
  }, [pxPerHour, isCurrent])

  // What is proposed would else lie below the edge, and the day look empty.
  const proposed = ghosts.filter(({ startMs }) => startMs >= weekStart && startMs < rangeEnd).map(({ startMs }) => minuteOfDay(startMs))
  const firstProposed = proposed.length ? Math.min(...proposed) : null
  useEffect(() => {
    if (firstProposed !== null) bringIntoView(scroller.current, firstProposed, pxPerHour)
  }, [firstProposed, pxPerHour])
  // So too what somebody looked for. What begins at midnight fills whole days, which are always seen.
  useEffect(() => {
    const at = sought?.day ?? 0
    if (at >= weekStart && at < rangeEnd && minuteOfDay(at)) bringIntoView(scroller.current, minuteOfDay(at), pxPerHour)
  }, [sought, weekStart, rangeEnd, pxPerHour])
  // And what was booked at an hour that is out of sight.
  useEffect(
    () =>
      useLastBooked.subscribe(({ startMs }) => {
        if (startMs >= weekStart && startMs < rangeEnd) bringIntoView(scroller.current, minuteOfDay(startMs), pxPerHour)
      }),
    [weekStart, rangeEnd, pxPerHour],
  )

  const linked = useMemo(() => linkedNodes(nodes, items), [nodes, items])
  const colours = useMemo(
    () =>
      new Map<string | null, string>([
        ...calendars.map(({ id, color }) => [id, color ?? CALENDAR_COLOUR] as const),
        [null, calendars.find(({ isDefault }) => isDefault)?.color ?? CALENDAR_COLOUR],
      ]),
    [calendars],
  )
  const [longBlocks, hourBlocks] = useMemo(
    () => [blocks.filter(blockFillsDays), blocks.filter((block) => !blockFillsDays(block))],
    [blocks],
  )
  const blocksOf = useSteadyDays(useMemo(() => byDay(weekStart, days, hourBlocks, daysOfBlock), [weekStart, days, hourBlocks]))
  const longBlocksOf = useMemo(() => byDay(weekStart, days, longBlocks, daysOfBlock), [weekStart, days, longBlocks])
  const [wholeDays, timed] = useMemo(() => [events.filter(fillsDays), events.filter((event) => !fillsDays(event))], [events])
  const eventsOf = useSteadyDays<ExternalEvent>(useMemo(() => byDay(weekStart, days, timed, daysOfEvent), [weekStart, days, timed]))
  const wholeDaysOf = useMemo(() => byDay(weekStart, days, wholeDays, daysOfEvent), [weekStart, days, wholeDays])
  const ghostsOf = useSteadyDays(useMemo(() => byDay(weekStart, days, ghosts, startOnly), [weekStart, days, ghosts]))
  const dueOf = useMemo(() => {
    const due = items.flatMap((item) => {
      const at =
        item.dueAt && isLiveWorkItem(item) && (!filterQueue || intentClassOf(item) === filterQueue) ? parseDueValue(item.dueAt) : null
      return at && at.ms >= weekStart && at.ms < rangeEnd ? { item, at: at.ms } : []
    })
    due.sort((a, b) => a.at - b.at)
    return byDay(weekStart, days, due, ({ at }) => [at]).map((list) => list.map(({ item }) => item))
  }, [items, filterQueue, weekStart, rangeEnd, days])

  const { preview, selection, start } = useGridDrag(scroller, {
    days: dayStarts,
    onDragOut: onBlockDragOut,
    onDragActive: onBlockDragActive,
    onCreate(startMs, durationMin) {
      if (editor || titled) return
      if (durationMin && getPlannerSettings().inlineCreate) void createInPlace(startMs, durationMin)
      else setEditor({ startMs, durationMin })
    },
    onChange: (block, change) => void orSay(updateBlockWithUndo(block, change, true), 'This block could not be moved.'),
  })
  const createInPlace = (startMs: number, durationMin: number) =>
    orSay(
      useTimeBlockStore.getState().create({ startMs, durationMin, title: 'Focus time' }).then(setTitled),
      'This time could not be booked.',
    )

  const drop = (event: DragEvent, dayStart: number) => {
    const { top, height } = event.currentTarget.getBoundingClientRect()
    const minute = Math.min(HOURS * 60 - LEAST_MIN, snapMinute(((event.clientY - top) / height) * HOURS * 60))
    const startMs = timeAt(dayStart, minute)
    const item = items.find(({ id }) => id === event.dataTransfer.getData(WORK_ITEM_DRAG))
    const node = nodes.find(({ id }) => id === event.dataTransfer.getData(NODE_DRAG))
    if (!item && !node) return
    event.preventDefault()
    if (item) {
      const draft = { taskId: item.id, title: '', startMs, durationMin: DROP_MINUTES }
      void orSay(useTimeBlockStore.getState().create(draft), 'This time could not be booked.')
    } else if (node) setEditor({ startMs, node })
  }
  const latest = useRef({ drop, onGhostRemove })
  latest.current = { drop, onGhostRemove }
  const hasGhostRemove = Boolean(onGhostRemove)
  const actions = useMemo(
    () => ({
      onPress: start.create,
      onGrab: start.block,
      justDragged: start.justDragged,
      onEdit: (block: TimeBlock) => setEditor({ block, startMs: block.startMs }),
      onDrop: (event: DragEvent, dayStart: number) => latest.current.drop(event, dayStart),
      onDragOver(event: DragEvent) {
        if (!event.dataTransfer.types.some((type) => type === WORK_ITEM_DRAG || type === NODE_DRAG)) return
        event.preventDefault()
        event.dataTransfer.dropEffect = 'copy'
      },
      ...(hasGhostRemove && { onGhostRemove: (itemId: string) => latest.current.onGhostRemove?.(itemId) }),
    }),
    [start, hasGhostRemove],
  )

  /** What is dragged over the upper or lower edge scrolls the hours. */
  const scrollAtEdge = (event: DragEvent) => {
    const area = scroller.current
    if (!area || !event.dataTransfer.types.some((type) => type === WORK_ITEM_DRAG || type === NODE_DRAG)) return
    const { top, bottom } = area.getBoundingClientRect()
    const [above, below] = [EDGE - (event.clientY - top), EDGE - (bottom - event.clientY)]
    const depth = Math.max(above, below)
    if (depth > 0) area.scrollTop += Math.max(6, depth / 2) * (above > below ? -1 : 1)
  }

  const today = startOfDay(now)
  const columns = { '--days': days, '--hour': `${pxPerHour}px` } as React.CSSProperties
  return (
    <div className={join(styles.grid, compact && styles.compact, fill && styles.fill)} style={columns}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only scrolls while something is dragged */}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keys scroll it too */}
      <div ref={scroller} className={styles.scroll} tabIndex={0} onDragOver={scrollAtEdge}>
        <div className={styles.head}>
          <span />
          {dayStarts.map((day, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: another week takes the place of this one
            <div key={index} className={join(styles.dayHead, day === today && styles.todayHead)}>
              <p data-tip={formatLongWeekday(day)}>
                {formatShortWeekday(day)} <b>{new Date(day).getDate()}</b>
              </p>
              <WholeDayBand
                events={wholeDaysOf[index] ?? NONE}
                blocks={longBlocksOf[index] ?? NONE}
                linked={linked}
                onEdit={actions.onEdit}
                day={day}
                colours={colours}
                most={compact ? 2 : 4}
              />
              <DeadlineBand items={(dueOf[index] ?? NONE) as readonly WorkItem[]} most={compact ? 2 : 4} />
            </div>
          ))}
        </div>
        <div className={styles.hours}>
          <div className={styles.axis} aria-hidden="true">
            {Array.from({ length: HOURS }, (_, hour) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: hours never change their order
              <span key={hour}>{hour > 0 && formatHour(hour, compact)}</span>
            ))}
          </div>
          {dayStarts.map((day, index) => (
            <DayColumn
              // biome-ignore lint/suspicious/noArrayIndexKey: another week takes the place of this one
              key={index}
              dayStart={day}
              label={formatLongWeekday(day)}
              blocks={blocksOf[index] ?? NONE}
              events={eventsOf[index] ?? NONE}
              ghosts={ghostsOf[index] ?? NONE}
              linked={linked}
              colours={colours}
              pxPerHour={pxPerHour}
              now={day === today ? now : null}
              passed={now}
              preview={preview && daysOfBlock(preview).includes(day) ? preview : null}
              draggedId={preview && blocksOf[index]?.some(({ id }) => id === preview.blockId) ? preview.blockId : null}
              selection={selection?.dayStart === day ? selection : null}
              actions={actions}
            >
              {titled && startOfDay(titled.startMs) === day && (
                <InlineTitle
                  block={titled}
                  pxPerHour={pxPerHour}
                  onClose={() => setTitled(null)}
                  onMore={(title) => {
                    setTitled(null)
                    setEditor({ startMs: titled.startMs, durationMin: titled.durationMin, title })
                  }}
                />
              )}
            </DayColumn>
          ))}
        </div>
      </div>
      {editor && <BlockEditorDialog request={editor} onClose={() => setEditor(null)} />}
    </div>
  )
}
