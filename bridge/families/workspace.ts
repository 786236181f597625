// Questions to the whole workspace.
import { any, call, nullable, object, optional, type Page, string } from '../family.ts'
import { askStream } from '../streams.ts'

export const workspace = {
  ask: call([string, optional(any)]),
  askStream: { ...call([string, nullable(any), string, optional(object)]), page: askStream },
  related: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly workspace: Page<typeof workspace>
  }
}
