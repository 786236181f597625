// Taking the whole workspace in as knowledge.
import { call, type Page } from '../family.ts'

export const brain = {
  ingestWorkspace: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly brain: Page<typeof brain>
  }
}
