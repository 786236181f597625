// Forms.
import type { Form, FormDraft, FormPatch } from '../../shared/automation/forms.ts'
import { call, object, type Page, string } from '../family.ts'

export const forms = {
  list: call<() => Form[]>(null),
  get: call<(id: string) => Form | null>([string]),
  create: call<(draft: FormDraft) => Form>([object]),
  update: call<(id: string, patch: FormPatch) => Form | null>([string, object]),
  /** The table with the answers stays. */
  delete: call<(id: string) => boolean>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly forms: Page<typeof forms>
  }
}
