// Taking the whole workspace in as knowledge.
import { call, type Page } from '../family.ts'

export interface Ingested {
  desks: number
  documents: number
  widgets: number
  files: number
  created: number
  updated: number
  removed: number
}

export const brain = {
  ingestWorkspace: call<() => Ingested>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly brain: Page<typeof brain>
  }
}
