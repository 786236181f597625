// The agent-ops console: a service of its own on this computer.
import { call, type Page } from '../family.ts'

export interface OpsConsoleState {
  address: string
  /** Why it cannot be shown; null while it answers. */
  reason: string | null
}

export const opsConsole = {
  probe: call<() => OpsConsoleState>([]),
}

declare module '../api.ts' {
  interface Api {
    readonly opsConsole: Page<typeof opsConsole>
  }
}
