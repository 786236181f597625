// Tags of mails.
import { call, number, object, type Page, string } from '../family.ts'

export const mailTags = {
  list: call(null),
  create: call([object]),
  update: call([string, object]),
  remove: call([string]),
  pin: call([string, number]),
  exclude: call([string, number]),
  reorder: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly mailTags: Page<typeof mailTags>
  }
}
