import type { clusters } from '../../bridge/families/clusters.ts'
import { deleteCluster, listClusters, saveCluster } from '../db/clusters.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof clusters> = {
  list: listClusters,
  save: saveCluster,
  delete: deleteCluster,
}
