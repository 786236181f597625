// The companion's narration of presence.
import { any, call, nullable, type Page, string } from '../family.ts'

export const bodyDouble = {
  tick: call([nullable(string), any]),
}

declare module '../api.ts' {
  interface Api {
    readonly bodyDouble: Page<typeof bodyDouble>
  }
}
