// What the application's processes use.
import { call, type Page } from '../family.ts'

export interface ProcessMetric {
  pid: number
  type: string
  name: string
  /** Percent of one core. */
  cpu: number
  memMB: number
}
export interface WebContentsInfo {
  webContentsId: number
  osPid: number
  type: string
  title: string
  url: string
}

export const metrics = {
  get: call<() => ProcessMetric[]>(null),
  webContents: call<() => WebContentsInfo[]>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly metrics: Page<typeof metrics>
  }
}
