// Which nodes are desks: a task below another desk is part of that one.
import type { Node } from '../../../../shared/records/node.ts'

/** Those to choose from. Among the tasks of a full desk nobody finds them. */
export const listOpenDesks = (nodes: readonly Node[]): Node[] => listDesks(nodes).filter(({ archived }) => !archived)

/** In their order, archived ones too. */
export function listDesks(nodes: readonly Node[]): Node[] {
  const tasks = new Set(nodes.filter(({ kind }) => kind === 'task').map(({ id }) => id))
  return nodes.filter(({ kind, parentId, archived }) => kind === 'task' && (archived || !tasks.has(parentId ?? '')))
}
