import type { update } from '../../bridge/families/update.ts'
import { platform } from '../platform/contract.ts'
import { checkForUpdates, downloadAndInstall, getCurrentUpdateState, installUpdateAndRestart } from '../update/updater.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof update> = {
  getState: getCurrentUpdateState,
  check: () => {
    checkForUpdates()
    return { ok: true }
  },
  installAndRestart: installUpdateAndRestart,
  downloadAndInstall,
  async openDownload() {
    const site = process.env.OMBRIX_SITE
    if (!site) return { ok: false, error: 'This version does not know the releases page.' }
    return platform().system.openAddress(new URL('/releases', site).href)
  },
}
