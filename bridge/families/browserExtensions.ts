// Unpacked browser extensions.
import { boolean, call, type Page, string } from '../family.ts'

export const browserExtensions = {
  list: call(null, { channel: 'browserExt:list' }),
  pick: call(null, { channel: 'browserExt:pick' }),
  setEnabled: call([string, boolean], { channel: 'browserExt:setEnabled' }),
  remove: call([string], { channel: 'browserExt:remove' }),
}

declare module '../api.ts' {
  interface Api {
    readonly browserExtensions: Page<typeof browserExtensions>
  }
}
