// Names of what is synced together, and which kinds this device takes part in.
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { uuidV7 } from '../../../../shared/uuidV7.ts'

export const SYNC_AREAS = ['widgets', 'nodes', 'tables', 'timeblocks', 'files', 'documents', 'links', 'livefolders'] as const
export type SyncArea = (typeof SYNC_AREAS)[number]

export const scopeKey = (orgId: string | null, accountId: string): string => (isPersonalOrg(orgId) ? `acct:${accountId}` : `org:${orgId}`)
export const liveFolderKey = (folderId: string): string => `lfe:folder:${folderId}`

const DEVICE_KEY = 'zv.sync.deviceId'
export function syncDeviceId(): string {
  try {
    const known = localStorage.getItem(DEVICE_KEY)
    if (known) return known
    const made = uuidV7()
    localStorage.setItem(DEVICE_KEY, made)
    return made
  } catch {
    return uuidV7()
  }
}

export function syncAreaOn(area: SyncArea): boolean {
  try {
    return localStorage.getItem(`zv.sync.crdt.${area}`) !== '0'
  } catch {
    return false
  }
}
