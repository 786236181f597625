import { autoBackupOnLaunch } from './backups.ts'

export async function backUpOnLaunch(): Promise<void> {
  const path = await autoBackupOnLaunch()
  if (path) console.info(`[backup] ${path}`)
}
