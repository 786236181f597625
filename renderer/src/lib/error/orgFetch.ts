// Every request to the account service says for which organisation it is made, and goes through the core.
import { cloudEndpoints } from '../cloud/endpoints.ts'
import { fetchThroughCore } from '../cloud/road.ts'
import { useOrgStore } from '../stores/organisations.ts'

const header = 'x-ombri-org'
let installed = false

export function installOrgFetch() {
  if (installed || typeof globalThis.fetch !== 'function') return
  installed = true
  globalThis.fetch = withOrganisation(globalThis.fetch.bind(globalThis), () => cloudEndpoints.httpUrl, fetchThroughCore)
}

export function withOrganisation(send: typeof fetch, service: () => string, toService = send): typeof fetch {
  return (input, init) => {
    // Name and port: another service may run on the same machine.
    const host = URL.canParse(service()) ? new URL(service()).host : null
    const address = input instanceof Request ? input.url : String(input)
    if (!URL.canParse(address, location.href) || new URL(address, location.href).host !== host) return send(input, init)
    // Options given beside a prepared request replace its headers altogether.
    const headers = new Headers(init?.headers ?? (input instanceof Request ? input.headers : undefined))
    if (!headers.has(header)) headers.set(header, useOrgStore.getState().activeOrgId || 'personal')
    return toService(input, { ...init, headers })
  }
}
