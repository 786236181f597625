// For tests: a workspace of its own in a temporary folder, or in a given one.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { closeDb, getDb } from './database.ts'
import type { Database } from './sqliteFile.ts'
import { setUserDataDir } from './userData.ts'

export interface TestDatabase {
  folder: string
  db: Database
  /** Closes the workspace and removes its folder when it was a temporary one. */
  end(): void
}

export function openTestDatabase(folder?: string): TestDatabase {
  closeDb()
  const place = folder ?? mkdtempSync(join(tmpdir(), 'ombrix-test-'))
  setUserDataDir(place)
  return {
    folder: place,
    db: getDb(),
    end() {
      closeDb()
      if (!folder) rmSync(place, { recursive: true, force: true })
    },
  }
}
