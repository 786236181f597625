// Pictures of websites for website widgets.
import { boolean, call, optional, type Page, string } from '../family.ts'

export const sitePreview = {
  list: call([string]),
  prepare: call([string, string, optional(boolean)]),
}

declare module '../api.ts' {
  interface Api {
    readonly sitePreview: Page<typeof sitePreview>
  }
}
