// Figures bound to tables by a sentence.
import { call, type Page, string } from '../family.ts'

export interface BuiltBinding {
  ok: true
  /** As the model gave it; whoever keeps it reads it first. */
  binding: unknown
  title: string
  note: string
}

export const metricBindings = {
  build: call<(request: string) => BuiltBinding | { ok: false; error: string; needsApiKey?: true }>([string], {
    channel: 'metrics:buildBinding',
  }),
}

declare module '../api.ts' {
  interface Api {
    readonly metricBindings: Page<typeof metricBindings>
  }
}
