// Printing.
import { call, object, type Page } from '../family.ts'

export const print = {
  document: call(null),
  sheetPdf: call([object], { large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly print: Page<typeof print>
  }
}
