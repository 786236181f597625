// The page's only road to the account service: the core sends its requests, so the service needs no rule about origins.
import { call, object, type Page, string } from '../family.ts'

export interface ServiceRequest {
  method: string
  /** Below the address of the service. */
  path: string
  headers: Record<string, string>
  body?: string | Uint8Array
}
export interface ServiceReply {
  status: number
  headers: Record<string, string>
  body: Uint8Array
}
/** Why no answer came, as the rest of a sentence. */
export interface ServiceUnreachable {
  unreachable: string
}
export interface ServiceAddress {
  /** Empty: no service is set. */
  address: string
  /** Set from outside the application, which the setting cannot change. */
  isFixed: boolean
}
export type ServiceAddressAnswer = { ok: true; address: string } | { ok: false; error: string }

export interface StoredBytes {
  /** 0 without an answer, 404 while the service has only older bytes. */
  status: number
  /** Two computers had saved into the file: this one's version is a file of its own now. */
  other?: { id: string; name: string } | null | undefined
}

export const accountService = {
  address: call<() => ServiceAddress>([]),
  setAddress: call<(address: string) => ServiceAddressAnswer>([string]),
  request: call<(request: ServiceRequest) => ServiceReply | ServiceUnreachable>([object], { large: true }),
  /** Sends the bytes of a stored file, which never cross the bridge; the status, or 0 without an answer. */
  sendFile: call<(fileId: string, path: string, headers: Record<string, string>) => number>([string, string, object]),
  /** Keeps what the service answers as the bytes of a known file. */
  storeFile: call<(fileId: string, path: string, headers: Record<string, string>) => StoredBytes>([string, string, object]),
}

declare module '../api.ts' {
  interface Api {
    readonly accountService: Page<typeof accountService>
  }
}
