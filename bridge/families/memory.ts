// What the assistant remembers.
import { call, object, type Page, string } from '../family.ts'

export const memory = {
  list: call(null),
  remember: call([object]),
  forget: call([string]),
  extractDocuments: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly memory: Page<typeof memory>
  }
}
