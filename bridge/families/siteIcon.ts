// Icons of websites.
import { boolean, call, optional, type Page, string } from '../family.ts'

export const siteIcon = {
  /** As a data address; without the network only one that is kept. */
  get: call<(address: string, network?: boolean) => string | null>([string, optional(boolean, true)]),
}

declare module '../api.ts' {
  interface Api {
    readonly siteIcon: Page<typeof siteIcon>
  }
}
