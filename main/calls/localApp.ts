import type { localApp } from '../../bridge/families/localApp.ts'
import { describeLocalApp, isLocalAppRunning, launchLocalApp, pickLocalApp } from '../localApps/programs.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof localApp> = {
  pick: pickLocalApp,
  describe: describeLocalApp,
  launch: launchLocalApp,
  isRunning: isLocalAppRunning,
}
