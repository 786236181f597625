// New versions of the application.
import { call, event, type Page } from '../family.ts'

export interface UpdateState {
  kind: 'idle' | 'checking' | 'none' | 'available' | 'downloading' | 'ready' | 'error'
  /** While available or ready. */
  version?: string
  /** While downloading. */
  percent?: number
  releaseNotes?: string
  /** One sentence for the user. */
  message?: string
}

export const update = {
  /** 'idle' also after a check, in a build that looks for no updates. */
  getState: call<() => UpdateState>(null, { channel: 'update:get-state' }),
  /** Starts it; what is found comes as a state. */
  check: call<() => { ok: true }>(null),
  installAndRestart: call<() => void>(null, { channel: 'update:install-and-restart' }),
  openDownload: call<() => { ok: true } | { ok: false; error: string }>(null, { channel: 'update:open-download' }),
  downloadAndInstall: call<() => void>(null, { channel: 'update:download-and-install' }),
  onState: event<[state: UpdateState]>('update:state'),
}

declare module '../api.ts' {
  interface Api {
    readonly update: Page<typeof update>
  }
}
