import type { sign } from '../../bridge/families/sign.ts'
import * as agreements from '../automation/sign/store.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof sign> = {
  list: agreements.listSignRequests,
  get: agreements.getSignRequest,
  create: agreements.createSignRequest,
  update: agreements.updateSignRequest,
  delete: agreements.deleteSignRequest,
  send: agreements.sendSignRequest,
  sign: agreements.signSignRequest,
  decline: agreements.declineSignRequest,
  void: agreements.voidSignRequest,
  check: agreements.isCertificateSound,
}
