// Staying signed in to connected applications.
import { boolean, call, type Page, string } from '../family.ts'

export const sessions = {
  getKeepSignedIn: call(null, { channel: 'session:getKeepSignedIn' }),
  setKeepSignedIn: call([boolean], { channel: 'session:setKeepSignedIn' }),
  reportSignedOut: call([string, string, string], { channel: 'session:reportSignedOut' }),
}

declare module '../api.ts' {
  interface Api {
    readonly sessions: Page<typeof sessions>
  }
}
