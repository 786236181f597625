// Word files, PDF, pictures to insert.
import { call, object, type Page } from '../family.ts'

export const office = {
  importDocx: call(null),
  exportDocx: call([object], { large: true }),
  exportPdf: call([object], { large: true }),
  pickImage: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly office: Page<typeof office>
  }
}
