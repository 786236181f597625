// What is known of a stretch of booked time, and everything that can be done with it.
import { type RefObject, useEffect, useMemo } from 'react'
import { blockEnd, type TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { isBlockDone } from '../../../../shared/workItems/states.ts'
import { canFocusOn, deleteBlock, linkedNodes, openNode, startFocusOnBlock } from '../../calendar/index.ts'
import { formatTime } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Popover } from '../../lib/kit/Popover.tsx'
import { setBlockStatus } from '../../lib/services/blockStatus.ts'
import { canJoin, joinMeeting, meetingRooms } from '../../lib/services/meetingRoom.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { openMeetingRecord, useMeetingsStore } from '../../meetings/index.ts'
import styles from './BlockDetails.module.css'

const STATUSES: Partial<Record<string, string>> = { planned: 'Planned', done: 'Done', missed: 'Missed', skipped: 'Skipped' }
const OPENS: Partial<Record<string, string>> = { folder: 'Open the room', task: 'Open the desk', work_item: 'Open it in Focus' }

interface Props {
  block: TimeBlock
  title: string
  now: number
  anchor: RefObject<Element | null>
  onEdit: () => void
  onClose: () => void
}

export default function BlockDetails({ block, title, now, anchor, onEdit, onClose }: Props) {
  const { id, meeting, status, startMs, seriesId, taskId, recurrence, locked } = block
  const nodes = useNodeStore((state) => state.nodes)
  const items = useWorkItemStore((state) => state.items)
  const linked = useMemo(() => linkedNodes(nodes, items), [nodes, items]).get(taskId ?? '')
  const { meetings, loaded, load } = useMeetingsStore()
  useEffect(() => {
    if (!loaded) load().catch((error: unknown) => console.warn('[home] the records of meetings were not read', error))
  }, [loaded, load])
  const record = meetings.find(({ blockId }) => blockId === id)
  const [last] = meetings
    .filter((one) => seriesId !== null && one.seriesId === seriesId && one.blockId !== id)
    .sort((a, b) => b.createdAt - a.createdAt)

  const isOver = blockEnd(block) < now
  const isDone = isBlockDone(block, linked)
  const host = URL.parse(meeting?.joinUrl ?? '')?.hostname
  const joins = canJoin(block) && !isOver
  const begins = !meeting && !isDone && canFocusOn(linked)
  const run = (work: () => unknown) => () => {
    onClose()
    void work()
  }
  const recordCall = () =>
    meetingRooms()?.record?.({ title: block.title || 'Meeting', blockId: id, seriesId, agenda: meeting?.agenda ?? null })
  return (
    <Popover anchor={anchor} label={title} className={styles.details} onClose={onClose}>
      <strong>{title}</strong>
      <span>
        {formatTime(startMs)} – {formatTime(blockEnd(block))}
      </span>
      {meeting?.agenda && <div className={styles.agenda}>{meeting.agenda}</div>}
      <div className={styles.facts}>
        <Chip>{isDone ? STATUSES.done : (STATUSES[status] ?? status)}</Chip>
        {meeting && !meeting.location && (
          <span data-tip={host ? undefined : 'A Ombrix room — join from here'}>
            <Chip icon="videocam">{host ?? 'Ombrix room'}</Chip>
          </span>
        )}
        {meeting?.location && <Chip icon="location_on">{meeting.location}</Chip>}
        {meeting && meeting.invitees.length > 0 && (
          <span data-tip={meeting.invitees.join(', ')}>
            <Chip icon="group">{meeting.invitees.length} invited</Chip>
          </span>
        )}
        {(recurrence || seriesId) && (
          <span data-tip="Part of a repeating series">
            <Chip icon="repeat">Repeats</Chip>
          </span>
        )}
        {locked && (
          <span data-tip="Pinned — never moved by the planner">
            <Chip icon="push_pin">Pinned</Chip>
          </span>
        )}
        {linked && (
          <Button small tone="plain" icon="arrow_outward" data-tip={OPENS[linked.kind]} onClick={run(() => openNode(linked))}>
            {linked.title || 'Untitled'}
          </Button>
        )}
        {record && (
          <Button
            small
            tone="plain"
            icon="description"
            data-tip="Open this meeting's Record in OmbrixCall"
            onClick={run(() => openMeetingRecord(record.id))}
          >
            Record
          </Button>
        )}
        {last && (
          <Button
            small
            tone="plain"
            icon="history"
            data-tip={`Last time in this series — ${last.title || 'Meeting'}`}
            onClick={run(() => openMeetingRecord(last.id))}
          >
            Last time
          </Button>
        )}
      </div>
      <div className={styles.actions}>
        {joins && (
          <Button
            small
            tone="primary"
            icon="videocam"
            data-tip={host ? `Join — ${host}` : 'Join this meeting'}
            onClick={run(() => joinMeeting(block))}
          >
            Join
          </Button>
        )}
        {begins && (
          <Button
            small
            tone="primary"
            icon="timer"
            data-tip="Start it now — a focus session for this block, on its desk"
            onClick={run(() => startFocusOnBlock(block, linked))}
          >
            Start
          </Button>
        )}
        {meeting?.joinUrl && !isOver && meetingRooms()?.record && (
          <IconButton
            small
            icon="radio_button_checked"
            label="Record this external meeting — your mic + this machine's audio, transcribed locally"
            onClick={run(recordCall)}
          />
        )}
        {!isDone && <IconButton small icon="check" label="Mark it done" onClick={run(() => setBlockStatus(block, title, 'done'))} />}
        {status === 'planned' && !isDone && (
          <IconButton small icon="skip_next" label="Skip it" onClick={run(() => setBlockStatus(block, title, 'skipped'))} />
        )}
        {status !== 'planned' && (
          <IconButton small icon="undo" label="Back to planned" onClick={run(() => setBlockStatus(block, title, 'planned'))} />
        )}
        <IconButton small icon="edit" label="Open the block — every field, right here" onClick={run(onEdit)} />
        <IconButton small icon="calendar_month" label="Open the calendar" onClick={run(useViewStore.getState().goCalendar)} />
        <IconButton small icon="delete" label="Delete this block — undo is in the toast" onClick={run(() => deleteBlock(block))} />
      </div>
    </Popover>
  )
}
