import type { backup } from '../../bridge/families/backup.ts'
import { backupInfo, chooseAndRestore, exportBackup, revealBackups, snapshotBeforeSyncResume } from '../upkeep/backups.ts'
import { refuseLoadedPages } from './guard.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof backup> = {
  info: backupInfo,
  export: exportBackup,
  async restore() {
    const result = await chooseAndRestore()
    if (result.ok) refuseLoadedPages()
    return result
  },
  revealFolder: revealBackups,
  snapshotBeforeSyncResume,
}
