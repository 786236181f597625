// Contacts and the desks they belong to.
import type { Contact, ContactDraft, ContactPatch } from '../../shared/records/contact.ts'
import { call, object, type Page, string } from '../family.ts'

export const contacts = {
  list: call<() => Contact[]>(null),
  listForNode: call<(nodeId: string) => Contact[]>([string]),
  create: call<(draft: ContactDraft) => Contact>([object]),
  update: call<(id: string, patch: ContactPatch) => Contact | null>([string, object]),
  remove: call<(id: string) => boolean>([string]),
  link: call<(contactId: string, nodeId: string) => boolean>([string, string]),
  unlink: call<(contactId: string, nodeId: string) => boolean>([string, string]),
  desks: call<(contactId: string) => string[]>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly contacts: Page<typeof contacts>
  }
}
