// One item in a list: its closing button, its title and the one thing that matters about it.
import { type CSSProperties, type MouseEvent, useRef } from 'react'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { resolveDueInfo } from '../../../shared/workItems/due.ts'
import { closeActionFor, INTENT_COLORS, type IntentClass, intentClassOf } from '../../../shared/workItems/intents.ts'
import { describeItemStatusLine } from '../../../shared/workItems/items.ts'
import { isTerminalWorkItemState } from '../../../shared/workItems/states.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { join } from '../lib/kit/join.ts'
import { useKeysForNext } from '../lib/kit/keysForNext.ts'
import { openFocusItem } from '../lib/services/focusItem.ts'
import { openAddress } from '../lib/services/openAddress.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { AssigneeAvatars, formatDayTimeRange, getMeetingProviderLabel, readMeetingFields } from '../workItems/index.ts'
import styles from './FocusItemRow.module.css'
import { closeItem, openItemMenu, reopenItem } from './itemActions.ts'

export interface FocusItemRowProps {
  item: WorkItem
  now: number
  /** Title and due time on one line. */
  dense?: boolean
  /** The list stands on the desk of its items. */
  onDesk?: boolean
}

const kindOf = (at: Element) => (at.matches('[data-closes-item]') ? '[data-closes-item]' : '[data-opens-item]')

export function FocusItemRow({ item, now, dense, onDesk }: FocusItemRowProps) {
  const desk = useNodeStore(({ nodes }) =>
    dense || onDesk ? undefined : nodes.find(({ id, kind }) => id === item.parentId && kind === 'task')?.title,
  )
  const isClosed = isTerminalWorkItemState(item.workItemState)
  const intent = intentClassOf(item) as IntentClass
  const meeting = !isClosed && intent === 'to_meet' ? readMeetingFields(item) : null
  const begins = meeting?.startAtMs ?? null
  const line =
    begins === null ? (isClosed ? null : describeItemStatusLine(item, now)) : formatDayTimeRange(begins, meeting?.durationMin ?? null, now)
  const joinUrl = meeting?.place.url
  const isLate = line !== null && begins === null && resolveDueInfo(item.dueAt, now)?.overdue
  const verb = isClosed ? 'Reopen' : closeActionFor(item.intentClass).label
  const row = useRef<HTMLDivElement>(null)
  useKeysForNext(row, kindOf)
  const press = (event: MouseEvent<HTMLElement>) => {
    event.stopPropagation()
    void (isClosed ? reopenItem(item) : closeItem(item))
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its menu is also reached from the item's own button
    <div
      ref={row}
      className={join(styles.row, dense && styles.dense, isClosed && styles.closed)}
      onContextMenu={(event) => openItemMenu(event, item)}
    >
      <button
        type="button"
        className={join('tinted', styles.close)}
        style={{ '--tint': INTENT_COLORS[intent] ?? INTENT_COLORS.to_know } as CSSProperties}
        aria-label={`${verb}: ${item.title}`}
        data-tip={verb}
        data-closes-item
        onClick={press}
      >
        {/* An open item is an empty circle in the colour of what it asks: a sign in it would read as done. */}
        {isClosed ? <SymbolIcon name="check_circle" size={16} /> : <i className={styles.open} />}
        <SymbolIcon name={isClosed ? 'undo' : 'check'} size={16} />
      </button>
      <button type="button" className={styles.words} data-opens-item onClick={() => openFocusItem(item.id)}>
        <b>{item.title || 'Untitled task'}</b>
        {!dense && desk && <small>{desk}</small>}
      </button>
      <AssigneeAvatars assigneeIds={item.assigneeIds} />
      {meeting?.awaitingRsvp && (
        <span className={styles.line} role="img" aria-label="They wait for your answer" data-tip="They wait for your answer">
          <SymbolIcon name="mark_email_unread" size={14} />
        </span>
      )}
      {joinUrl && (
        <Button small icon="videocam" data-tip={joinUrl} onClick={() => void openAddress(joinUrl)}>
          {getMeetingProviderLabel(joinUrl)}
        </Button>
      )}
      {line && <span className={join(styles.line, isLate && styles.late)}>{line}</span>}
    </div>
  )
}

export const DenseWorkItemRow = ({ item, now }: { item: WorkItem; now: number }) => <FocusItemRow dense item={item} now={now} />

export const FocusItemList = ({ items, ...row }: Omit<FocusItemRowProps, 'item'> & { items: readonly WorkItem[] }) => (
  <ul className={styles.list}>
    {items.map((item) => (
      <li key={item.id}>
        <FocusItemRow item={item} {...row} />
      </li>
    ))}
  </ul>
)
