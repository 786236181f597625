// Where an item belongs and came from, as small buttons that lead there.

import type { ReactNode } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { parseConversationLink } from '../../../../shared/workItems/conversationLink.ts'
import { resolveDueInfo } from '../../../../shared/workItems/due.ts'
import { type ItemMention, parseMentions } from '../../../../shared/workItems/mentions.ts'
import { isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'
import { parseTags } from '../../../../shared/workItems/tags.ts'
import { openItemSource } from '../../focusLists/index.ts'
import { formatDay, formatDueHour } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { openDeskOrTask } from '../../lib/services/searchHits.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { describeItemSource, resolveItemContext } from '../../workItems/index.ts'
import { openDesk } from '../nodeList.tsx'
import styles from './AttentionView.module.css'

interface ChipProps {
  icon: string
  tip: string
  on?: boolean
  onClick?: () => void
  children: ReactNode
}
const Chip = ({ icon, tip, on, onClick, children }: ChipProps) =>
  onClick ? (
    <button type="button" data-tip={tip} aria-pressed={on} className={join(styles.chip, on && styles.chipOn)} onClick={onClick}>
      <SymbolIcon name={icon} size={13} />
      <span className={styles.chipText}>{children}</span>
    </button>
  ) : (
    <span data-tip={tip} className={styles.chip}>
      {children}
    </span>
  )

const SOURCE_ICONS: Partial<Record<string, string>> = { meeting: 'groups', mail: 'mail' }

const MENTIONED: Partial<Record<ItemMention['kind'], { icon: string; open: (id: string) => void }>> = {
  desk: { icon: 'desk', open: (id) => openDesk(id) },
  plan: { icon: 'account_tree', open: (id) => useViewStore.getState().goProject(id) },
  room: { icon: 'meeting_room', open: (id) => useViewStore.getState().goDesks(id) },
}

/** The day, where the row itself says nothing about it yet, and the hour, of which it never says anything. */
function DueChip({ item, now }: { item: WorkItem; now: number }) {
  const due = resolveDueInfo(item.dueAt, now)
  // A meeting's row names its times, and what is closed has none to keep to.
  if (!due || due.days < 0 || item.meetStartAt || isTerminalWorkItemState(item.workItemState)) return null
  const when = [due.days > 7 && formatDay(due.ms, now), formatDueHour(item.dueAt)].filter(Boolean).join(', ')
  if (!when) return null
  return (
    <span className={styles.chip}>
      <SymbolIcon name="schedule" size={13} />
      <span className={styles.chipText}>{when}</span>
    </span>
  )
}

export interface ItemContextChipsProps {
  item: WorkItem
  now: number
  nodes: ReadonlyMap<string, Node>
  /** The row stands among others of the same desk. */
  inDesk: boolean
  tag: string | null
  onTag: (tag: string | null) => void
}

export function ItemContextChips({ item, now, nodes, inDesk, tag, onTag }: ItemContextChipsProps) {
  const { plan, desk, source } = resolveItemContext(item, nodes)
  // Subtasks stand below a task, which seldom has a desk of its own.
  const isOfTask = desk !== null && nodes.get(nodes.get(desk.id)?.parentId ?? '')?.kind === 'task'
  const address = item.sourceUrl
  const isMessage = source?.type === 'message' && parseConversationLink(address) !== null
  const leadsBack = source && address && (source.type === 'meeting' || source.type === 'mail' || isMessage)
  return (
    <span className={styles.chips}>
      <DueChip item={item} now={now} />
      {plan && (
        <Chip icon="account_tree" tip="Open the plan" onClick={() => useViewStore.getState().goProject(plan.id)}>
          {plan.title}
        </Chip>
      )}
      {desk && !inDesk && (
        <Chip
          icon={isOfTask ? 'task_alt' : 'desk'}
          tip={isOfTask ? 'Open the task' : 'Open the desk'}
          onClick={() => openDeskOrTask(desk.id)}
        >
          {desk.title}
        </Chip>
      )}
      {source && (
        <Chip
          icon={SOURCE_ICONS[source.type] ?? 'forum'}
          tip={describeItemSource(source.type)}
          onClick={leadsBack ? () => openItemSource(address) : undefined}
        >
          {source.type}
        </Chip>
      )}
      {parseMentions(item.mentions).map(({ kind, id, title: written }) => {
        const place = MENTIONED[kind]
        const title = nodes.get(id)?.title || written
        return (
          place && (
            <Chip key={`${kind} ${id}`} icon={place.icon} tip={`Open ${title}`} onClick={() => place.open(id)}>
              {title}
            </Chip>
          )
        )
      })}
      {parseTags(item.tags).map((one) => (
        <Chip
          key={one}
          icon="sell"
          tip={one === tag ? 'Clear this filter' : `Show only “${one}”`}
          on={one === tag}
          onClick={() => onTag(one === tag ? null : one)}
        >
          {one}
        </Chip>
      ))}
    </span>
  )
}
