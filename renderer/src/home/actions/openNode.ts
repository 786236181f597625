// Opens a desk or a room from a card.
import type { Node } from '../../../../shared/records/node.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

export const openNode = ({ id, kind }: Pick<Node, 'id' | 'kind'>) =>
  kind === 'folder' ? useViewStore.getState().goRoom(id) : openDeskById(id)

/** A node that is there and not archived. */
export const liveNode = (nodes: readonly Node[], id: unknown): Node | undefined => nodes.find((node) => node.id === id && !node.archived)

export const useLiveNode = (id: unknown) => useNodeStore(({ nodes }) => liveNode(nodes, id))
export const useNodesLoaded = () => useNodeStore((state) => state.loaded)
