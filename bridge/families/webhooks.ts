// Requests to outside addresses, sent by the core.
import { call, object, type Page } from '../family.ts'

export interface WebhookRequest {
  url: string
  body?: string
  method?: string
  contentType?: string
}
export interface WebhookResult {
  ok: boolean
  status: number | null
  error: string | null
}

export const webhooks = {
  send: call<(request: WebhookRequest) => WebhookResult>([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly webhooks: Page<typeof webhooks>
  }
}
