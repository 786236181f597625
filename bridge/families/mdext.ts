// Markdown files outside the workspace.
import { call, event, type Page, string } from '../family.ts'

export const mdext = {
  read: call([string]),
  write: call([string, string], { large: true }),
  getPending: call(null, { channel: 'mdext:get-pending' }),
  onIncomingPath: event('mdext:incoming-path'),
}

declare module '../api.ts' {
  interface Api {
    readonly mdext: Page<typeof mdext>
  }
}
