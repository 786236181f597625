// A desk's catch-up text.
import { call, type Page, string } from '../family.ts'

export const resume = {
  generate: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly resume: Page<typeof resume>
  }
}
