import { platform } from '../platform/contract.ts'
import { detectFlavour, productDisplayName } from '../upkeep/flavour.ts'
import { onWindow } from '../window/commandCenter.ts'
import { buildAppMenu, chooseFromAppMenu } from './appMenu.ts'
import { attachAppTextMenu } from './appTextMenu.ts'

export function startAppMenu(): void {
  const { host } = platform()
  const facts = {
    mac: host.os === 'darwin',
    name: productDisplayName(detectFlavour({ OMBRI_APP: process.env.OMBRI_APP, execPath: process.execPath, appName: 'OmbrixDesk' })),
    development: !host.packaged,
    site: process.env.OMBRIX_SITE,
  }
  const menus = buildAppMenu(facts)
  onWindow((window) => {
    attachAppTextMenu(window)
    window.setMenuBar(menus, (id) => {
      chooseFromAppMenu(id, window, facts).catch((error) => console.error(`[menu] "${id}" failed:`, error))
    })
  })
}
