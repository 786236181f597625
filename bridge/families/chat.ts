// The assistant.
import type { ChatRequest, ChatResponse } from '../../shared/assistant/types.ts'
import { call, object, type Page, string } from '../family.ts'
import { sendStream } from '../streams.ts'

export const chat = {
  send: call<(request: ChatRequest) => ChatResponse>([object]),
  /** Any way to a model: a key of the user's own, or AI on this device. */
  hasApiKey: call<() => boolean>(null),
  cancelStream: call<(requestId: string) => { ok: boolean }>([string]),
  proactiveWelcome: call<(taskId: string) => ChatResponse>([string]),
  sendStream: { ...call<(request: object) => { ok: true }>(null), page: sendStream },
}

declare module '../api.ts' {
  interface Api {
    readonly chat: Page<typeof chat>
  }
}
