// Lists and counts of work items.

import type { WorkItem } from '../../shared/records/workItem.ts'
import type { AttentionBadgeCounts } from '../../shared/workItems/counts.ts'
import { DAY_MS, parseDueValue, sameDayHere } from '../../shared/workItems/due.ts'
import { canonicalIntentClass, DEFAULT_INTENT_CLASS } from '../../shared/workItems/intents.ts'
import { taskAsWorkItem } from '../../shared/workItems/items.ts'
import { ACTIVE_WORK_ITEM_STATES, CLOSURE_STATES } from '../../shared/workItems/states.ts'
import { selectNodes } from '../db/nodeRecords.ts'
import { getActiveOrgId } from '../db/session.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { concernsMe, EFFECTIVE_STATE, IS_FOCUS_ITEM, listed } from './scope.ts'

/** The user's items in the active organisation, closed ones too, the newest first. */
export function listWorkItems(): WorkItem[] {
  const { condition, args } = concernsMe()
  return selectNodes(`nodes.org_id = @org AND nodes.kind IN ('work_item', 'task') AND ${IS_FOCUS_ITEM} AND ${condition}`, {
    ...args,
    org: getActiveOrgId(),
  })
    .map(taskAsWorkItem)
    .sort((a, b) => b.createdAt - a.createdAt)
}

/** What was captured for an organisation's desk and given to somebody, whomever it concerns: their own lists alone would hold it. */
export function listGivenOnDesk(deskId: string): WorkItem[] {
  const isGiven = "nodes.kind = 'work_item' AND coalesce(nodes.assignee_ids, '') NOT IN ('', '[]')"
  return selectNodes(`nodes.parent_id = ? AND nodes.org_id != 'personal' AND ${isGiven} AND ${IS_FOCUS_ITEM}`, deskId).map(taskAsWorkItem)
}

/** Of any organisation, whomever it concerns. */
export function getWorkItem(id: string): WorkItem | null {
  const node = selectNodes(`nodes.id = ? AND ${IS_FOCUS_ITEM}`, id)[0]
  return node ? taskAsWorkItem(node) : null
}

export function kindOfNode(id: string): string | null {
  return sqlValue<[string], string>('SELECT kind FROM nodes WHERE id = ?').get(id) ?? null
}

const IS_AWAKE = 'NOT EXISTS (SELECT 1 FROM wi_local WHERE item_id = nodes.id AND snooze_until > @now)'

/** Of what the lists show: what is snoozed does not need anybody yet. */
export function attentionBadgeCounts(now = Date.now()): AttentionBadgeCounts {
  const { condition, args } = concernsMe()
  const rows = sql<[object], { intent: string | null; origin: string | null; count: number }>(
    `SELECT nodes.intent_class AS intent, nodes.wi_origin AS origin, count(*) AS count FROM nodes
     WHERE nodes.org_id = @org AND nodes.kind IN ('work_item', 'task') AND ${IS_FOCUS_ITEM} AND ${condition}
       AND ${EFFECTIVE_STATE} IN (${listed(ACTIVE_WORK_ITEM_STATES)}) AND ${IS_AWAKE} GROUP BY 1, 2`,
  ).all({ ...args, org: getActiveOrgId(), now })
  const counts: AttentionBadgeCounts = { headline: 0, byIntent: {} }
  for (const { intent, origin, count } of rows) {
    const queue = canonicalIntentClass(intent) ?? (intent || DEFAULT_INTENT_CLASS)
    counts.byIntent[queue] = (counts.byIntent[queue] ?? 0) + count
    if (origin !== 'system') counts.headline += count
  }
  return counts
}

export interface PressingItem {
  title: string
  intentClass: string
  /** In milliseconds; null without one. */
  due: number | null
}

/** What the user could do now: the earliest due first, then the newest. */
export function listPressingItems(limit: number, now = Date.now()): PressingItem[] {
  const { condition, args } = concernsMe()
  const items = sql<[object], PressingItem & { dueAt: string | null }>(
    `SELECT nodes.title, CASE nodes.kind WHEN 'task' THEN NULL ELSE nodes.due_at END AS dueAt, coalesce(nodes.intent_class, 'to_do') AS intentClass,
       CASE nodes.kind WHEN 'task' THEN nodes.due_date ELSE CAST(round(unixepoch(nodes.due_at, 'subsec') * 1000) AS INTEGER) END AS due FROM nodes
     WHERE nodes.org_id = @org AND nodes.kind IN ('work_item', 'task') AND ${IS_FOCUS_ITEM} AND ${condition}
       AND ${EFFECTIVE_STATE} IN (${listed(ACTIVE_WORK_ITEM_STATES)})
       AND ${IS_AWAKE}
     ORDER BY due IS NULL, due, nodes.created_at DESC LIMIT @limit`,
  ).all({ ...args, org: getActiveOrgId(), now, limit })
  // A day alone is that day here, and not the one beside it.
  return items.map(({ dueAt, due, ...item }) => ({ ...item, due: parseDueValue(dueAt)?.ms ?? (due && sameDayHere(due, 'end')) }))
}

const CLOSED = listed(CLOSURE_STATES)

/** The share of closed items that were worth the attention; null when none was closed. */
export function workItemAttentionPrecision(windowDays = 30, now = Date.now()): number | null {
  const row = sql<[string, number], { closed: number; kept: number | null }>(
    `SELECT count(*) AS closed, sum(work_item_state != 'dismissed') AS kept FROM nodes
     WHERE kind = 'work_item' AND org_id = ? AND updated_at > ? AND coalesce(intent_class, '') NOT IN ('to_know', 'fyi')
       AND work_item_state IN (${CLOSED}) AND work_item_state != 'reclassified'
       AND NOT (work_item_state = 'dismissed' AND coalesce(reason_code, '') = 'decayed')`,
  ).get(getActiveOrgId(), now - windowDays * DAY_MS)
  return row?.closed ? (row.kept ?? 0) / row.closed : null
}

const SOURCE_SUPPRESS_THRESHOLD = 3

/** Whether the user dismissed the last suggestions from this kind of source, so that no more should come. */
export function sourceTypeSuppressed(sourceType: string, orgId = getActiveOrgId()): boolean {
  const last = sqlValue<[string, string, number], string>(
    `SELECT work_item_state FROM nodes WHERE kind = 'work_item' AND org_id = ? AND source_type = ? AND wi_origin = 'ai'
       AND approval_state IN ('suggested', 'dismissed', 'approved', 'merged') AND work_item_state IN (${CLOSED})
     ORDER BY updated_at DESC LIMIT ?`,
  ).all(orgId, sourceType, SOURCE_SUPPRESS_THRESHOLD)
  return last.length === SOURCE_SUPPRESS_THRESHOLD && last.every((state) => state === 'dismissed')
}
