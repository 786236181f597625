// Brings the local API back when it was left switched on. Nothing of it is loaded otherwise.
import { getApiConfig } from './config.ts'

export async function initApiServer(): Promise<void> {
  if (!getApiConfig().enabled) return
  const { startIfEnabled } = await import('./access.ts')
  await startIfEnabled()
}
