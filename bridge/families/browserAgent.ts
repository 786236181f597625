// Agents that work in web pages, and where they may.
import { boolean, call, event, object, type Page, string } from '../family.ts'

export const browserAgent = {
  start: call([object]),
  stop: call([string]),
  steer: call([string, string]),
  consent: call([string, boolean, boolean]),
  onEvent: event('browserAgent:event'),
  deliver: call([object]),
  listConsent: call(null, { channel: 'browserConsent:list' }),
  revokeConsent: call([string], { channel: 'browserConsent:revoke' }),
}

declare module '../api.ts' {
  interface Api {
    readonly browserAgent: Page<typeof browserAgent>
  }
}
