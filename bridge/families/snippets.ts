// Saved pieces of content, and the clipboard as the whole application reads it.
import type { ClipboardRead } from '../../shared/interchange/clipboardRead.ts'
import type { Result } from '../../shared/records/common.ts'
import type { Snippet, SnippetAnswer, SnippetDraft, SnippetPatch, SnippetQuery } from '../../shared/records/snippet.ts'
import { call, event, object, type Page, string } from '../family.ts'

export const snippets = {
  list: call<(query?: SnippetQuery) => Snippet[]>(null),
  onChanged: event<[id: string]>('snippets:changed'),
  get: call<(id: string) => Snippet | null>([string]),
  create: call<(draft: SnippetDraft) => SnippetAnswer>([object], { large: true }),
  update: call<(id: string, patch: SnippetPatch) => SnippetAnswer>([string, object], { large: true }),
  delete: call<(id: string) => Result>([string]),
  recordUse: call<(id: string) => void>([string]),
  fork: call<(id: string) => SnippetAnswer>([string]),
  /** With our own private forms and copied pictures, which the page's clipboard does not show. */
  readClipboard: call<() => ClipboardRead>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly snippets: Page<typeof snippets>
  }
}
