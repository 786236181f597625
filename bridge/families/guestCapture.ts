// The next screen recording's sound.
import { call, type Page } from '../family.ts'

export const guestCapture = {
  arm: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly guestCapture: Page<typeof guestCapture>
  }
}
