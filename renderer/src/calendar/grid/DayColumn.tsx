// One day of the grid. It is drawn anew only when something of that day changes.

import { type CSSProperties, type DragEvent, memo, type PointerEvent, type ReactNode, useMemo, useRef } from 'react'
import type { PlanGhost } from '../../../../shared/planner/place.ts'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import { blockEnd, type TimeBlock } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { addDays } from '../../../../shared/workItems/due.ts'
import { formatTime } from '../../lib/dates.ts'
import { join } from '../../lib/kit/join.ts'
import type { LinkedNode } from './blockActions.ts'
import { colourOfItem } from './DeadlineBand.tsx'
import { boxOf, HOURS, laneOut, minuteOfDay, partOn, timeAt } from './geometry.ts'
import { GhostCard, OutsideEventCard } from './OtherCards.tsx'
import { TimeBlockCard, type TimeBlockCardProps } from './TimeBlockCard.tsx'
import type { Preview, Selection } from './useGridDrag.ts'
import styles from './WeekTimeGrid.module.css'

export interface DayActions extends Pick<TimeBlockCardProps, 'onEdit' | 'onGrab' | 'justDragged'> {
  onPress: (event: PointerEvent, dayStart: number) => void
  onDragOver: (event: DragEvent) => void
  onDrop: (event: DragEvent, dayStart: number) => void
  onGhostRemove?: (itemId: string) => void
}

export interface DayColumnProps {
  dayStart: number
  label: string
  blocks: readonly TimeBlock[]
  events: readonly ExternalEvent[]
  ghosts: readonly PlanGhost[]
  linked: ReadonlyMap<string, LinkedNode>
  colours: ReadonlyMap<string | null, string>
  pxPerHour: number
  /** Only of today; null for other days. */
  now: number | null
  /** The end of what has passed, for all days. */
  passed: number
  /** The block in the user's hand, when it is over this day. */
  preview: Preview | null
  draggedId: string | null
  selection: Selection | null
  actions: DayActions
  children?: ReactNode
}

const EVENT_LEAST = 16

/**
 * A place for each block, which it keeps as long as it is there. Who comes takes the place of one that went: turning to another week then
 * changes the words of hundreds of cards, and makes none anew.
 */
function usePlaces(blocks: readonly TimeBlock[]): ReadonlyMap<string, number> {
  const before = useRef<ReadonlyMap<string, number>>(new Map())
  return useMemo(() => {
    const kept = new Map(blocks.flatMap(({ id }) => (before.current.has(id) ? [[id, before.current.get(id) ?? 0] as const] : [])))
    const taken = new Set(kept.values())
    let next = 0
    const places = new Map(
      blocks.map(({ id }) => {
        const own = kept.get(id)
        if (own !== undefined) return [id, own]
        while (taken.has(next)) next++
        return [id, next++]
      }),
    )
    before.current = places
    return places
  }, [blocks])
}

export const DayColumn = memo(function DayColumn(props: DayColumnProps) {
  const {
    dayStart,
    label,
    blocks,
    events,
    ghosts,
    linked,
    colours,
    pxPerHour,
    now,
    passed,
    preview,
    draggedId,
    selection,
    actions,
    children,
  } = props
  const { boxes, lanes } = useMemo(() => {
    const boxOn = (startMs: number, endMs: number, least?: number) => {
      const part = partOn(dayStart, startMs, endMs)
      return boxOf(part.startMs, part.durationMin, pxPerHour, least)
    }
    const boxes = new Map([
      ...blocks.map((block) => [block.id, boxOn(block.startMs, blockEnd(block))] as const),
      ...events.map(({ id, startMs, endMs }) => [id, boxOn(startMs, endMs, EVENT_LEAST)] as const),
      ...ghosts.map(
        ({ itemId, startMs, durationMin }) => [`ghost ${itemId}`, boxOf(startMs, durationMin, pxPerHour, EVENT_LEAST)] as const,
      ),
    ])
    return { boxes, lanes: laneOut(Array.from(boxes, ([id, { top, height }]) => ({ id, top, height }))) }
  }, [dayStart, blocks, events, ghosts, pxPerHour])
  const places = usePlaces(blocks)
  const box = (id: string) => boxes.get(id) ?? { top: 0, height: 0, tight: true }

  const card = (block: TimeBlock, own: Partial<TimeBlockCardProps> = {}) => {
    const node = linked.get(block.taskId ?? '')
    const tint = node?.kind === 'work_item' ? colourOfItem(node as WorkItem) : (colours.get(block.calendarId) ?? colours.get(null) ?? '')
    return (
      <TimeBlockCard
        key={places.get(block.id)}
        block={block}
        linked={node}
        tint={tint}
        box={box(block.id)}
        lane={lanes.get(block.id)}
        past={blockEnd(block) < passed || ['missed', 'skipped'].includes(block.status)}
        dragged={false}
        continued={block.startMs < dayStart}
        goesOn={blockEnd(block) > addDays(dayStart, 1)}
        {...actions}
        {...own}
      />
    )
  }
  const line = (minute: number) => (minute / 60) * pxPerHour
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div
      role="group"
      aria-label={label}
      data-day={dayStart}
      className={join(styles.day, now !== null && styles.today)}
      onPointerDown={(event) => actions.onPress(event, dayStart)}
      onDragOver={actions.onDragOver}
      onDrop={(event) => actions.onDrop(event, dayStart)}
    >
      {events.map((event) => (
        <OutsideEventCard
          key={event.id}
          event={event}
          tint={colours.get(event.calendarId) ?? ''}
          box={box(event.id)}
          lane={lanes.get(event.id)}
          justDragged={actions.justDragged}
        />
      ))}
      {ghosts.map((ghost) => (
        <GhostCard
          key={ghost.itemId}
          ghost={ghost}
          box={box(`ghost ${ghost.itemId}`)}
          lane={lanes.get(`ghost ${ghost.itemId}`)}
          onRemove={actions.onGhostRemove}
        />
      ))}
      {blocks.map((block) => card(block, block.id === draggedId ? { dragged: true } : {}))}
      {preview && <DraggedBlock dayStart={dayStart} preview={preview} pxPerHour={pxPerHour} />}
      {selection && (
        <div
          className={styles.selection}
          style={{ top: line(selection.from), height: Math.max(10, line(selection.to - selection.from)) } as CSSProperties}
        >
          {formatTime(timeAt(dayStart, selection.from))} – {formatTime(timeAt(dayStart, selection.to))}
        </div>
      )}
      {now !== null && <i className={styles.now} style={{ top: Math.min(line(minuteOfDay(now)), HOURS * pxPerHour - 2) }} />}
      {children}
    </div>
  )
})

function DraggedBlock({ dayStart, preview, pxPerHour }: { dayStart: number; preview: Preview; pxPerHour: number }) {
  const part = partOn(dayStart, preview.startMs, blockEnd(preview))
  const { top, height } = boxOf(part.startMs, part.durationMin, pxPerHour)
  return (
    <div className={styles.held} style={{ top, height }}>
      {formatTime(preview.startMs)} – {formatTime(blockEnd(preview))}
    </div>
  )
}
