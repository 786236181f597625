// What is planned and due today, in the order of the day.
import { lazy, useRef, useState } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { parseDueValue, startOfDay } from '../../../../shared/workItems/due.ts'
import { DenseWorkItemRow, useNow } from '../../focusLists/index.ts'
import { formatTime } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { LateDialog } from '../../lib/kit/LateDialog.tsx'
import { setBlockStatus } from '../../lib/services/blockStatus.ts'
import { useCaptureConsoleStore } from '../../lib/services/captureConsole.ts'
import { canJoin, joinMeeting } from '../../lib/services/meetingRoom.ts'
import { openAddress } from '../../lib/services/openAddress.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { itemsDueToday, wokenItems } from '../../workItems/index.ts'
import type { HomeSize } from '../types.ts'
import { desksDueToday } from './dueDesks.ts'
import { Empty, HomeCard } from './HomeCard.tsx'
import styles from './TodayCard.module.css'
import { type DayBlock, useBlocksOfDay } from './timeBlocks.ts'

export type AgendaEntry =
  | { kind: 'event'; id: string; atMs: number; block: DayBlock }
  | { kind: 'item'; id: string; atMs?: number; item: WorkItem }
  | { kind: 'desk'; id: string; atMs?: undefined; desk: Node }

const BlockDetails = lazy(() => import('./BlockDetails.tsx'))
const EventDetails = lazy(() => import('../../calendar/index.ts').then((calendar) => ({ default: calendar.EventDetails })))
const BlockEditor = lazy(() => import('../../calendar/index.ts').then((calendar) => ({ default: calendar.BlockEditorDialog })))

const ROWS: Partial<Record<HomeSize, number>> = { md: 2 }

/** What has no time comes last, in its own order. */
export function agendaOf(blocks: readonly DayBlock[], items: readonly WorkItem[], now: number, desks: readonly Node[] = []): AgendaEntry[] {
  const midnight = startOfDay(now)
  const events = blocks.map((block): AgendaEntry => ({ kind: 'event', id: block.id, atMs: block.startMs, block }))
  const due = itemsDueToday(items, now).map((item): AgendaEntry => {
    const at = parseDueValue(item.dueAt)
    return { kind: 'item', id: item.id, item, ...(at && !at.allDay && at.ms >= midnight && { atMs: at.ms }) }
  })
  const rank = ({ atMs = Number.POSITIVE_INFINITY }: AgendaEntry) => atMs
  const places = desks.map((desk): AgendaEntry => ({ kind: 'desk', id: desk.id, desk }))
  return [...events, ...due, ...places].sort((a, b) => (rank(a) === rank(b) ? 0 : rank(a) - rank(b)))
}

export function TodayCard({ size = 'lg' }: { size?: HomeSize }) {
  const { items, loaded } = useWorkItemStore()
  const now = useNow()
  const nodes = useNodeStore((state) => state.nodes)
  const entries = agendaOf(useBlocksOfDay(now), items, now, desksDueToday(nodes, items, now))
  const shown = entries.slice(0, ROWS[size] ?? 4)
  const isSnoozed = itemsDueToday(wokenItems(items, now), now).length > 0
  const more = entries.length - shown.length
  const openCalendar = useViewStore.getState().goCalendar
  return (
    <HomeCard
      title="Today"
      icon="event"
      tone="emerald"
      action={
        hasScreen('calendar') ? { label: more > 0 ? `+${more} more` : 'Calendar', tip: 'Open the calendar', run: openCalendar } : undefined
      }
    >
      {entries.length > 0 ? (
        <ul className={styles.day}>
          {shown.map((entry) => (
            <li key={entry.id}>
              <time>{entry.atMs === undefined ? '' : formatTime(entry.atMs)}</time>
              {entry.kind === 'item' && <DenseWorkItemRow item={entry.item} now={now} />}
              {entry.kind === 'event' && <BlockRow block={entry.block} now={now} />}
              {entry.kind === 'desk' && (
                <button type="button" className={styles.desk} data-tip="Open the desk" onClick={() => openDeskById(entry.desk.id)}>
                  <SymbolIcon name="desk" size={16} />
                  <span>{entry.desk.title || 'Untitled desk'}</span>
                </button>
              )}
            </li>
          ))}
        </ul>
      ) : (
        loaded && (
          <>
            <Empty>{isSnoozed ? 'What is due today is snoozed.' : 'Nothing scheduled or due today.'}</Empty>
            <Button tone="plain" icon="add" className={styles.add} onClick={() => useCaptureConsoleStore.getState().openConsole()}>
              Write down a task
            </Button>
          </>
        )
      )}
    </HomeCard>
  )
}

/** Left out on purpose, or moved to another time. */
const MARKS: Partial<Record<string, string>> = { skipped: 'Skipped', missed: 'Missed' }

function BlockRow({ block, now }: { block: DayBlock; now: number }) {
  const { title, isMeeting, startMs, endMs, place, status, own, joinUrl, event } = block
  const words = useRef<HTMLButtonElement>(null)
  const [shown, setShown] = useState<'details' | 'editor' | null>(null)
  const close = () => setShown(null)
  const isLive = startMs <= now && endMs > now
  const isDone = status === 'done'
  /** Only the task says so, and can be opened again. */
  const isByTask = isDone && own?.status !== 'done'
  const mark = MARKS[status]
  const minutes = Math.round((endMs - startMs) / 60_000)
  const detail = [mark ?? place ?? (isMeeting ? 'Meeting' : 'Focus time'), isLive && !mark ? 'now' : `${minutes} min`].join(', ')
  const name = title || (isMeeting ? 'Meeting' : 'Focus time')
  return (
    <div
      className={join(
        styles.block,
        isMeeting && styles.meeting,
        isLive && !mark && styles.live,
        (endMs < now || isDone || mark) && styles.past,
      )}
    >
      <i />
      <button
        ref={words}
        type="button"
        aria-expanded={shown === 'details'}
        data-tip={own ? 'Click for details · double-click to open the block' : 'Click for details'}
        onClick={() => setShown(shown === 'details' ? null : 'details')}
        onDoubleClick={() => own && setShown('editor')}
      >
        {name}
        <small>{detail}</small>
      </button>
      <span className={styles.tools}>
        {joinUrl && <IconButton small icon="videocam" label={`Join ${name}`} onClick={() => void openAddress(joinUrl)} />}
        {own && canJoin(own) && <IconButton small icon="videocam" label={`Join ${name}`} onClick={() => void joinMeeting(own)} />}
        {own && !isByTask && (
          <IconButton
            small
            icon={isDone ? 'undo' : 'check'}
            label={isDone ? `${name} is not done` : `Mark ${name} as done`}
            onClick={() => void setBlockStatus(own, name, isDone ? 'planned' : 'done')}
          />
        )}
        {own && mark && (
          <IconButton small icon="undo" label={`Back to planned: ${name}`} onClick={() => void setBlockStatus(own, name, 'planned')} />
        )}
        {own && !isDone && !mark && (
          <IconButton small icon="skip_next" label={`Skip ${name}`} onClick={() => void setBlockStatus(own, name, 'skipped')} />
        )}
      </span>
      <LateDialog>
        {shown === 'details' && own && (
          <BlockDetails block={own} title={name} now={now} anchor={words} onEdit={() => setShown('editor')} onClose={close} />
        )}
        {shown === 'details' && event && <EventDetails event={event} anchor={words} onClose={close} />}
        {shown === 'editor' && own && <BlockEditor request={{ block: own, startMs }} onClose={close} />}
      </LateDialog>
    </div>
  )
}
