// Taps of the trackpad.
import { call, type Page, string } from '../family.ts'

export const haptics = {
  available: call<() => boolean>(null),
  /** Whether anything was felt. */
  fire: call<(feel: string) => boolean>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly haptics: Page<typeof haptics>
  }
}
