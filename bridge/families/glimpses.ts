// Small still pictures of widgets whose content is kept elsewhere.
import type { Glimpse, GlimpseQuestion } from '../../shared/records/glimpse.ts'
import { call, type Page } from '../family.ts'

export const glimpses = {
  /** One answer for each question, null where there is nothing to be seen. */
  read: call<(questions: GlimpseQuestion[]) => (Glimpse | null)[]>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly glimpses: Page<typeof glimpses>
  }
}
