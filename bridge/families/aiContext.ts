// Which records a prompt would draw on; nothing is sent.
import { call, object, type Page } from '../family.ts'

export const aiContext = {
  propose: call([object], { channel: 'ai:proposeContext' }),
}

declare module '../api.ts' {
  interface Api {
    readonly aiContext: Page<typeof aiContext>
  }
}
