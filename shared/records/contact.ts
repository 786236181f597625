// People the workspace deals with who are not members of an organisation.

export interface Contact {
  id: string
  name: string
  email: string | null
  phone: string | null
  company: string | null
  role: string | null
  address: string | null
  notes: string | null
  kind: 'member' | 'guest'
  accountId: string | null
  tags: string[]
  createdAt: number
  updatedAt: number
}

export type ContactPatch = Partial<Omit<Contact, 'id' | 'createdAt' | 'updatedAt'>>
export interface ContactDraft extends ContactPatch {
  id?: string
  /** The desk that the person is put on. */
  nodeId?: string | null
}
