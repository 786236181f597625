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
import { importDeskBundle } from '../sharing/importBundle.ts'
import { buildSendableBundle } from '../sharing/sendableBundle.ts'
import { listWaitingRevokes, setRevokeWaiting } from '../sharing/waitingRevokes.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof shares> = {
  buildDeskBundle: buildSendableBundle,
  importBundle: importDeskBundle,
  listAll: () => listAllShareLinks(),
  create: createShareLink,
  revoke: revokeShareLink,
  setScope: setShareLinkScope,
  delete: deleteShareLink,
  inbox: () => listSharedWithMe(),
  accept: acceptSharedItem,
  removeInbox: removeSharedItem,
  waitingRevokes: () => listWaitingRevokes(),
  setRevokeWaiting,
}
