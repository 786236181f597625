// Share links that were opened.
import { call, event, type Page } from '../family.ts'

export const share = {
  getPending: call(null, { channel: 'share:get-pending' }),
  onIncomingToken: event('share:incoming-token'),
}

declare module '../api.ts' {
  interface Api {
    readonly share: Page<typeof share>
  }
}
