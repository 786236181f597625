// Web and local applications the user connected.
import { call, object, type Page, string } from '../family.ts'

export const connectedApps = {
  list: call(null),
  create: call([object]),
  update: call([string, object]),
  delete: call([string]),
  reorder: call(null),
  touch: call([string]),
  findByHostname: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly connectedApps: Page<typeof connectedApps>
  }
}
