// What this computer and this build are.
import { execFileSync } from 'node:child_process'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Host } from './contract.ts'

export function describeHost(build: { version: string; packaged: boolean; resourcesFolder: string }): Host {
  const os = process.platform === 'darwin' || process.platform === 'win32' ? process.platform : 'linux'
  const home = homedir()
  let downloads: string | null = null
  return {
    os,
    ...build,
    executable: process.execPath,
    appDataFolder:
      os === 'darwin'
        ? join(home, 'Library/Application Support')
        : os === 'win32'
          ? (process.env.APPDATA ?? join(home, 'AppData/Roaming'))
          : (process.env.XDG_CONFIG_HOME ?? join(home, '.config')),
    tempFolder: tmpdir(),
    get downloadsFolder() {
      // Without a folder of that kind the answer is the home folder itself.
      if (!downloads) {
        const named = os === 'linux' ? namedFolder('DOWNLOAD') : null
        downloads = named && named !== home ? named : join(home, 'Downloads')
      }
      return downloads
    },
  }
}

function namedFolder(name: string): string | null {
  try {
    return execFileSync('xdg-user-dir', [name], { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim() || null
  } catch {
    return null
  }
}
