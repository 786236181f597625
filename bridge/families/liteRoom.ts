// Light rooms opened by a link.
import { call, event, type Page, string } from '../family.ts'

export const liteRoom = {
  pending: call(null),
  clear: call(null),
  begin: call([string]),
  onIncoming: event('liteRoom:incoming'),
}

declare module '../api.ts' {
  interface Api {
    readonly liteRoom: Page<typeof liteRoom>
  }
}
