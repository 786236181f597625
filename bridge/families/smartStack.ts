// Proposed sections for a desk's widgets.
import type { SmartStackGroup } from '../../shared/records/smartStack.ts'
import { call, type Page, string } from '../family.ts'

export type SmartStackAnswer = { ok: true; groups: SmartStackGroup[] } | { ok: false; error: string; needsApiKey?: true }

export const smartStack = {
  propose: call<(deskId: string) => SmartStackAnswer>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly smartStack: Page<typeof smartStack>
  }
}
