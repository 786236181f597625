import type { apps } from '../../bridge/families/apps.ts'
import { createApp, deleteApp, getApp, listApps, updateApp } from '../automation/apps/store.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof apps> = {
  list: listApps,
  get: getApp,
  create: createApp,
  update: updateApp,
  delete: deleteApp,
}
