// Workspace files opened from the system.
import { call, event, type Page } from '../family.ts'

export const ombrixFiles = {
  takeOpened: call(null),
  onOpened: event('ombrixFiles:opened'),
}

declare module '../api.ts' {
  interface Api {
    readonly ombrixFiles: Page<typeof ombrixFiles>
  }
}
