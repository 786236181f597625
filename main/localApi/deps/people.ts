// Contacts, mail and decisions for the tools of outside agents. Nothing here sends.
import type { Contact, ContactDraft, ContactPatch } from '../../../shared/records/contact.ts'
import type { MailMessage } from '../../../shared/records/mail.ts'
import { getContact, listContacts, createContact as makeContact, updateContact as writeContact } from '../../calendar/contacts.ts'
import { listDecisions as findDecisions, createDecision as makeDecision } from '../../db/decisions.ts'
import { getFull } from '../../mail/account.ts'
import { getMessage, listInbox as readInbox } from '../../mail/imap.ts'
import { tellWritten } from './notices.ts'

export { getContact, listContacts }

export function createContact(draft: ContactDraft): Contact {
  const contact = makeContact(draft)
  tellWritten('contacts')
  return contact
}

export function updateContact(id: string, patch: ContactPatch): Contact | null {
  const contact = writeContact(id, patch)
  tellWritten('contacts')
  return contact
}

/** The newest first; null without a connected account. */
export async function listInbox(limit: number) {
  const account = await getFull()
  return account && (await readInbox(account, { limit })).items
}

export async function getMailMessage(uid: number): Promise<MailMessage | null> {
  const account = await getFull()
  return account && getMessage(account, uid)
}

/** Agents say "accepted" where the record says "approved". */
export const listDecisions = () =>
  findDecisions().map(({ id, title, state }) => ({ id, title, status: state === 'approved' ? 'accepted' : state }))

export function createDecision({ title, rationale, status }: { title: string; rationale?: string; status: 'proposed' | 'accepted' }) {
  const decision = makeDecision({
    title,
    description: rationale,
    state: status === 'accepted' ? 'approved' : 'proposed',
    owner: { kind: 'agent', id: 'mcp', displayName: 'An outside agent' },
  })
  tellWritten('decisions')
  return decision
}
