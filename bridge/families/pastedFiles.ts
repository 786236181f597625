// Files pasted from the system's clipboard.
import { event, type Page } from '../family.ts'

export const pastedFiles = {
  onPaste: event('clipboard:pasteFiles'),
}

declare module '../api.ts' {
  interface Api {
    readonly pastedFiles: Page<typeof pastedFiles>
  }
}
