// The whole workspace as one file; an import never overwrites.
import { call, type Page } from '../family.ts'

export const workspaceExport = {
  exportJson: call(null, { channel: 'workspace:exportJson' }),
  importJson: call(null, { channel: 'workspace:importJson' }),
}

declare module '../api.ts' {
  interface Api {
    readonly workspaceExport: Page<typeof workspaceExport>
  }
}
