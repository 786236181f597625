// The core reads and changes the sign-ins of web pages through this window, also before one is shown.
import { guestPanes } from './panes.ts'

export function holdWebPages() {
  Object.assign(globalThis, { __zvWebPages: guestPanes })
}
