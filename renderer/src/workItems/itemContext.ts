// Where an item lives and where it came from, and the colours of its state.
import type { Node } from '../../../shared/records/node.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { statusForWorkItemState, WAITING_STATES } from '../../../shared/workItems/states.ts'

/**
 * A record's id with the title to show for it; where the record has no title, a placeholder stands
 * in.
 */
interface Named {
  id: string
  title: string
}
export interface ItemContext {
  desk: Named | null
  plan: Named | null
  source: { type: string; ref: string } | null
}
/**
 * Ends the climb even where parents in the map form a circle.
 */
const MOST_STEPS = 20

/**
 * The desk can only be the direct parent, and only if that is a task. The plan is the nearest
 * folder marked as a plan, looked for from that same parent upwards, so an item may have both, one
 * or neither. A parent that is not in the map ends the climb.
 */
export function resolveItemContext(item: WorkItem, nodes: ReadonlyMap<string, Node>): ItemContext {
  const parent = item.parentId ? nodes.get(item.parentId) : undefined
  const desk = parent?.kind === 'task' ? { id: parent.id, title: parent.title || 'Untitled desk' } : null
  let plan: Named | null = null
  let above = parent
  for (let step = 0; above && !plan && step < MOST_STEPS; step++) {
    if (above.kind === 'folder' && above.isPlan) plan = { id: above.id, title: above.title || 'Untitled plan' }
    above = above.parentId ? nodes.get(above.parentId) : undefined
  }
  const { sourceType: type, sourceRef: ref } = item
  // A source needs both its type and its ref. One of type note counts as no source.
  return { desk, plan, source: type && ref && type !== 'note' ? { type, ref } : null }
}

const SOURCES: Partial<Record<string, string>> = {
  message: 'From a message — open it to reply in the conversation',
  widget: 'From a work widget',
  widgets: 'From several work widgets',
  desk: 'From a desk',
  mail: 'From an email — open it to answer',
  meeting: 'From a meeting — open it to review the transcript',
}
/**
 * A type without a sentence of its own is named as it stands: chat gives "From chat".
 */
export const describeItemSource = (type: string): string => SOURCES[type] ?? `From ${type}`

/** Data colours: show them through `tinted`. */
export function workItemStatusColors(state: string | null | undefined): { fg: string; bg: string } {
  const status = statusForWorkItemState(state)
  if (status === 'in_progress') return { fg: '#0ea5e9', bg: 'rgba(14,165,233,0.14)' }
  if (status === 'done') return { fg: '#10b981', bg: 'rgba(16,185,129,0.14)' }
  if (status === 'parked') return { fg: '#94a3b8', bg: 'rgba(148,163,184,0.14)' }
  // Open items and those that wait share what is left of the statuses, so the state itself
  // decides: amber for waiting, a fainter grey for the rest.
  return WAITING_STATES.some((waiting) => waiting === state)
    ? { fg: '#f59e0b', bg: 'rgba(245,158,11,0.14)' }
    : { fg: '#94a3b8', bg: 'rgba(148,163,184,0.12)' }
}

const STATE_LABELS: Partial<Record<string, string>> = {
  in_progress: 'In progress',
  needs_review: 'Needs review',
  needs_approval: 'Needs approval',
}
export function workItemStateLabel(state: string | null | undefined): string {
  // Null, undefined and the empty string all read as open.
  const name = state || 'open'
  // Without an entry above, the name is made readable: to_look_at would give "To look at".
  return STATE_LABELS[name] ?? name.charAt(0).toUpperCase() + name.slice(1).replaceAll('_', ' ')
}
