// Wires that transform what passes through them.
import { call, optional, type Page, string } from '../family.ts'

export const wires = {
  /** What a work widget says, for kinds whose words lie elsewhere. */
  readSource: call<(widgetId: string) => string>([string]),
  runTransform: call([string, string, string, optional(string)]),
}

declare module '../api.ts' {
  interface Api {
    readonly wires: Page<typeof wires>
  }
}
