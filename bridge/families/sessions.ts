// Staying signed in to connected applications.
import { boolean, call, type Page, string } from '../family.ts'

export const sessions = {
  getKeepSignedIn: call<() => { keep: boolean }>(null, { channel: 'session:getKeepSignedIn' }),
  setKeepSignedIn: call<(keep: boolean) => { keep: boolean }>([boolean], { channel: 'session:setKeepSignedIn' }),
  /** After a removed application's data has been cleared: its sealed sign-ins go as well. */
  forget: call<(appId: string) => void>([string], { channel: 'session:forget' }),
  /** The sign-in that browsers on desks have at the address, for an application that has none there yet. */
  takeAlong: call<(appId: string, address: string) => void>([string, string], { channel: 'session:takeAlong' }),
  /** Leaves a line in the log that tells whether cookies were lost. */
  reportSignedOut: call<(appId: string, address: string, signal: string) => void>([string, string, string], {
    channel: 'session:reportSignedOut',
  }),
}

declare module '../api.ts' {
  interface Api {
    readonly sessions: Page<typeof sessions>
  }
}
