// What sync has sent, received and still owes.
import { any, call, number, type Page, string } from '../family.ts'

export const workspaceSync = {
  advanceBaseRev: call([string, string, number], { channel: 'workspace:advanceBaseRev' }),
  pending: call(null, { channel: 'workspace:pending' }),
  markPushed: call([any, string, number], { channel: 'workspace:markPushed' }),
  applyRemote: call(null, { channel: 'workspace:applyRemote' }),
  getCursor: call(null, { channel: 'workspace:getCursor' }),
  setCursor: call([number], { channel: 'workspace:setCursor' }),
  pendingOrg: call([string], { channel: 'workspace:pendingOrg' }),
  applyRemoteOrg: call([any, string], { channel: 'workspace:applyRemoteOrg', large: true }),
  getCursorOrg: call([string], { channel: 'workspace:getCursorOrg' }),
  setCursorOrg: call([string, number], { channel: 'workspace:setCursorOrg' }),
  pendingShared: call(null, { channel: 'workspace:pendingShared' }),
  applyRemoteShared: call(null, { channel: 'workspace:applyRemoteShared' }),
  getCursorShared: call(null, { channel: 'workspace:getCursorShared' }),
  setCursorShared: call([number], { channel: 'workspace:setCursorShared' }),
  stampSharedDesk: call([string], { channel: 'workspace:stampSharedDesk' }),
  adoptSharedDesk: call([string], { channel: 'workspace:adoptSharedDesk' }),
  pruneSharedDesk: call([string], { channel: 'workspace:pruneSharedDesk' }),
  localSharedRoots: call(null, { channel: 'workspace:localSharedRoots' }),
  fileBytesForPush: call([string], { channel: 'workspace:fileBytesForPush' }),
  hasLocalFileBytes: call([string], { channel: 'workspace:hasLocalFileBytes' }),
  filesMissingBytes: call(null, { channel: 'workspace:filesMissingBytes' }),
  writeSyncedFileBytes: call([string, any], { channel: 'workspace:writeSyncedFileBytes', large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly workspaceSync: Page<typeof workspaceSync>
  }
}
