// Share links that were opened.
import { call, event, type Page } from '../family.ts'

export const share = {
  getPending: call<() => string | null>(null, { channel: 'share:get-pending' }),
  onIncomingToken: event<[value: string]>('share:incoming-token'),
}

declare module '../api.ts' {
  interface Api {
    readonly share: Page<typeof share>
  }
}
