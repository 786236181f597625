import type { nodes } from '../../bridge/families/nodes.ts'
import { createNode, getNode, listNodes, moveNode, moveNodeToOrg, staleDesks, updateNode } from '../db/nodes.ts'
import { byOrigin } from '../db/origin.ts'
import { deletePermanent, listTrash, restoreNodes, restoreTree, trashNode } from '../db/trash.ts'
import { listRelatedNodeIds, relateNodes, unrelateNodes } from '../knowledge/relatedDesks.ts'
import type { Handlers } from './handlers.ts'
import { reportNodeCreated, reportNodeDeleted, reportNodeUpdated, writeAndReport } from './objectEvents.ts'
import { asTexts } from './readArguments.ts'

export const handlers: Handlers<typeof nodes> = {
  list: () => listNodes(),
  get: getNode,
  create(draft, origin) {
    if (draft.kind === 'work_item') throw new Error('work_item creation goes through workItems:create, not nodes:create')
    const isNew = !draft.id || !getNode(draft.id)
    return writeAndReport(
      origin,
      () => createNode(draft),
      (node) => isNew && reportNodeCreated(node),
    )
  },
  update(id, patch, origin, began) {
    const before = getNode(id)
    return writeAndReport(
      origin,
      () => updateNode(id, patch, began),
      (after) => reportNodeUpdated(before, after),
    )
  },
  delete: (id, origin) => byOrigin(origin, () => trashNode(id)),
  deletePermanent(id) {
    const node = getNode(id)
    return writeAndReport(
      undefined,
      () => deletePermanent(id),
      ({ purgedNodes }) => node && purgedNodes && reportNodeDeleted(node),
    )
  },
  restore: (ids, origin) => byOrigin(origin, () => restoreNodes(asTexts(ids))),
  listTrash: () => listTrash(),
  restoreTree,
  staleDesks: () => staleDesks(),
  moveToOrg: (id, orgId, teamId) => moveNodeToOrg(id, orgId, teamId ?? null),
  move: (id, parentId, beforeId, origin) => byOrigin(origin, () => moveNode(id, parentId, beforeId)),
  relate(a, b) {
    relateNodes(a, b)
    return listRelatedNodeIds(a)
  },
  unrelate(a, b) {
    unrelateNodes(a, b)
    return listRelatedNodeIds(a)
  },
  listRelated: listRelatedNodeIds,
}
