// The button deck's common layout.
import { call, type Page, string } from '../family.ts'

export const tapboard = {
  loadUniversal: call(null),
  saveUniversal: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly tapboard: Page<typeof tapboard>
  }
}
