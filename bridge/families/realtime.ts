// Sockets of the account service. The core holds them, since the page may open none but its own; texts pass as they are.
import { call, event, type Page, post, string } from '../family.ts'

export type SocketPath = '/ws' | '/body-double'

export const realtime = {
  /** One a path and window: a second one ends the first. */
  open: call<(id: string, path: SocketPath) => void>([string, string]),
  close: call<(id: string) => void>([string]),
  /** Lost without an open socket. */
  send: post<{ id: string; text: string }>('realtime:send'),
  onOpened: event<[id: string]>('realtime:opened'),
  onText: event<[id: string, text: string]>('realtime:text'),
  onClosed: event<[id: string, code: number]>('realtime:closed'),
}

declare module '../api.ts' {
  interface Api {
    readonly realtime: Page<typeof realtime>
  }
}
