// What the application's processes use.
import { call, type Page } from '../family.ts'

export const metrics = {
  get: call(null),
  webContents: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly metrics: Page<typeof metrics>
  }
}
