import type { backup } from '../../bridge/families/backup.ts'
import { backupInfo, chooseAndRestore, exportBackup, revealBackups, snapshotBeforeSyncResume } from '../upkeep/backups.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof backup> = {
  info: backupInfo,
  export: exportBackup,
  restore: chooseAndRestore,
  revealFolder: revealBackups,
  snapshotBeforeSyncResume,
}
