// The rules of an organisation hold from the start, not only once its settings were looked at.
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useAutonomyStore } from './autonomy.ts'

export function followAutonomyPolicy() {
  void useAutonomyStore.getState().load()
  // Its list of organisations comes with the account, and changes with it.
  return useOrgStore.subscribe((now, before) => {
    if (now.activeOrgId !== before.activeOrgId || now.orgs !== before.orgs) void useAutonomyStore.getState().load()
  })
}
