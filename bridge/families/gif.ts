// Moving pictures to search.
import { call, type Page, string } from '../family.ts'

export interface GifResult {
  id: string
  previewUrl: string
  url: string
  width: number
  height: number
  description: string
}
export type GifBytes = { ok: true; bytes: Uint8Array; mimeType: string } | { ok: false; error: string }
export type GifAnswer = { ok: true; results: GifResult[] } | { ok: false; needsKey: true } | { ok: false; error: string }

export const gif = {
  search: call<(query: string) => GifAnswer>([string]),
  /** A found picture, which the page may not load itself. */
  fetch: call<(address: string) => GifBytes>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly gif: Page<typeof gif>
  }
}
