// Wires that transform what passes through them.
import { call, optional, type Page, string } from '../family.ts'

export const wires = {
  /** What a work widget says, for kinds whose words lie elsewhere. */
  readSource: call<(widgetId: string) => string>([string]),
  runTransform: call([string, string, string, optional(string)]),
  /** False when an end of the wire shows what others on its desk do not have. */
  isForAll: call<(sourceId: string, targetId: string) => boolean>([string, string]),
}

declare module '../api.ts' {
  interface Api {
    readonly wires: Page<typeof wires>
  }
}
