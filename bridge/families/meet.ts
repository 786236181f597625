// Meeting rooms opened by a link.
import { call, event, type Page } from '../family.ts'

export const meet = {
  getPending: call<() => string | null>(null, { channel: 'meet:get-pending' }),
  onIncomingRoom: event<[value: string]>('meet:incoming-room'),
}

declare module '../api.ts' {
  interface Api {
    readonly meet: Page<typeof meet>
  }
}
