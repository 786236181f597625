// Agents that live on desks.
import { call, nullable, number, object, optional, type Page, string } from '../family.ts'

export const agents = {
  run: call([string, string, string, optional(object), optional(string), optional(number)]),
  designProfile: call([string]),
  previewInput: call([string]),
  create: call([object]),
  invoke: call([nullable(object)]),
  recordOutcome: call([object]),
  statsForSlug: call([string]),
  undoLast: call(null),
  revealInFinder: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly agents: Page<typeof agents>
  }
}
