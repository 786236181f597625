import type { snapshots } from '../../bridge/families/snapshots.ts'
import { branchSnapshot, createSnapshot, getSnapshot, listSnapshots, restoreSnapshot } from '../db/snapshots.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof snapshots> = {
  create: (deskId, label) => createSnapshot(deskId, label ?? ''),
  list: listSnapshots,
  get: getSnapshot,
  restore: restoreSnapshot,
  branch: branchSnapshot,
}
