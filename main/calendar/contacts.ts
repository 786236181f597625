// People the workspace deals with, and the desks they are on. Kept on this computer only.
import { newId } from '../../shared/newId.ts'
import type { Contact, ContactDraft, ContactPatch } from '../../shared/records/contact.ts'
import { inTransaction, sql, sqlValue, updateColumns } from '../db/statements.ts'

type ContactRow = Omit<Contact, 'kind' | 'tags'> & { kind: string; tags: string | null }

const COLUMNS = `id, name, email, phone, company, role, address, notes, kind, account_id AS accountId, tags,
  created_at AS createdAt, updated_at AS updatedAt`

const splitTags = (tags: string | null) => (tags ?? '').split(',').flatMap((tag) => tag.trim() || [])
const joinTags = (tags: readonly string[] | undefined) => tags?.join(',') || null
const trimmed = (text: string | null | undefined) => text?.trim() || null

const rowToContact = (row: ContactRow): Contact => ({
  ...row,
  kind: row.kind === 'member' ? 'member' : 'guest',
  tags: splitTags(row.tags),
})
const selectContacts = (rest: string, ...args: string[]) =>
  sql<string[], ContactRow>(`SELECT ${COLUMNS} FROM contacts ${rest}`)
    .all(...args)
    .map(rowToContact)

export const listContacts = (): Contact[] => selectContacts('ORDER BY name COLLATE NOCASE, id')
export const getContact = (id: string): Contact | null => selectContacts('WHERE id = ?', id)[0] ?? null
export const listContactsForNode = (nodeId: string): Contact[] =>
  selectContacts('WHERE id IN (SELECT contact_id FROM contact_links WHERE node_id = ?) ORDER BY name COLLATE NOCASE, id', nodeId)
export const listNodesForContact = (contactId: string): string[] =>
  sqlValue<[string], string>('SELECT node_id FROM contact_links WHERE contact_id = ? ORDER BY created_at, node_id').all(contactId)

export function createContact(draft: ContactDraft): Contact {
  const { id = newId(), name, email, phone, company, role, address, notes, kind, accountId, tags, nodeId } = draft
  const now = Date.now()
  return inTransaction(() => {
    sql(
      `INSERT INTO contacts (id, name, email, phone, company, role, address, notes, kind, account_id, tags, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ).run(
      id,
      trimmed(name) ?? 'Unnamed',
      ...[email, phone, company, role, address, notes].map(trimmed),
      kind === 'member' ? 'member' : 'guest',
      accountId ?? null,
      joinTags(tags),
      now,
      now,
    )
    if (nodeId) linkContact(id, nodeId)
    return getContact(id) as Contact
  })
}

const PATCH_COLUMNS = {
  name: 'name',
  email: 'email',
  phone: 'phone',
  company: 'company',
  role: 'role',
  address: 'address',
  notes: 'notes',
  accountId: 'account_id',
  kind: 'kind',
} as const

export function updateContact(id: string, patch: ContactPatch): Contact | null {
  const columns: Record<string, unknown> = {}
  for (const [key, column] of Object.entries(PATCH_COLUMNS)) {
    const value = patch[key as keyof typeof PATCH_COLUMNS]
    if (value !== undefined) columns[column] = value
  }
  if (patch.tags) columns.tags = joinTags(patch.tags)
  if (Object.keys(columns).length) updateColumns('contacts', id, { ...columns, updated_at: Date.now() })
  return getContact(id)
}

export const deleteContact = (id: string): boolean =>
  inTransaction(() => {
    sql('DELETE FROM contact_links WHERE contact_id = ?').run(id)
    return sql('DELETE FROM contacts WHERE id = ?').run(id).changes > 0
  })

export const linkContact = (contactId: string, nodeId: string): boolean =>
  sql('INSERT OR IGNORE INTO contact_links (contact_id, node_id, created_at) VALUES (?, ?, ?)').run(contactId, nodeId, Date.now()).changes >
  0

export const unlinkContact = (contactId: string, nodeId: string): boolean =>
  sql('DELETE FROM contact_links WHERE contact_id = ? AND node_id = ?').run(contactId, nodeId).changes > 0
