// Opens the dialog in which a desk or room is made or edited.
import type { Node } from '../../../../shared/records/node.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export interface NewNodeRequest {
  kind: 'task' | 'folder'
  /** The room it goes into unless the user chooses another one. */
  parentId?: string | null
  /** Called with the new desk, once it is open. */
  onCreated?: (node: Node) => void
}
export type NodeDetailsRequest = NewNodeRequest | { node: Node }

interface NodeDetailsStore {
  request: NodeDetailsRequest | null
}
export const useNodeDetailsStore = createWindowStore<NodeDetailsStore>(() => ({ request: null }))

export const openNodeDetails = (request: NodeDetailsRequest) => useNodeDetailsStore.setState({ request })
export const closeNodeDetails = () => useNodeDetailsStore.setState({ request: null })
