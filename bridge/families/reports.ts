// Reports written on a schedule.
import { call, object, type Page, string } from '../family.ts'

export const reports = {
  list: call(null),
  get: call([string]),
  create: call([object]),
  update: call([string, object]),
  delete: call([string]),
  generate: call([string]),
  runDue: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly reports: Page<typeof reports>
  }
}
