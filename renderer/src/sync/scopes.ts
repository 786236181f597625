// What is synced together: the person's own workspace, each organisation, and the desks shared with others.
import type { AppliedItems } from '../../../bridge/families/workspaceSync.ts'
import type { PendingChanges } from '../../../shared/sync/items.ts'
import { api } from '../lib/api/index.ts'

export interface SyncScope {
  name: string
  /** Its rows on the service. */
  path: string
  /** The bytes of its files; shared desks have none. */
  filesPath: string | null
  headers: Record<string, string>
  pending(): Promise<PendingChanges>
  apply(items: readonly unknown[]): Promise<AppliedItems>
  readCursor(): Promise<number>
  writeCursor(cursor: number): Promise<void>
}

export const personalScope: SyncScope = {
  name: 'personal',
  path: '/workspace/items',
  filesPath: '/workspace/files',
  headers: {},
  pending: () => api.workspaceSync.pending(),
  apply: (items) => api.workspaceSync.applyRemote(items),
  readCursor: () => api.workspaceSync.getCursor(),
  writeCursor: (cursor) => api.workspaceSync.setCursor(cursor),
}

export const orgScope = (orgId: string): SyncScope => ({
  name: `org:${orgId}`,
  path: '/workspace/org/items',
  filesPath: '/workspace/org/files',
  // Otherwise the active organisation is named, and its rows would mix with these.
  headers: { 'x-ombri-org': orgId },
  pending: () => api.workspaceSync.pendingOrg(orgId),
  apply: (items) => api.workspaceSync.applyRemoteOrg(items, orgId),
  readCursor: () => api.workspaceSync.getCursorOrg(orgId),
  writeCursor: (cursor) => api.workspaceSync.setCursorOrg(orgId, cursor),
})

/** `handles`: whose the desks of others are. */
export const sharedScope = (handles: () => Record<string, string>): SyncScope => ({
  name: 'shared',
  path: '/workspace/shared/items',
  filesPath: null,
  headers: {},
  pending: () => api.workspaceSync.pendingShared(),
  apply: (items) => api.workspaceSync.applyRemoteShared(items, handles()),
  readCursor: () => api.workspaceSync.getCursorShared(),
  writeCursor: (cursor) => api.workspaceSync.setCursorShared(cursor),
})
