// The pane groups of the focus view. Kept on this device only.
import { newId } from '../../shared/newId.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { ClusterShape, FocusCluster, FocusPaneRecord, PaneSource } from '../../shared/records/focus.ts'
import { getActiveOrgId } from './session.ts'
import { inTransaction, sql } from './statements.ts'

const SHAPES: readonly ClusterShape[] = ['single', 'halves', 'left-2stack', 'quad']
const MOST_PANES = 4

type ClusterRow = Omit<FocusCluster, 'shape' | 'panes' | 'ratios'> & { shape: string; panes: string; ratios: string }

function isSource(source: unknown): source is PaneSource {
  if (!isObject(source)) return false
  if (source.type === 'widget') return typeof source.widgetId === 'string'
  return source.type === 'meet' || (source.type === 'chrome' && (source.tab === 'add' || source.tab === 'chat'))
}
const isPane = (pane: unknown): pane is FocusPaneRecord =>
  isObject(pane) && typeof pane.id === 'string' && typeof pane.cell === 'string' && isSource(pane.source)

function rowToCluster(row: ClusterRow): FocusCluster {
  const panes = parseJson(row.panes)
  const ratios = parseJson(row.ratios)
  return {
    ...row,
    shape: SHAPES.find((shape) => shape === row.shape) ?? 'single',
    panes: Array.isArray(panes) ? panes.filter(isPane).slice(0, MOST_PANES) : [],
    ratios: isObject(ratios) ? ratios : {},
    activePaneId: row.activePaneId ?? '',
  }
}

const selectClusters = (rest: string, ...args: unknown[]) =>
  sql<unknown[], ClusterRow>(
    `SELECT id, task_id AS taskId, shape, panes_json AS panes, ratios_json AS ratios, active_pane_id AS activePaneId, created_at AS createdAt,
     updated_at AS updatedAt FROM focus_clusters WHERE ${rest}`,
  )
    .all(...args)
    .map(rowToCluster)

export function listClusters(taskId: string): FocusCluster[] {
  return selectClusters('task_id = ? ORDER BY created_at, rowid', taskId)
}

/** Changes the cluster with that id in the active organisation; any other id makes a new one. */
export function saveCluster(draft: Omit<FocusCluster, 'id' | 'createdAt' | 'updatedAt'> & { id?: string }): FocusCluster {
  return inTransaction(() => {
    const { taskId, shape, panes, ratios, activePaneId } = draft
    const now = Date.now()
    const layout = [taskId ?? null, shape, JSON.stringify(panes), JSON.stringify(ratios), activePaneId ?? null]
    const org = getActiveOrgId()
    const changed = sql(
      `UPDATE focus_clusters SET task_id = ?, shape = ?, panes_json = ?, ratios_json = ?, active_pane_id = ?, updated_at = ?
       WHERE id = ? AND org_id = ?`,
    ).run(...layout, now, draft.id ?? null, org).changes
    const id = changed && draft.id ? draft.id : newId()
    if (!changed) {
      sql(
        `INSERT INTO focus_clusters (task_id, shape, panes_json, ratios_json, active_pane_id, id, created_at, updated_at, org_id)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      ).run(...layout, id, now, now, org)
    }
    return selectClusters('id = ?', id)[0] as FocusCluster
  })
}

export function deleteCluster(id: string): boolean {
  return sql('DELETE FROM focus_clusters WHERE id = ?').run(id).changes > 0
}
