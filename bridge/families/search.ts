// One search over everything.
import type { SearchHit } from '../../shared/records/searchHit.ts'
import { call, type Page, string } from '../family.ts'

export const search = {
  /** The best first; nothing below two characters. */
  query: call<(text: string) => SearchHit[]>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly search: Page<typeof search>
  }
}
