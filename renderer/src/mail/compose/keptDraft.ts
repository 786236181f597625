// What was written and not sent is there again after a restart.
import { newId } from '../../../../shared/newId.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { OutgoingMail } from '../../../../shared/records/mail.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

/** The fields of the compose dialog as they stand. */
export type WrittenMail = Record<'to' | 'cc' | 'bcc' | 'subject' | 'text', string>
export type ComposeDraft = Partial<OutgoingMail> & { aiDrafted?: boolean; written?: WrittenMail }

/** One that was set aside, to be written on later. */
export interface KeptMail {
  id: string
  user: string
  draft: ComposeDraft & { written: WrittenMail }
}

const DRAFT_KEY = 'zv.mail.draft'
const ASIDE_KEY = 'zv.mail.aside'

function readDraft(): Omit<KeptMail, 'id'> | null {
  const kept = readStored(DRAFT_KEY)
  return isKept(kept) ? kept : null
}
export function keepDraft(user: string, draft: ComposeDraft): void {
  const before = readDraft()
  // Another mailbox was left with it, and has it among its own.
  if (before && before.user !== user) {
    putAside(before.user, before.draft)
    noteSending(null)
  }
  writeStored(DRAFT_KEY, { user, draft })
}
export function forgetDraft(user: string): void {
  if (readDraft()?.user === user) writeStored(DRAFT_KEY, null)
}

/** Only for the account that it was written from. */
export function keptDraft(user: string): KeptMail['draft'] | null {
  const kept = readDraft()
  return kept?.user === user ? kept.draft : null
}

const SENDING_KEY = 'zv.mail.sending'
/** The draft is on its way under that id: if the window ends now, the core knows what becomes of it. */
export const noteSending = (id: string | null): void => writeStored(SENDING_KEY, id)
export function takeSending(): string | null {
  const id = readStored(SENDING_KEY)
  if (typeof id !== 'string') return null
  noteSending(null)
  return id
}

const isKept = (one: unknown): one is KeptMail => isObject(one) && isObject(one.draft) && isObject(one.draft.written)
/** Those of every account: what one writes must not cost another's. */
function allAside(): KeptMail[] {
  const stored = readStored(ASIDE_KEY)
  return Array.isArray(stored) ? stored.filter(isKept) : []
}
export const mailAside = (owner: string): KeptMail[] => allAside().filter(({ user }) => user === owner)
export function putAside(user: string, draft: KeptMail['draft']): KeptMail {
  const one = { id: newId(), user, draft }
  writeStored(ASIDE_KEY, [...allAside(), one])
  return one
}
export const forgetAside = (id: string): void =>
  writeStored(
    ASIDE_KEY,
    allAside().filter((one) => one.id !== id),
  )

/** Whoever wrote from another mailbox while it went has set it aside: the answer is its id there. */
export function forgetSent(user: string, written: WrittenMail): string | undefined {
  forgetDraft(user)
  const sent = JSON.stringify(written)
  const id = mailAside(user).find(({ draft }) => JSON.stringify(draft.written) === sent)?.id
  if (id) forgetAside(id)
  return id
}
