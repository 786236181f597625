import type { contacts } from '../../bridge/families/contacts.ts'
import {
  createContact,
  deleteContact,
  linkContact,
  listContacts,
  listContactsForNode,
  listNodesForContact,
  unlinkContact,
  updateContact,
} from '../calendar/contacts.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof contacts> = {
  list: () => listContacts(),
  listForNode: listContactsForNode,
  create: createContact,
  update: updateContact,
  remove: deleteContact,
  link: linkContact,
  unlink: unlinkContact,
  desks: listNodesForContact,
}
