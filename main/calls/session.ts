import type { session } from '../../bridge/families/session.ts'
import { getActiveOrgId, setActiveOrgId } from '../db/session.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof session> = {
  getActiveOrg: () => getActiveOrgId(),
  setActiveOrg(orgId) {
    setActiveOrgId(orgId)
    return getActiveOrgId()
  },
}
