// What this computer plays, for the recording of a call in another program.
import { call, type Page } from '../family.ts'

export const guestCapture = {
  /** True: for now it stands among the microphones. */
  arm: call<() => boolean>(null),
  release: call<() => void>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly guestCapture: Page<typeof guestCapture>
  }
}
