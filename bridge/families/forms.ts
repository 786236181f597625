// Forms.
import { call, object, type Page, string } from '../family.ts'

export const forms = {
  list: call(null),
  get: call([string]),
  create: call([object]),
  update: call([string, object]),
  delete: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly forms: Page<typeof forms>
  }
}
