// The button deck's common layout.
import { call, type Page, string } from '../family.ts'

export const tapboard = {
  /** null before the first save. */
  loadUniversal: call<() => string | null>(null),
  saveUniversal: call<(text: string) => void>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly tapboard: Page<typeof tapboard>
  }
}
