import { expect, test } from 'vitest'
import { useOrgStore } from '../stores/organisations.ts'
import { withOrganisation } from './orgFetch.ts'

const service = 'https://account.example:8443/v1'
const own = { 'x-ombri-org': 'own' }

test.each<[string, Parameters<typeof fetch>, string | null]>([
  ['to the service', ['https://account.example:8443/desks', { method: 'POST', body: 'x' }], 'org-1'],
  ['to another port of the same host', ['https://account.example/desks'], null],
  ['to another host', ['https://elsewhere.example/'], null],
  ['with a header of its own', ['https://account.example:8443/', { headers: own }], 'own'],
  ['as a prepared request', [new Request('https://account.example:8443/', { method: 'PUT', body: 'x' })], 'org-1'],
  ['as a prepared request with its header', [new Request('https://account.example:8443/', { headers: own })], 'own'],
  ['to an address nobody can read', ['http://['], null],
])('a request %s', async (_name, given, header) => {
  useOrgStore.setState({ activeOrgId: 'org-1' })
  let sent: Parameters<typeof fetch> | undefined
  const wrapped = withOrganisation(
    async (...args) => {
      sent = args
      return new Response()
    },
    () => service,
  )
  await wrapped(...given)
  expect(new Headers(sent?.[1]?.headers ?? (given[0] as Request).headers).get('x-ombri-org')).toBe(header)
  expect([sent?.[0], sent?.[1]?.method, sent?.[1]?.body]).toEqual([given[0], given[1]?.method, given[1]?.body])
})
