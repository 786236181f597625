// What was written and not sent is there again after a restart.
import { isObject } from '../../../../shared/records/common.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import type { ComposeDraft } from '../store/mailStore.ts'

const DRAFT_KEY = 'zv.mail.draft'

export const keepDraft = (user: string, draft: ComposeDraft): void => writeStored(DRAFT_KEY, { user, draft })
export const forgetDraft = (): void => writeStored(DRAFT_KEY, null)

/** Only for the account that it was written from. */
export function keptDraft(user: string): ComposeDraft | null {
  const kept = readStored(DRAFT_KEY)
  return isObject(kept) && kept.user === user && isObject(kept.draft) && isObject(kept.draft.written) ? (kept.draft as ComposeDraft) : null
}
