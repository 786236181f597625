// What shapes that are bound to a table show of it.
import type { MapNode } from '../../../../shared/diagrams/types.ts'
import type { Table, TableRow } from '../../../../shared/records/table.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { boundLook, resolveTableBinding, type TableBindingView } from './tableText.ts'

export const tableIdOf = ({ binding }: MapNode) => (binding?.source.kind === 'table' ? binding.source.tableId : null)

/** Tables that were asked for and are not there. */
export const gone = new Set<string>()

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
