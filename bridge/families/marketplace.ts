// Ready-made desks.
import { call, type Page, string } from '../family.ts'

export const marketplace = {
  apply: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly marketplace: Page<typeof marketplace>
  }
}
