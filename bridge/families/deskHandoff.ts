// Desks handed over from another device.
import { call, event, type Page, string } from '../family.ts'

export const deskHandoff = {
  pending: call(null),
  clear: call(null),
  import: call([string, string]),
  onIncoming: event('deskHandoff:incoming'),
}

declare module '../api.ts' {
  interface Api {
    readonly deskHandoff: Page<typeof deskHandoff>
  }
}
