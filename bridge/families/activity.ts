// Which application was in front, when the user wants it noted.
import { boolean, call, object, type Page } from '../family.ts'

export interface ActivityLog {
  enabled: boolean
  /** Times in milliseconds, the newest last. */
  switches: { app: string; ts: number }[]
  presses: { label: string; kind: string; ts: number }[]
}
interface Done {
  ok: true
}

export const activity = {
  getState: call<() => { enabled: boolean; switchCount: number; pressCount: number }>(null),
  setEnabled: call<(enabled: boolean) => Done>([boolean]),
  read: call<() => ActivityLog>(null),
  /** Noted only while the log is on. */
  logPress: call<(press: { label: string; kind: string }) => Done>([object]),
  wipe: call<() => Done>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly activity: Page<typeof activity>
  }
}
