// Automated flows.
import { call, object, type Page, string } from '../family.ts'

export const flows = {
  list: call(null),
  get: call([string]),
  create: call([object]),
  update: call([string, object]),
  delete: call([string]),
  run: call([string]),
  runDue: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly flows: Page<typeof flows>
  }
}
