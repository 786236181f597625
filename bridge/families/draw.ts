// The drawing studio.
import { call, object, type Page } from '../family.ts'

export const draw = {
  generate: call([object]),
  export: call([object], { large: true }),
  pickImportFiles: call([object]),
  pdfPage: call([object], { large: true }),
  clipboardWrite: call([object], { large: true }),
  clipboardRead: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly draw: Page<typeof draw>
  }
}
