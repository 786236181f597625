// Signs that a piece of work wants attention.
import { call, number, object, type Page, string } from '../family.ts'

export const signals = {
  record: call([object]),
  list: call([number]),
  matchState: call([string, string]),
  markPrompted: call([string, string, number]),
  outcome: call([string, string, string]),
}

declare module '../api.ts' {
  interface Api {
    readonly signals: Page<typeof signals>
  }
}
