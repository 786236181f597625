// Reads the rows of the node tree, with the attributes that only work items use.
import { isAscii } from 'node:buffer'
import type { Node } from '../../shared/records/node.ts'
import { WORK_ITEM_COLUMNS } from '../../shared/records/workItemColumns.ts'
import { sameDayHere } from '../../shared/workItems/due.ts'
import { sql, sqlValue } from './statements.ts'

export type NodeRow = Readonly<Record<string, unknown>>
type Attribute = Exclude<keyof Node, 'snoozeUntil' | 'detachedFromId'>
type Reader = (stored: unknown) => unknown

const asStored: Reader = (stored) => stored ?? null
const flag: Reader = (stored) => stored === 1
/** Whole days, which may have been chosen on a computer in another zone. */
const dayStart: Reader = (stored) => (typeof stored === 'number' ? sameDayHere(stored, 'start') : null)
const dayEnd: Reader = (stored) => (typeof stored === 'number' ? sameDayHere(stored, 'end') : null)
const otherwise =
  (fallback: unknown): Reader =>
  (stored) =>
    stored ?? fallback

/** Every attribute with its column: what a row gives and what it lacks both follow from this list. */
const OWN_FIELDS = {
  id: ['id', asStored],
  parentId: ['parent_id', asStored],
  kind: ['kind', asStored],
  title: ['title', asStored],
  description: ['description', asStored],
  status: ['status', asStored],
  priority: ['priority', asStored],
  interest: ['interest', asStored],
  importance: ['importance', asStored],
  sortOrder: ['sort_order', asStored],
  createdAt: ['created_at', asStored],
  updatedAt: ['updated_at', asStored],
  startedAt: ['started_at', asStored],
  completedAt: ['completed_at', asStored],
  archived: ['archived', flag],
  orgId: ['org_id', otherwise('personal')],
  trashedAt: ['trashed_at', asStored],
  estimateMinutes: ['estimate_minutes', asStored],
  extensionsMinutes: ['extensions_minutes', otherwise(0)],
  dueDate: ['due_date', dayEnd],
  planStart: ['plan_start', dayStart],
  isMilestone: ['is_milestone', flag],
  progressPct: ['progress_pct', otherwise(0)],
  mustStart: ['must_start', dayStart],
  deadline: ['deadline', dayEnd],
  cost: ['cost', asStored],
  isPlan: ['is_plan', flag],
  resumeMarkdown: ['resume_markdown', asStored],
  resumeUpdatedAt: ['resume_updated_at', asStored],
  sharedFromHandle: ['shared_from_handle', asStored],
  sharedRootId: ['shared_root_id', asStored],
  teamId: ['team_id', asStored],
  plannedStartAt: ['planned_start_at', dayStart],
  assignee: ['assignee', asStored],
  dependsOn: ['depends_on', asStored],
  lagDays: ['lag_days', asStored],
  attachmentsJson: ['attachments_json', asStored],
} as const satisfies Partial<Record<Attribute, readonly [column: string, read: Reader]>>

interface Field {
  attribute: keyof Node
  column: string
  read: Reader
}
const FIELDS: readonly Field[] = [
  ...Object.entries(OWN_FIELDS).map(([attribute, [column, read]]) => ({ attribute: attribute as keyof Node, column, read })),
  ...WORK_ITEM_COLUMNS.map(({ attribute, column }) => ({ attribute, column, read: asStored })),
]
/** Kept on this device only, beside the table. */
const LOCAL_FIELDS: readonly Field[] = [
  { attribute: 'snoozeUntil', column: 'snooze_until', read: asStored },
  { attribute: 'detachedFromId', column: 'detached_from_id', read: asStored },
]

/** Takes a row as the table gives it; columns that an older row lacks read as unset. */
export function rowToNode(row: NodeRow): Node {
  const node: Partial<Record<keyof Node, unknown>> = {}
  for (const { attribute, column, read } of FIELDS) node[attribute] = read(row[column])
  for (const { attribute, column, read } of LOCAL_FIELDS) if (column in row) node[attribute] = read(row[column])
  return node as Node
}
export { rowToNode as mapNodeRow }

