// Which application was in front, when the user wants it noted.
import { boolean, call, object, type Page } from '../family.ts'

export const activity = {
  getState: call(null),
  setEnabled: call([boolean]),
  read: call(null),
  logPress: call([object]),
  wipe: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly activity: Page<typeof activity>
  }
}
