import type { apiAccess } from '../../bridge/families/apiAccess.ts'
import { readApiStatus, setApiEnabled, setApiPort } from '../localApi/access.ts'
import { createToken, listTokens, revokeToken } from '../localApi/tokens.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof apiAccess> = {
  status: readApiStatus,
  setEnabled: setApiEnabled,
  setPort: setApiPort,
  listTokens,
  createToken,
  revokeToken,
}
