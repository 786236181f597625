// Applications installed on this computer.
import type { Result } from '../../shared/records/common.ts'
import { call, object, type Page, string } from '../family.ts'

export interface PickedLocalApp {
  title: string
  appPath: string
  /** Both only on macOS. */
  bundleId: string | null
  iconPngBase64: string | null
}
export interface LocalAppToLaunch {
  appPath: string | null
  bundleId: string | null
  title: string
}

export const localApp = {
  /** null when nothing was chosen. */
  pick: call<() => PickedLocalApp | null>(null),
  describe: call<(appPath: string) => PickedLocalApp | null>([string]),
  launch: call<(app: LocalAppToLaunch) => Result>([object]),
  isRunning: call<(app: Pick<LocalAppToLaunch, 'appPath' | 'title'>) => boolean>([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly localApp: Page<typeof localApp>
  }
}
