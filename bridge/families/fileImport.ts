// Files read into tables or pages.
import { call, object, type Page, string } from '../family.ts'

export const fileImport = {
  pick: call(null),
  pickGrid: call(null),
  parseGrid: call([string], { large: true }),
  run: call([object], { large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly fileImport: Page<typeof fileImport>
  }
}
