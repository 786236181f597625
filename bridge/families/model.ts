// Which model the assistant uses.
import type { ModelMode } from '../../shared/ai/models.ts'
import { call, type Page, string } from '../family.ts'

export const model = {
  get: call<() => ModelMode>(null),
  set: call<(mode: ModelMode) => ModelMode>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly model: Page<typeof model>
  }
}
