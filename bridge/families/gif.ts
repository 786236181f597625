// Moving pictures to search.
import { call, type Page, string } from '../family.ts'

export const gif = {
  search: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly gif: Page<typeof gif>
  }
}
