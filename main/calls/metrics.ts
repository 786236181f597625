import type { metrics } from '../../bridge/families/metrics.ts'
import { platform } from '../platform/contract.ts'
import type { Handlers } from './handlers.ts'

/** The names that the overlay knows. */
const TYPES: Readonly<Record<string, string>> = {
  Core: 'Browser',
  browser: 'Host',
  renderer: 'Tab',
  GPU: 'GPU',
  utility: 'Utility',
  Worker: 'Utility',
}

export const handlers: Handlers<typeof metrics> = {
  async get() {
    const processes = await platform().workers.usage()
    return processes.map(({ pid, type, name, cpuPercent, memoryKB }) => ({
      pid,
      type: TYPES[type] ?? type,
      name,
      cpu: Math.round(cpuPercent * 10) / 10,
      memMB: Math.round(memoryKB / 1024),
    }))
  },
  webContents() {
    const { windows, guests } = platform()
    // The browser does not tell which process draws a page.
    const page = (webContentsId: number, type: string, title: string, url: string) => ({ webContentsId, osPid: 0, type, title, url })
    return [
      ...windows.all().map(({ id }) => page(id, 'window', 'OmbrixDesk', '')),
      ...guests
        .all()
        .filter((guest) => !guest.gone)
        .map((guest) => page(guest.id, 'webview', guest.title(), guest.address())),
    ]
  },
}
