// The desks that mail can go to.
import { useMemo } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'

/** Not what stands under a desk: that is a task in focus, and no place of its own. */
export function desksOf(nodes: readonly Node[]): Node[] {
  const tasks = new Set(nodes.filter(({ kind }) => kind === 'task').map(({ id }) => id))
  return nodes
    .filter(({ kind, archived, trashedAt, parentId }) => kind === 'task' && !archived && trashedAt === null && !tasks.has(parentId ?? ''))
    .sort((a, b) => a.title.localeCompare(b.title))
}
export function useDesks(): Node[] {
  const nodes = useNodeStore((state) => state.nodes)
  return useMemo(() => desksOf(nodes), [nodes])
}
/** A task on a shared desk would be seen by everybody there. */
export const useOwnDesks = (): Node[] => useDesks().filter(({ sharedRootId }) => !sharedRootId)
