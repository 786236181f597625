import { autoBackupOnLaunch, lookThroughWorkspace, removeLeftovers } from './backups.ts'

export async function backUpOnLaunch(): Promise<void> {
  try {
    removeLeftovers()
  } catch (error) {
    console.warn('[backup] what was cut off stays:', error)
  }
  const path = await autoBackupOnLaunch()
  if (path) console.info(`[backup] ${path}`)
}

export const checkWorkspaceFile = lookThroughWorkspace
