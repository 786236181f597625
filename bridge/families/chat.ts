// The assistant.
import { call, object, type Page, string } from '../family.ts'
import { sendStream } from '../streams.ts'

export const chat = {
  send: call([object]),
  hasApiKey: call(null),
  cancelStream: call([string]),
  proactiveWelcome: call([string]),
  sendStream: { ...call(null), page: sendStream },
}

declare module '../api.ts' {
  interface Api {
    readonly chat: Page<typeof chat>
  }
}
