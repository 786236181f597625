// Where this build keeps everything on this computer.
import { existsSync, readdirSync, renameSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { resolveUserDataDir } from '../db/userData.ts'
import type { Flavour } from '../upkeep/flavour.ts'

const tools = {
  exists: existsSync,
  rename: renameSync,
  isNonEmpty(path: string) {
    try {
      return readdirSync(path).length > 0
    } catch {
      return false
    }
  },
  linkBack: (from: string, to: string) => symlinkSync(to, from, process.platform === 'win32' ? 'junction' : 'dir'),
}

export function chooseDataFolder(appData: string, flavour: Flavour, packaged: boolean): string {
  if (process.env.ZV_TEST_USER_DATA) return process.env.ZV_TEST_USER_DATA
  if (flavour === 'preview') return join(appData, 'OmbriDesk3Preview')
  if (flavour === 'office') return join(appData, 'OmbriOffice')
  const byDefault = join(appData, 'ombrixdesk')
  if (!packaged) return byDefault
  try {
    return resolveUserDataDir(appData, tools).dir
  } catch (error) {
    console.error('[start] the data folder could not be chosen:', error)
    return byDefault
  }
}
