// Wires between the widgets of a desk, and the log of what each run of a wire wrote.
import { newId } from '../../shared/newId.ts'
import {
  type CopiedWire,
  WIRE_TYPES,
  type WidgetLink,
  type WidgetLinkPatch,
  type WireRun,
  type WireRunDraft,
  type WireType,
} from '../../shared/records/widget.ts'
import { type ColumnShape, toColumns } from './columns.ts'
import { mirrorUserRelation, unmirrorUserRelation } from './relationships.ts'
import { inTransaction, sql, updateColumns } from './statements.ts'
import { logWire } from './wireLog.ts'

/** The runs kept of each wire. */
export const MAX_PER_WIRE = 30

type LinkRow = Omit<WidgetLink, 'enabled' | 'type'> & { enabled: number | null; type: string }

const isWireType = (type: string): type is WireType => (WIRE_TYPES as readonly string[]).includes(type)
const rowToLink = (row: LinkRow): WidgetLink => ({
  ...row,
  type: isWireType(row.type) ? row.type : 'context',
  enabled: row.enabled !== 0,
})

const selectLinks = (condition: string, ...args: unknown[]) =>
  sql<unknown[], LinkRow>(
    `SELECT id, source_widget_id AS sourceWidgetId, target_widget_id AS targetWidgetId, task_id AS taskId, created_at AS createdAt, type, verb,
     enabled, last_run_at AS lastRunAt, last_error AS lastError FROM widget_links WHERE ${condition}`,
  )
    .all(...args)
    .map(rowToLink)

export const getLink = (id: string): WidgetLink | null => selectLinks('id = ?', id)[0] ?? null

export function listLinksByTask(taskId: string): WidgetLink[] {
  return selectLinks('task_id = ? ORDER BY created_at, rowid', taskId)
}

/** What a widget hands on to the others, as its copy does. */
export const wiresFrom = (widgetId: string, to: ReadonlySet<string>): CopiedWire[] =>
  selectLinks('source_widget_id = ? ORDER BY created_at, rowid', widgetId)
    .filter(({ targetWidgetId }) => to.has(targetWidgetId))
    .map(({ targetWidgetId, type, verb, enabled }) => ({ targetWidgetId, type, verb, enabled }))

/** One wire for each ordered pair: wiring it again gives the wire that is there. Null for a wire from a widget to itself. */
export function createLink(
  sourceWidgetId: string,
  targetWidgetId: string,
  taskId: string,
  type: WireType = 'context',
  id: string = newId(),
): WidgetLink | null {
  if (sourceWidgetId === targetWidgetId) return null
  return inTransaction(() => {
    const existing = getLink(id) ?? selectLinks('source_widget_id = ? AND target_widget_id = ?', sourceWidgetId, targetWidgetId)[0]
    if (existing) return existing
    sql('INSERT INTO widget_links (id, source_widget_id, target_widget_id, task_id, type, created_at) VALUES (?, ?, ?, ?, ?, ?)').run(
      id,
      sourceWidgetId,
      targetWidgetId,
      taskId,
      type,
      Date.now(),
    )
    mirrorUserRelation(sourceWidgetId, targetWidgetId, id, 'user linked these work widgets')
    logWire(id, taskId, 'create', { sourceWidgetId, targetWidgetId, taskId, type })
    return getLink(id)
  })
}

const SHAPE = {
  type: ['type', 'text'],
  verb: ['verb', 'text'],
  enabled: ['enabled', 'flag'],
  lastRunAt: ['last_run_at', 'number or none'],
  lastError: ['last_error', 'text or none'],
} as const satisfies ColumnShape<string>

/** What the other devices get as well. */
const SHARED = ['type', 'verb', 'enabled'] as const

export function updateLink(id: string, patch: WidgetLinkPatch): WidgetLink | null {
  const columns = toColumns(SHAPE, patch.lastError === '' ? { ...patch, lastError: null } : patch)
  return inTransaction(() => {
    if (Object.keys(columns).length) updateColumns('widget_links', id, columns)
    const link = getLink(id)
    const shared = Object.fromEntries(SHARED.filter((field) => patch[field] !== undefined).map((field) => [field, patch[field]]))
    if (link && Object.keys(shared).length) logWire(id, link.taskId, 'attr', shared)
    return link
  })
}

export function deleteLink(id: string): boolean {
  return inTransaction(() => {
    const link = getLink(id)
    if (!link) return false
    const { sourceWidgetId: a, targetWidgetId: b } = link
    sql('DELETE FROM widget_links WHERE id = ?').run(id)
    logWire(id, link.taskId, 'delete')
    const others = selectLinks(
      '(source_widget_id = ? AND target_widget_id = ?) OR (source_widget_id = ? AND target_widget_id = ?)',
      a,
      b,
      b,
      a,
    )
    if (!others.length) unmirrorUserRelation(a, b)
    return true
  })
}

const selectRuns = (rest: string, ...args: unknown[]) =>
  sql<unknown[], WireRun>(
    `SELECT id, wire_id AS wireId, task_id AS taskId, source_widget_id AS sourceWidgetId, target_widget_id AS targetWidgetId,
     source_label AS sourceLabel, wire_type AS wireType, verb, at, prev_content AS prevContent, next_content AS nextContent
     FROM wire_runs WHERE ${rest}`,
  ).all(...args)

export function recordWireRun(draft: WireRunDraft): WireRun {
  const run: WireRun = { ...draft, id: newId(), at: draft.at ?? Date.now() }
  inTransaction(() => {
    sql(
      `INSERT INTO wire_runs (id, wire_id, task_id, source_widget_id, target_widget_id, source_label, wire_type, verb, at, prev_content, next_content)
       VALUES (@id, @wireId, @taskId, @sourceWidgetId, @targetWidgetId, @sourceLabel, @wireType, @verb, @at, @prevContent, @nextContent)`,
    ).run(run)
    sql(
      `DELETE FROM wire_runs WHERE wire_id = ? AND id NOT IN
       (SELECT id FROM wire_runs WHERE wire_id = ? ORDER BY at DESC, rowid DESC LIMIT ${MAX_PER_WIRE})`,
    ).run(run.wireId, run.wireId)
  })
  return run
}

export function listWireRunsByWire(wireId: string, limit = MAX_PER_WIRE): WireRun[] {
  return selectRuns('wire_id = ? ORDER BY at DESC, rowid DESC LIMIT ?', wireId, Math.max(0, Math.trunc(limit)))
}
