// Keeps the tables that the open page is bound to at hand, and tells the canvas what its shapes show of them.
import { useEffect, useMemo } from 'react'
import { useTableStore } from '../../lib/stores/tables.ts'
import type { DiagramView } from '../canvas/view.ts'
import { pageOf, useDiagramAtRest } from '../editor/session.ts'
import { gone, shownNode, tableIdOf } from './shownNode.ts'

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
      for (const id of ids) {
        // Deleted, or back by an undo, while the page is open.
        if (before.tables[id] && !now.tables[id]) gone.add(id)
        else if (now.tables[id]) gone.delete(id)
      }
      if (ids.some((id) => now.tables[id] !== before.tables[id] || now.rows[id] !== before.rows[id])) view.redraw()
    })
  }, [view, ids])
}
