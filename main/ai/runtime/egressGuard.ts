// With AI on this device only, no request reaches an AI service, whichever code makes it: the guard stands in front of the
// core's own ways to the network.
import http from 'node:http'
import https from 'node:https'
import { syncBuiltinESMExports } from 'node:module'
import { isAiServiceUrl } from '../../../shared/ai/addresses.ts'

export class LocalOnlyEgressError extends Error {
  override readonly name = 'LocalOnlyEgressError'
  readonly host: string
  constructor(host: string) {
    super(`Blocked: AI is set to run on this device, so nothing is sent to ${host}. Choose a cloud AI source in Settings → AI to use this.`)
    this.host = host
  }
}

interface RequestOptions {
  protocol?: string | null
  hostname?: string | null
  host?: string | null
  port?: number | string | null
  path?: string | null
}
export function urlOfRequestArgs(protocol: string, [first]: readonly unknown[]): string {
  if (typeof first === 'string') return first
  if (first instanceof URL) return first.href
  if (typeof first !== 'object' || first === null) return ''
  const options = first as RequestOptions
  const host = options.hostname || options.host?.replace(/:\d+$/, '') || 'localhost'
  return `${options.protocol || protocol}//${host}${options.port ? `:${options.port}` : ''}${options.path || '/'}`
}
const urlOfFetch = (input: unknown): string => {
  if (typeof input === 'string') return input
  if (input instanceof URL) return input.href
  return input instanceof Request ? input.url : ''
}

interface Guard {
  localOnly(): boolean
  /** Gets the host and nothing else of the request. */
  onBlocked(host: string): void
}
let restore: (() => void) | null = null

/** The answer takes the guard away again. */
export function installEgressGuard({ localOnly, onBlocked }: Guard): () => void {
  restore?.()
  const check = (address: string) => {
    if (!address || !localOnly() || !isAiServiceUrl(address, process.env)) return
    const { hostname } = new URL(address)
    onBlocked(hostname)
    throw new LocalOnlyEgressError(hostname)
  }

  const passOn = globalThis.fetch
  const guardedFetch: typeof fetch = async (input, init) => {
    check(urlOfFetch(input))
    return passOn(input, init)
  }
  globalThis.fetch = guardedFetch

  const modules = [
    [http, 'http:'],
    [https, 'https:'],
  ] as const
  const undo = modules.flatMap(([module, protocol]) =>
    (['request', 'get'] as const).map((name) => {
      const original = module[name] as (...request: unknown[]) => http.ClientRequest
      module[name] = ((...request: unknown[]) => {
        check(urlOfRequestArgs(protocol, request))
        return original(...request)
      }) as (typeof module)[typeof name]
      return () => {
        module[name] = original as (typeof module)[typeof name]
      }
    }),
  )
  // Without this, named imports go round the guard.
  syncBuiltinESMExports()

  const own = () => {
    if (restore !== own) return
    restore = null
    if (globalThis.fetch === guardedFetch) globalThis.fetch = passOn
    for (const step of undo) step()
    syncBuiltinESMExports()
  }
  restore = own
  return own
}
