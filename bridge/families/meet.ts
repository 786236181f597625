// Meeting rooms opened by a link.
import { call, event, type Page } from '../family.ts'

export const meet = {
  getPending: call(null, { channel: 'meet:get-pending' }),
  onIncomingRoom: event('meet:incoming-room'),
}

declare module '../api.ts' {
  interface Api {
    readonly meet: Page<typeof meet>
  }
}
