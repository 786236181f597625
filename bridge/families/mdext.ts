// Markdown files outside the workspace.
import { call, event, type Page, string } from '../family.ts'

export type Written = { ok: true } | { ok: false; error: string }
export type MarkdownRead = { ok: true; content: string } | { ok: false; error: string }

export const mdext = {
  read: call<(path: string) => MarkdownRead>([string]),
  write: call<(path: string, content: string) => Written>([string, string], { large: true }),
  getPending: call<() => string | null>(null, { channel: 'mdext:get-pending' }),
  onIncomingPath: event<[value: string]>('mdext:incoming-path'),
}

declare module '../api.ts' {
  interface Api {
    readonly mdext: Page<typeof mdext>
  }
}
