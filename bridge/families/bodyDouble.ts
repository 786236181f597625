// The companion's narration of presence.
import { any, call, nullable, type Page, string } from '../family.ts'

export type PresenceTick = { ok: true; line: string } | { ok: true; skip: true } | { ok: false; error: string; needsApiKey?: true }

export const bodyDouble = {
  /** With the last lines, so that none comes twice. */
  tick: call<(deskId: string | null, recentLines: string[]) => PresenceTick>([nullable(string), any]),
}

declare module '../api.ts' {
  interface Api {
    readonly bodyDouble: Page<typeof bodyDouble>
  }
}
