import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useSyncStatusStore } from '../../lib/stores/syncStatus.ts'

/** How the open workspace is doing: one that stays on this computer is not synced because others are. */
export function useSyncShown() {
  const status = useSyncStatusStore()
  const isPersonal = useOrgStore(({ activeOrgId }) => isPersonalOrg(activeOrgId))
  const isOfOthers = status.isPersonalApart && isPersonal && (status.state === 'ok' || status.state === 'syncing')
  return isOfOthers ? { ...status, state: 'disabled' as const } : status
}
