// What was written and not sent is there again after a restart.
import { isObject } from '../../../../shared/records/common.ts'
import type { OutgoingMail } from '../../../../shared/records/mail.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

/** The fields of the compose dialog as they stand. */
export type WrittenMail = Record<'to' | 'cc' | 'bcc' | 'subject' | 'text', string>
export type ComposeDraft = Partial<OutgoingMail> & { aiDrafted?: boolean; written?: WrittenMail }

const DRAFT_KEY = 'zv.mail.draft'

export const keepDraft = (user: string, draft: ComposeDraft): void => writeStored(DRAFT_KEY, { user, draft })
export const forgetDraft = (): void => writeStored(DRAFT_KEY, null)

/** Only for the account that it was written from. */
export function keptDraft(user: string): ComposeDraft | null {
  const kept = readStored(DRAFT_KEY)
  return isObject(kept) && kept.user === user && isObject(kept.draft) && isObject(kept.draft.written) ? (kept.draft as ComposeDraft) : null
}
