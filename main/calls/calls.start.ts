import { followShownRecords } from '../db/shown.ts'
import { passNoticesOn } from './notices.ts'
import { installIpcErrorBoundary, loadFirstFamilies, registerCalls } from './registry.ts'

export function startCalls(): void {
  installIpcErrorBoundary()
  registerCalls()
  followShownRecords()
  passNoticesOn()
}

/** While the browser is still starting: the first answers then need not wait for their code. */
export function prepareFirstCalls(): void {
  loadFirstFamilies().catch((error) => console.error('[calls] what the window asks first could not be loaded:', error))
}
