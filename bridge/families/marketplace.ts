// Starter templates.
import type { TemplateOutcome } from '../../shared/automation/templates.ts'
import { call, type Page, string } from '../family.ts'

export const marketplace = {
  /** Adds what the template of this key holds. */
  apply: call<(key: string) => TemplateOutcome>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly marketplace: Page<typeof marketplace>
  }
}
