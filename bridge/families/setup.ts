// Desks set up from a sentence.
import { call, object, optional, type Page, string } from '../family.ts'

export const setup = {
  suggest: call([string, optional(object)]),
  buildFromPrompt: call([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly setup: Page<typeof setup>
  }
}
