import type { app } from '../../bridge/families/app.ts'
import { platform } from '../platform/contract.ts'
import { detectFlavour } from '../upkeep/flavour.ts'
import { getLaunchInfo } from '../upkeep/launchInfo.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof app> = {
  getLaunchInfo,
  isPreviewBuild: () =>
    detectFlavour({ OMBRI_APP: process.env.OMBRI_APP, execPath: process.execPath, appName: 'OmbrixDesk' }) === 'preview',
  async focusWindow() {
    await platform().windows.all()[0]?.bringForward()
  },
  setBackgroundColor(hex) {
    return /^#[0-9a-f]{6}$/i.test(hex) ? this.window.setBackground(hex) : false
  },
  async setZoomFactor(factor) {
    const zoom = factor >= 0.8 && factor <= 2 ? factor : 1
    await Promise.all(
      platform()
        .windows.all()
        .map((window) => window.setZoom(zoom)),
    )
  },
}
