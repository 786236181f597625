// Requests to outside addresses, sent by the core.
import { call, object, type Page } from '../family.ts'

export const webhooks = {
  send: call([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly webhooks: Page<typeof webhooks>
  }
}
