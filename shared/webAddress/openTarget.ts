// Whether a node opens as a desk or as a room.

export interface OpenableNode {
  id: string
  kind: string
  archived?: boolean
  parentId?: string | null
  /** The name in older records. */
  parent_id?: string | null
}

export interface OpenTarget {
  kind: 'desk' | 'room'
  id: string
}

/** A room with a single live desk opens as that desk. Without an id: the first live desk. */
export function resolveOpenTarget(nodes: readonly OpenableNode[], nodeId?: string | null): OpenTarget | null {
  const liveDesks = nodes.filter((node) => node.kind === 'task' && !node.archived)
  if (!nodeId) return liveDesks[0] ? { kind: 'desk', id: liveDesks[0].id } : null
  const node = nodes.find((one) => one.id === nodeId)
  if (node?.kind === 'task') return { kind: 'desk', id: node.id }
  if (node?.kind !== 'folder') return null
  const [desk, ...more] = liveDesks.filter((one) => (one.parentId ?? one.parent_id) === node.id)
  return desk && !more.length ? { kind: 'desk', id: desk.id } : { kind: 'room', id: node.id }
}
