// A document as an HTML or PDF file.
import { call, object, type Page } from '../family.ts'

export const exportDoc = {
  html: call([object], { channel: 'export:html', large: true }),
  pdf: call([object], { channel: 'export:pdf', large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly exportDoc: Page<typeof exportDoc>
  }
}
