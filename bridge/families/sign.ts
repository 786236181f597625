// Requests for signatures.
import { call, object, type Page, string } from '../family.ts'

export const sign = {
  list: call(null),
  get: call([string]),
  create: call([object]),
  update: call([string, object]),
  delete: call([string]),
  send: call([string]),
  sign: call([string, object]),
  decline: call([string, string, string]),
  void: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly sign: Page<typeof sign>
  }
}
