import { platform } from '../platform/contract.ts'
import { installAutoUpdater } from './updater.ts'

export function startUpdater(): void {
  platform().life.onQuit(installAutoUpdater())
}
