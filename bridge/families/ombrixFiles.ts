// Files opened from the system: the workspace's own, and those of office programs.
import { call, event, type Page } from '../family.ts'

export type OpenedFile =
  | { name: string; text: string }
  /** Of another office program. */
  | { name: string; path: string }
  | { name: string; error: string }

export const ombrixFiles = {
  takeOpened: call<() => OpenedFile[]>(null),
  /** How many files wait. */
  onOpened: event<[waiting: number]>('ombrixFiles:opened'),
}

declare module '../api.ts' {
  interface Api {
    readonly ombrixFiles: Page<typeof ombrixFiles>
  }
}
