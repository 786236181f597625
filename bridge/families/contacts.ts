// Contacts and the desks they belong to.
import { call, object, type Page, string } from '../family.ts'

export const contacts = {
  list: call(null),
  listForNode: call([string]),
  create: call([object]),
  update: call([string, object]),
  remove: call([string]),
  link: call([string, string]),
  unlink: call([string, string]),
  desks: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly contacts: Page<typeof contacts>
  }
}
