// The user's own desk templates.
import type { Template } from '../../shared/records/desk.ts'
import { any, call, optional, type Page, string } from '../family.ts'

export const templates = {
  list: call<() => Template[]>(null),
  /** All widgets of the desk when none are named. */
  createFromTask: call<(deskId: string, name: string, description?: string, widgetIds?: string[]) => Template>([
    string,
    string,
    optional(string),
    optional(any),
  ]),
  delete: call<(id: string) => boolean>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly templates: Page<typeof templates>
  }
}