/** Unset in nearly every node: a long listing leaves these columns away where none of them is set. */
const SELDOM_SET = new Set<string>(
  `started_at trashed_at estimate_minutes due_date plan_start must_start deadline cost resume_markdown resume_updated_at shared_from_handle
  shared_root_id team_id planned_start_at assignee depends_on lag_days attachments_json intent_sub group_id source_ref source_type source_url
  confidence reason_code meet_start_at meet_duration_min meet_url meet_location meet_attendees meet_rsvp snooze_until detached_from_id`.split(
    /\s+/,
  ),
)
const isSeldomSet = ({ column }: Field) => SELDOM_SET.has(column)
const SELDOM = [...FIELDS, ...LOCAL_FIELDS].filter(isSeldomSet)
const LISTED = [...[...FIELDS, ...LOCAL_FIELDS].filter((field) => !isSeldomSet(field)), ...SELDOM]
const names = (fields: readonly Field[]) => fields.map(({ column }) => column).join(', ')
const LINE = `CASE WHEN coalesce(${names(SELDOM)}) IS NULL THEN json_array(${names(LISTED.slice(0, -SELDOM.length))})
  ELSE json_array(${names(LISTED)}) END`
/** Copied for each node: most attributes of most nodes are unset. */
const UNSET = Object.fromEntries(LISTED.map(({ attribute, read }) => [attribute, read(null)])) as unknown as Node

const LINE_END = 10
const PIECE = 65_536

/**
 * The nodes that a condition selects, with what this device keeps about them. The condition is part of the statement, never input.
 * All rows come as one text, a row a line: with so many columns that takes a fraction of the time that single values take. It is
 * read in pieces, each gone before the next: in a long listing clearing up takes longer than reading.
 */
export function selectNodes(condition: string, ...args: unknown[]): Node[] {
  const nodes: Node[] = []
  const bytes = sqlValue<unknown[], Buffer | null>(
    `SELECT CAST(group_concat(line, ',' || char(${LINE_END})) AS BLOB)
     FROM (SELECT ${LINE} AS line FROM nodes LEFT JOIN wi_local ON wi_local.item_id = nodes.id WHERE ${condition})`,
  ).get(...args)
  if (!bytes) return nodes
  for (let at = 0, end = 0; at < bytes.length; at = end + 1) {
    end = bytes.indexOf(LINE_END, at + PIECE)
    if (end < 0) end = bytes.length + 1
    // Without the comma that ends the piece.
    const piece = bytes.subarray(at, end - 1)
    for (const row of JSON.parse(`[${isAscii(piece) ? piece.toString('latin1') : piece}]`)) nodes.push(readRow(row))
  }
  return nodes
}

function readRow(row: readonly unknown[]): Node {
  const node: Partial<Record<keyof Node, unknown>> = { ...UNSET }
  for (let at = 0; at < row.length; at++) {
    const stored = row[at]
    if (stored === null) continue
    const { attribute, read } = LISTED[at] as Field
    node[attribute] = read(stored)
  }
  return node as Node
}

/** Of any kind and organisation, trashed ones too. */
export function getNode(id: string): Node | null {
  const row = sql<[string], NodeRow>('SELECT * FROM nodes WHERE id = ?').get(id)
  return row ? rowToNode(row) : null
}

/** The ids of a node and of everything below it, the node first. `live`: without what is in the trash. */
export function listSubtree(id: string, live = false): string[] {
  const condition = live ? 'AND nodes.trashed_at IS NULL' : ''
  // UNION, not UNION ALL: two nodes that name each other as parent, as devices can leave them, end the walk.
  return sql<[string], { id: string }>(
    `WITH RECURSIVE below(id) AS (
       SELECT id FROM nodes WHERE id = ? ${condition}
       UNION SELECT nodes.id FROM nodes JOIN below ON nodes.parent_id = below.id WHERE 1 ${condition}
     ) SELECT id FROM below`,
  )
    .all(id)
    .map((row) => row.id)
}
