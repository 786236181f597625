// Crash reports kept on this device.
import { call, type Page } from '../family.ts'

export interface PageCrash {
  kind?: string
  message?: string
  stack?: string | null
  componentStack?: string | null
  context?: string | null
}
export interface CrashEvent {
  id: string
  ts: number
  source: string
  kind: string
  message: string
  stack: string | null
  componentStack: string | null
  appVersion: string
  context: string | null
}

export const crash = {
  report: call<(crash: PageCrash) => void>(null),
  list: call<(limit?: number) => CrashEvent[]>(null),
  unforwarded: call<(limit?: number) => CrashEvent[]>(null),
  markForwarded: call<(ids: readonly string[]) => void>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly crash: Page<typeof crash>
  }
}
