// What belongs together: related objects, how healthy a context is, where a desk was left.
import type { HealthSnapshot } from '../../shared/records/event.ts'
import { call, type Page, string } from '../family.ts'

export const context = {
  related: call<(objectId: string) => string[]>([string]),
  health: call<(objectId: string) => HealthSnapshot>([string]),
  markReviewed: call<(objectId: string) => void>([string]),
  /** What changed on a desk since its last visit; ask before `markReviewed`. */
  resumeSummary: call<(deskId: string) => HealthSnapshot>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly context: Page<typeof context>
  }
}
