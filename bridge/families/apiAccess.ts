// The local API and its tokens.
import { any, boolean, call, number, type Page, string } from '../family.ts'

export const apiAccess = {
  status: call(null, { channel: 'api:status' }),
  setEnabled: call([boolean], { channel: 'api:setEnabled' }),
  setPort: call([number], { channel: 'api:setPort' }),
  listTokens: call(null, { channel: 'api:listTokens' }),
  createToken: call([string, any], { channel: 'api:createToken' }),
  revokeToken: call([string], { channel: 'api:revokeToken' }),
}

declare module '../api.ts' {
  interface Api {
    readonly apiAccess: Page<typeof apiAccess>
  }
}
