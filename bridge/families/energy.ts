// How much energy the user has.
import { call, number, type Page, string } from '../family.ts'

export const energy = {
  log: call([string]),
  current: call(null),
  recent: call([number]),
}

declare module '../api.ts' {
  interface Api {
    readonly energy: Page<typeof energy>
  }
}
