// Taps of the trackpad.
import { call, type Page, string } from '../family.ts'

export const haptics = {
  available: call(null),
  fire: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly haptics: Page<typeof haptics>
  }
}
