// Applications the user built.
import type { App, AppDraft } from '../../shared/automation/apps.ts'
import { call, object, type Page, string } from '../family.ts'

export const apps = {
  list: call<() => App[]>(null),
  get: call<(id: string) => App | null>([string]),
  create: call<(draft: AppDraft) => App>([object]),
  update: call<(id: string, patch: AppDraft) => App | null>([string, object]),
  delete: call<(id: string) => boolean>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly apps: Page<typeof apps>
  }
}
