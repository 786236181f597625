// Web and local applications the user connected.
import type { ConnectedApp, ConnectedAppDraft, ConnectedAppPatch } from '../../shared/records/connectedApp.ts'
import { call, object, type Page, string } from '../family.ts'

export const connectedApps = {
  list: call<() => ConnectedApp[]>(null),
  create: call<(draft: ConnectedAppDraft) => ConnectedApp>([object]),
  update: call<(id: string, patch: ConnectedAppPatch) => ConnectedApp | null>([string, object]),
  delete: call<(id: string) => boolean>([string]),
  reorder: call<(orderedIds: string[]) => void>(null),
  /** Counts one use. */
  touch: call<(id: string) => ConnectedApp | null>([string]),
  findByHostname: call<(hostname: string) => ConnectedApp | null>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly connectedApps: Page<typeof connectedApps>
  }
}
