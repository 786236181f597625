// Applications installed on this computer.
import { call, object, type Page, string } from '../family.ts'

export const localApp = {
  pick: call(null),
  describe: call([string]),
  launch: call([object]),
  isRunning: call([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly localApp: Page<typeof localApp>
  }
}
