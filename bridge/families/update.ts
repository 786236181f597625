// New versions of the application.
import { call, event, type Page } from '../family.ts'

export const update = {
  getState: call(null, { channel: 'update:get-state' }),
  check: call(null),
  installAndRestart: call(null, { channel: 'update:install-and-restart' }),
  openDownload: call(null, { channel: 'update:open-download' }),
  downloadAndInstall: call(null, { channel: 'update:download-and-install' }),
  onState: event('update:state'),
}

declare module '../api.ts' {
  interface Api {
    readonly update: Page<typeof update>
  }
}
