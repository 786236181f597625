// Unpacked browser extensions.
import type { Result } from '../../shared/records/common.ts'
import { boolean, call, type Page, string } from '../family.ts'

export interface ExtensionInfo {
  /** Its folder, by which it is known. */
  path: string
  enabled: boolean
  id?: string
  name: string
  version?: string
  /** Why one that is enabled does not run. */
  error?: string
  browserAction?: { title?: string; popup?: string }
}

export const browserExtensions = {
  list: call<() => ExtensionInfo[]>(null, { channel: 'browserExt:list' }),
  pick: call<() => Result | { ok: false; cancelled: true }>(null, { channel: 'browserExt:pick' }),
  setEnabled: call<(path: string, enabled: boolean) => Result>([string, boolean], { channel: 'browserExt:setEnabled' }),
  remove: call<(path: string) => Result>([string], { channel: 'browserExt:remove' }),
}

declare module '../api.ts' {
  interface Api {
    readonly browserExtensions: Page<typeof browserExtensions>
  }
}
