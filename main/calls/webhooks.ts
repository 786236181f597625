import type { webhooks } from '../../bridge/families/webhooks.ts'
import { sendWebhook } from '../web/sendWebhook.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof webhooks> = { send: (request) => sendWebhook(request) }
