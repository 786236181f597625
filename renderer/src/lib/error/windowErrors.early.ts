// Errors that nobody caught go to the crash log of this device.
import { api } from '../api/index.ts'
import { messageOf, stackOf } from './report.ts'

let installed = false

export function installWindowErrorReporting() {
  if (installed) return
  installed = true
  const report = (kind: string, message: string, error: unknown) => {
    api.crash.report({ kind, message, stack: stackOf(error) }).catch(() => {})
  }
  addEventListener('error', ({ error, message }) => {
    report('window-error', (error instanceof Error && error.message) || message || 'Unknown error', error)
  })
  addEventListener('unhandledrejection', ({ reason }) => report('unhandledrejection', messageOf(reason), reason))
}
