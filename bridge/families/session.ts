// The organisation this device works in.
import { call, type Page, string } from '../family.ts'

export const session = {
  getActiveOrg: call<() => string>(null),
  setActiveOrg: call<(orgId: string) => string>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly session: Page<typeof session>
  }
}
