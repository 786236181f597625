// Requests for signatures. A step that is not possible now gives the request back as it stands.
import type { SignAction, SignRequest, SignRequestDraft, SignRequestPatch } from '../../shared/automation/sign.ts'
import { call, object, type Page, string } from '../family.ts'

type Step<Args extends unknown[] = []> = (id: string, ...args: Args) => SignRequest | null

export const sign = {
  list: call<() => SignRequest[]>(null),
  get: call<Step>([string]),
  create: call<(draft: SignRequestDraft) => SignRequest>([object]),
  update: call<Step<[patch: SignRequestPatch]>>([string, object]),
  delete: call<(id: string) => boolean>([string]),
  send: call<Step>([string]),
  sign: call<Step<[action: SignAction]>>([string, object]),
  decline: call<Step<[signerId: string, reason: string]>>([string, string, string]),
  void: call<Step>([string]),
  /** Whether text and signatures are still those that were certified. Null: there is no certificate. */
  check: call<(id: string) => boolean | null>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly sign: Page<typeof sign>
  }
}
