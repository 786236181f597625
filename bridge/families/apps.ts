// Applications the user built.
import { call, object, type Page, string } from '../family.ts'

export const apps = {
  list: call(null),
  get: call([string]),
  create: call([object]),
  update: call([string, object]),
  delete: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly apps: Page<typeof apps>
  }
}
