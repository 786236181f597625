// One block of booked time in the grid. Its buttons come with the pointer or the keyboard focus.

import { type CSSProperties, type KeyboardEvent, type PointerEvent, useState } from 'react'
import { blockEnd, type TimeBlock } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { closeActionFor } from '../../../../shared/workItems/intents.ts'
import { isBlockDone, isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'
import { formatTime } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { setBlockStatus } from '../../lib/services/blockStatus.ts'
import { canJoin, joinMeeting, meetingRooms } from '../../lib/services/meetingRoom.ts'
import {
  canFocusOn,
  completeItemOfBlock,
  deleteBlock,
  type LinkedNode,
  openAddToCalendarMenu,
  openBlock,
  openNode,
  startFocusOnBlock,
} from './blockActions.ts'
import { type BoxSize, type Lane, laneStyle } from './geometry.ts'
import type { DragMode } from './useGridDrag.ts'
import styles from './WeekTimeGrid.module.css'

export interface TimeBlockCardProps {
  block: TimeBlock
  linked?: LinkedNode
  tint: string
  box: BoxSize
  lane?: Lane
  past: boolean
  dragged: boolean
  /** It began on a day before: here is the rest of it, which is moved by its beginning. */
  continued: boolean
  /** It ends on a later day, and its end is moved there. */
  goesOn: boolean
  onEdit: (block: TimeBlock) => void
  onGrab: (event: PointerEvent, block: TimeBlock, mode: DragMode) => void
  justDragged: () => boolean
}

/** As high as the edges that can be drawn up and down. */
const EDGE = 5

export const titleOfBlock = ({ title }: TimeBlock, linked?: LinkedNode): string => title || linked?.title || 'Focus time'

export function TimeBlockCard(props: TimeBlockCardProps) {
  const { block, linked, tint, box, lane, past, dragged, continued, goesOn, onEdit, justDragged } = props
  const onGrab: TimeBlockCardProps['onGrab'] = (...grip) => (continued && grip[2] !== 'resize') || props.onGrab(...grip)
  const { status, startMs } = block
  // A week has hundreds of buttons, of which nobody wants more than these.
  const [awake, setAwake] = useState(false)
  const title = titleOfBlock(block, linked)
  const when = continued ? `until ${formatTime(blockEnd(block))}` : formatTime(startMs)
  const isDone = isBlockDone(block, linked)
  const item = linked?.kind === 'work_item' && !isTerminalWorkItemState(linked.workItemState) && !isDone ? (linked as WorkItem) : null
  const closing = closeActionFor(item?.intentClass ?? null).label
  const remove = (event: KeyboardEvent) => {
    if (event.key !== 'Delete' && event.key !== 'Backspace') return
    event.preventDefault()
    void deleteBlock(block)
  }
  /** The edges that tell what they do come with the pointer; whoever presses at once means them all the same. */
  const modeAt = ({ clientY, currentTarget }: PointerEvent): DragMode => {
    const { top, bottom } = currentTarget.getBoundingClientRect()
    if (bottom - clientY < EDGE && !goesOn) return 'resize'
    return clientY - top < EDGE && !continued ? 'resize-top' : 'move'
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div
      role="group"
      aria-label={title}
      className={join(
        'tinted',
        styles.block,
        box.tight ? styles.tight : box.height < 52 && styles.short,
        isDone ? styles.done : past && styles.past,
        dragged && styles.dragged,
        lane && lane.of > 1 && styles.beside,
      )}
      style={{ '--tint': isDone ? '#10b981' : tint, top: box.top, height: box.height, ...laneStyle(lane) } as CSSProperties}
      data-block={block.id}
      onPointerDown={(event) => onGrab(event, block, modeAt(event))}
      onPointerEnter={() => setAwake(true)}
      onPointerLeave={() => setAwake(false)}
      onFocus={() => setAwake(true)}
      onBlur={(event) => event.currentTarget.contains(event.relatedTarget) || setAwake(false)}
    >
      {item && (
        <button
          type="button"
          className={styles.circle}
          aria-label={`${closing} — complete the item and this block`}
          data-tip={`${closing} — complete the item and this block`}
          onPointerDown={(event) => event.stopPropagation()}
          onClick={() => void completeItemOfBlock(block, item)}
        >
          <SymbolIcon name="check" size={12} />
        </button>
      )}
      <button
        type="button"
        className={styles.words}
        data-tip={`${title} · ${when}`}
        onClick={() => justDragged() || void openBlock(block, linked, onEdit)}
        onKeyDown={remove}
      >
        <b>{title}</b>
        {box.height >= 34 && <small>{when}</small>}
      </button>
      {awake && (
        <>
          <Tools block={block} linked={linked} title={title} closes={item !== null || (isDone && status !== 'done')} />
          {!continued && <i className={styles.top} data-tip="Drag to change the start time" />}
          {!goesOn && <i className={styles.bottom} data-tip="Drag to change the end time" />}
        </>
      )}
    </div>
  )
}

interface ToolsProps {
  block: TimeBlock
  linked?: LinkedNode
  title: string
  /** The circle before the title finishes the block. */
  closes: boolean
}

function Tools({ block, linked, title, closes }: ToolsProps) {
  const { meeting } = block
  const isDone = block.status === 'done'
  return (
    <div className={styles.tools} onPointerDown={(event) => event.stopPropagation()}>
      {canJoin(block) && <IconButton small icon="videocam" label="Join this meeting" onClick={() => void joinMeeting(block)} />}
      {meeting?.joinUrl && meetingRooms()?.record && (
        <IconButton
          small
          icon="radio_button_checked"
          label="Record this external meeting — your mic + this machine's audio, transcribed locally"
          onClick={() =>
            void meetingRooms()?.record?.({
              ...{ title: block.title || 'Meeting', blockId: block.id, seriesId: block.seriesId, agenda: meeting.agenda ?? null },
            })
          }
        />
      )}
      {meeting?.roomId && (
        <IconButton
          small
          icon="calendar_add_on"
          label="Add to my calendar"
          onClick={(event) => openAddToCalendarMenu(block, pointOf(event))}
        />
      )}
      {linked && (
        <IconButton
          small
          icon={linked.kind === 'folder' ? 'folder_open' : 'arrow_outward'}
          label={linked.kind === 'folder' ? 'Open this folder' : 'Jump to this task'}
          onClick={() => openNode(linked)}
        />
      )}
      {!isDone && canFocusOn(linked) && (
        <IconButton small icon="timer" label="Start a focus session for this block" onClick={() => void startFocusOnBlock(block, linked)} />
      )}
      {!closes && (
        <IconButton
          small
          icon={isDone ? 'undo' : 'check'}
          label={isDone ? 'Mark not done' : 'Mark done'}
          onClick={() => void setBlockStatus(block, title, isDone ? 'planned' : 'done')}
        />
      )}
      <IconButton small icon="delete" label="Delete block" onClick={() => void deleteBlock(block)} />
    </div>
  )
}

/** A press from the keyboard has no point of its own. */
function pointOf(event: { clientX: number; clientY: number; currentTarget: Element }): { x: number; y: number } {
  const { left, bottom } = event.currentTarget.getBoundingClientRect()
  return event.clientX || event.clientY ? { x: event.clientX, y: event.clientY } : { x: left, y: bottom }
}
