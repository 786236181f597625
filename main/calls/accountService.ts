import type { accountService } from '../../bridge/families/accountService.ts'
import { isObject } from '../../shared/records/common.ts'
import { serviceAddress, setServiceAddress } from '../account/serviceAddress.ts'
import { askService, sendFile, storeFile } from '../account/serviceRequests.ts'
import type { Handlers } from './handlers.ts'

const METHODS = new Set(['GET', 'POST', 'PUT', 'PATCH', 'DELETE'])
const readHeaders = (value: unknown): Record<string, string> =>
  Object.fromEntries(
    Object.entries(isObject(value) ? value : {}).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
  )

export const handlers: Handlers<typeof accountService> = {
  address: serviceAddress,
  setAddress: setServiceAddress,
  request({ method, path, headers, body }) {
    if (!METHODS.has(method)) throw new Error('The account service knows no such request.')
    const content = typeof body === 'string' || body instanceof Uint8Array ? { body } : {}
    return askService({ method, path: String(path), headers: readHeaders(headers), ...content })
  },
  sendFile: (id, path, headers) => sendFile(id, path, readHeaders(headers)),
  storeFile: (id, path, headers) => storeFile(id, path, readHeaders(headers)),
}
