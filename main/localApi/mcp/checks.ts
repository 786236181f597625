// Checks that several tools make before they write.
import type { Node } from '../../../shared/records/node.ts'
import type { WorkspaceDeps } from '../deps/index.ts'
import { str } from './arguments.ts'

const NO_DESK = 'No desk with that deskId.'

/** Where a desk may be given: null when none was asked for. */
export function resolveDesk(deps: WorkspaceDeps, raw: unknown): { id: string | null } | { error: string } {
  const id = str(raw)
  if (!id) return { id: null }
  return deps.getNode(id) ? { id } : { error: NO_DESK }
}

/** Where a desk has to be given. */
export function requireDesk(deps: WorkspaceDeps, raw: unknown, tool: string): { desk: Node } | { error: string } {
  const id = str(raw)
  if (!id) return { error: `${tool} needs a deskId.` }
  const desk = deps.getNode(id)
  return desk ? { desk } : { error: NO_DESK }
}

export const REFUSED = 'The change was refused by the store.'
export const NOTHING_TO_CHANGE = 'Nothing to change.'
