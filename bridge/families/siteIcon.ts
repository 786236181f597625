// Icons of websites.
import { boolean, call, type Page, string } from '../family.ts'

export const siteIcon = {
  get: call([string, boolean]),
}

declare module '../api.ts' {
  interface Api {
    readonly siteIcon: Page<typeof siteIcon>
  }
}
