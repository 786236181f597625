// Sends what went wrong while drawing to the crash log of this device.
import { api } from '../api/index.ts'

export const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))
export const stackOf = (error: unknown) => (error instanceof Error ? (error.stack ?? null) : null)

export function reportRenderError(error: unknown, componentStack: string | null) {
  console.error('[ErrorBoundary]', error)
  try {
    const sent = api.crash.report({ kind: 'render-error', message: messageOf(error), stack: stackOf(error), componentStack })
    Promise.resolve(sent).catch(() => {})
  } catch {
    // The panel matters more than the log.
  }
}
