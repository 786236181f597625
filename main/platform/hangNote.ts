// Remembers beside the database that a page has stopped answering. Whatever it showed then would hold the next start too, and lock the
// user out for good, so that one begins elsewhere.
import { existsSync, rmSync, writeFileSync } from 'node:fs'

export interface HangNote {
  note(answers: boolean): void
  /** The next page that loads is told, whatever the last one did. */
  tellNext(): void
  /** Runs before the page's first script; the page asks for it as it chooses its first screen. */
  tellingScript(): string
}

export function keepHangNote(file: string): HangNote {
  let isDue = existsSync(file)
  // Once: a start that hangs again writes it anew.
  rmSync(file, { force: true })
  return {
    note(answers) {
      try {
        if (answers) rmSync(file, { force: true })
        else writeFileSync(file, new Date().toISOString())
      } catch (error) {
        console.error('[window] it could not be noted that the page hangs:', error)
      }
    },
    tellNext: () => {
      isDue = true
    },
    tellingScript() {
      const script = isDue ? 'globalThis.__ombrixAfterHang = true;' : ''
      isDue = false
      return script
    },
  }
}
