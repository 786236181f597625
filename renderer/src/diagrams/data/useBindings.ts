// Keeps the tables that the open page is bound to at hand, and tells the canvas what its shapes show of them.
import { useEffect, useMemo } from 'react'
import type { MapNode } from '../../../../shared/diagrams/types.ts'
import type { Table, TableRow } from '../../../../shared/records/table.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import type { DiagramView } from '../canvas/view.ts'
import { pageOf, useDiagramAtRest } from '../editor/session.ts'
import { boundLook, resolveTableBinding, type TableBindingView } from './tableText.ts'

const tableIdOf = ({ binding }: MapNode) => (binding?.source.kind === 'table' ? binding.source.tableId : null)

/** Tables that were asked for and are not there. */
const gone = new Set<string>()

function viewOf(node: MapNode): TableBindingView | null {
  const id = tableIdOf(node)
  if (id === null || !node.binding) return null
  const { tables, rows } = useTableStore.getState()
  return resolveTableBinding(node.binding, tables[id] ?? (gone.has(id) ? null : undefined), rows[id], node.label)
}
/** Why a shape shows its own words although it is bound. */
export const missingOf = (node: MapNode): TableBindingView['missing'] => viewOf(node)?.missing

interface Kept {
  table: Table | undefined
  rows: readonly TableRow[] | undefined
  look: MapNode
}
const kept = new WeakMap<MapNode, Kept>()

/** The same answer as long as neither the shape nor its table changes. */
export function shownNode(node: MapNode): MapNode {
  const id = tableIdOf(node)
  if (id === null) return node
  const state = useTableStore.getState()
  const [table, rows] = [state.tables[id], state.rows[id]]
  const before = kept.get(node)
  if (before && before.table === table && before.rows === rows) return before.look
  const view = viewOf(node)
  const look = view ? boundLook(node, view) : node
  kept.set(node, { table, rows, look })
  return look
}

export function useBindings(view: DiagramView | null): void {
  const bound = useDiagramAtRest((state) => [...new Set(pageOf(state).nodes.flatMap((node) => tableIdOf(node) ?? []))].sort().join('\n'))
  const ids = useMemo(() => (bound ? bound.split('\n') : []), [bound])
  useEffect(() => {
    if (!view) return
    view.shownAs = shownNode
    if (!ids.length) return
    const { ensureTableLoaded, ensureRowsLoaded } = useTableStore.getState()
    for (const id of ids) {
      void ensureTableLoaded(id).then((table) => {
        if (table) gone.delete(id)
        else gone.add(id)
        view.redraw()
        return table && ensureRowsLoaded(id)
      })
    }
    return useTableStore.subscribe((now, before) => {
      if (ids.some((id) => now.tables[id] !== before.tables[id] || now.rows[id] !== before.rows[id])) view.redraw()
    })
  }, [view, ids])
}
