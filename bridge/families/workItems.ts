// Work items: what is to be done, decided or read.
import { any, call, nullable, number, object, optional, type Page, string } from '../family.ts'

export const workItems = {
  list: call(null),
  get: call([string]),
  create: call([object, optional(object)]),
  updateFields: call([string, object, optional(object)]),
  setState: call([string, any, optional(object)]),
  reclassify: call([string, string]),
  snooze: call([string, nullable(number)]),
  markRead: call([string]),
  clearDetached: call([string]),
  badgeCounts: call(null),
  classify: call([string]),
  scanPeople: call([string]),
  planSelect: call([string, any], { channel: 'planner:selectItems' }),
  proposeCleanup: call([string, optional(string)]),
  kindOf: call([string]),
  applySyncEvent: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly workItems: Page<typeof workItems>
  }
}
