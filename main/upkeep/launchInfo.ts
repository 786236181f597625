// Whether this start is the first one of a new version.
import type { LaunchInfo } from '../../bridge/families/app.ts'
import { readJsonFile, writeJsonFile } from '../db/userData.ts'
import { platform } from '../platform/contract.ts'

const FILE = 'launch-version.json'
let cached: LaunchInfo | null = null

export function getLaunchInfo(): LaunchInfo {
  if (cached) return cached
  const { version } = platform().host
  const stored = readJsonFile(FILE) as { version?: unknown } | null | undefined
  const previousVersion = typeof stored?.version === 'string' ? stored.version : null
  try {
    writeJsonFile(FILE, { version })
  } catch (error) {
    console.error('[launch] the version was not noted:', error)
  }
  cached = { version, previousVersion, updated: previousVersion !== null && previousVersion !== version }
  return cached
}
