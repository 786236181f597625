// One search over everything.
import { call, type Page, string } from '../family.ts'

export const search = {
  query: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly search: Page<typeof search>
  }
}
