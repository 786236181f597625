import type { shares } from '../../bridge/families/shares.ts'
import {
  acceptSharedItem,
  createShareLink,
  deleteShareLink,
  listAllShareLinks,
  listSharedWithMe,
  removeSharedItem,
  revokeShareLink,
  setShareLinkScope,
} from '../db/shares.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Omit<Handlers<typeof shares>, 'buildDeskBundle' | 'importBundle'> = {
  listAll: () => listAllShareLinks(),
  create: createShareLink,
  revoke: revokeShareLink,
  setScope: setShareLinkScope,
  delete: deleteShareLink,
  inbox: () => listSharedWithMe(),
  accept: acceptSharedItem,
  removeInbox: removeSharedItem,
}
