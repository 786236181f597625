// Mail.
import { any, call, event, number, object, optional, type Page, string } from '../family.ts'

export const mail = {
  onNewMail: event('mail:newMail'),
  searchStored: call([string, optional(object), optional(object)]),
  storedThread: call([object]),
  archive: call([number]),
  triage: call(null),
  createCategory: call([string]),
  move: call([number, string]),
  trash: call([number]),
  spam: call([number]),
  getAccount: call(null),
  saveAccount: call([object]),
  testAccount: call([object]),
  clearAccount: call(null),
  list: call(null),
  get: call([number]),
  markSeen: call([number]),
  send: call([object], { large: true }),
  suggestReply: call([object, optional(any)]),
}

declare module '../api.ts' {
  interface Api {
    readonly mail: Page<typeof mail>
  }
}
