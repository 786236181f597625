// The local API and its tokens.
import type { ApiStatus, ApiToken, NewApiToken, WrittenKind } from '../../shared/localApi/access.ts'
import { any, boolean, call, event, number, type Page, string } from '../family.ts'

export const apiAccess = {
  status: call<() => ApiStatus>(null, { channel: 'api:status' }),
  /** The status says why the server did not start. */
  setEnabled: call<(enabled: boolean) => ApiStatus>([boolean], { channel: 'api:setEnabled' }),
  setPort: call<(port: number) => ApiStatus>([number], { channel: 'api:setPort' }),
  /** Newest first. */
  listTokens: call<() => ApiToken[]>(null, { channel: 'api:listTokens' }),
  createToken: call<(name: string, scopes: unknown) => NewApiToken>([string, any], { channel: 'api:createToken' }),
  /** False for an unknown one. */
  revokeToken: call<(id: string) => boolean>([string], { channel: 'api:revokeToken' }),
  /** An outside program has written records of these kinds. */
  onWritten: event<[kinds: WrittenKind[]]>('api:written'),
}

declare module '../api.ts' {
  interface Api {
    readonly apiAccess: Page<typeof apiAccess>
  }
}
