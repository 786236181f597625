import { passNoticesOn } from './notices.ts'
import { installIpcErrorBoundary, registerCalls } from './registry.ts'

export function startCalls(): void {
  installIpcErrorBoundary()
  registerCalls()
  passNoticesOn()
}
