// Every request to the account service says for which organisation it is made.
import { cloudEndpoints } from '../cloud/endpoints.ts'
import { useOrgStore } from '../stores/organisations.ts'

const header = 'x-ombri-org'
let installed = false

export function installOrgFetch() {
  if (installed || typeof globalThis.fetch !== 'function') return
  installed = true
  globalThis.fetch = withOrganisation(globalThis.fetch.bind(globalThis), cloudEndpoints.httpUrl)
}

export function withOrganisation(send: typeof fetch, service: string): typeof fetch {
  if (!URL.canParse(service)) return send
  // Name and port: another service may run on the same machine.
  const { host } = new URL(service)
  return (input, init) => {
    const address = input instanceof Request ? input.url : String(input)
    if (!URL.canParse(address, location.href) || new URL(address, location.href).host !== host) return send(input, init)
    // Options given beside a prepared request replace its headers altogether.
    const headers = new Headers(init?.headers ?? (input instanceof Request ? input.headers : undefined))
    if (!headers.has(header)) headers.set(header, useOrgStore.getState().activeOrgId || 'personal')
    return send(input, { ...init, headers })
  }
}
