// Desks that others can watch.
import { any, boolean, call, event, nullable, object, optional, type Page, string } from '../family.ts'

export const liveDesk = {
  get: call([string]),
  publishBundle: call([string, optional(object)]),
  start: call([string, optional(string)]),
  publish: call([string, any], { large: true }),
  uploadAsset: call([string, string, string, any], { large: true }),
  setPaused: call([string, boolean]),
  stop: call([string]),
  note: call([string, nullable(string)]),
  onDesks: event('liveDesk:desks'),
}

declare module '../api.ts' {
  interface Api {
    readonly liveDesk: Page<typeof liveDesk>
  }
}
