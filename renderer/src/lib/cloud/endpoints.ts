// Where the window finds the account service. Without an address there is none, and everything stays on this device.
import type { ServiceAddress } from '../../../../bridge/families/accountService.ts'
import { api } from '../api/index.ts'

export interface CloudEndpoints {
  useRemote: true
  httpUrl: string
  wsUrl: string
  /** The service in a browser; empty in this build. */
  cloudAppUrl: string
}
const endpoints: CloudEndpoints = { useRemote: true, httpUrl: '', wsUrl: '', cloudAppUrl: '' }
export const cloudEndpoints: Readonly<CloudEndpoints> = endpoints

export function takeServiceAddress(address: string): void {
  endpoints.httpUrl = address
  endpoints.wsUrl = address && `${address.replace(/^http/, 'ws').replace(/\/+$/, '')}/ws`
}

let asked: Promise<ServiceAddress | null> | null = null
/** The core knows the address. Whoever asks the service first has to wait for this once. */
export async function loadServiceAddress(): Promise<ServiceAddress | null> {
  asked ??= api.accountService.address().then(
    (found) => {
      takeServiceAddress(found.address)
      return found
    },
    (error) => {
      console.error('[account] the address of the service is not known:', error)
      asked = null
      return null
    },
  )
  const found = await asked
  // It may have been changed since it was asked for.
  return found && { ...found, address: endpoints.httpUrl }
}
