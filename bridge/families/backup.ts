// Backups of the database.
import { call, type Page } from '../family.ts'

export interface BackupInfo {
  count: number
  lastBackupMs: number | null
  dir: string
}
type Refused = { ok: false; canceled: true } | { ok: false; error: string }
export type BackupResult =
  | {
      ok: true
      path: string
      /** Stored files that could not be read; absent when all are in it. */
      leftOut?: number
    }
  | Refused
export type RestoreResult = { ok: true; safetyBackupPath: string } | Refused

export const backup = {
  info: call<() => BackupInfo>(null),
  export: call<() => BackupResult>(null),
  restore: call<() => RestoreResult>(null),
  revealFolder: call<() => { ok: boolean }>(null),
  snapshotBeforeSyncResume: call<() => BackupResult>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly backup: Page<typeof backup>
  }
}
