import type { connectedApps } from '../../bridge/families/connectedApps.ts'
import {
  createConnectedApp,
  deleteConnectedApp,
  findConnectedAppByHostname,
  listConnectedApps,
  reorderConnectedApps,
  touchConnectedApp,
  updateConnectedApp,
} from '../db/connectedApps.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof connectedApps> = {
  list: listConnectedApps,
  create: createConnectedApp,
  update: updateConnectedApp,
  delete: deleteConnectedApp,
  reorder: (orderedIds) => reorderConnectedApps(Array.isArray(orderedIds) ? orderedIds : []),
  touch: touchConnectedApp,
  findByHostname: findConnectedAppByHostname,
}
