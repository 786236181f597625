// Proposed sections for a desk's widgets.
import { call, type Page, string } from '../family.ts'

export const smartStack = {
  propose: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly smartStack: Page<typeof smartStack>
  }
}
