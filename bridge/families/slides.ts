// Presentations as files.
import { call, type Page } from '../family.ts'

export const slides = {
  export: call(null),
  import: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly slides: Page<typeof slides>
  }
}
