// Which model the assistant uses.
import { call, type Page, string } from '../family.ts'

export const model = {
  get: call(null),
  set: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly model: Page<typeof model>
  }
}
