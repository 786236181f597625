import { expect, test, vi } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { cloudEndpoints } from '../../lib/cloud/endpoints.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useShareLinkStore } from '../../sharing/index.ts'
import { shareWithAttendees } from './shareWithAttendees.ts'

test('after a meeting only those lose access to its desk who had none before', async () => {
  const person = (accountId: string, permission: string) => ({ accountId, permission, email: `${accountId}@example.org` })
  const access = (...grants: object[]) => ({ ok: true, access: { owner: 'mira', grants, pending: [] } })
  const before = access(person('tom', 'edit'), person('ines', 'view'))
  const after = access(person('tom', 'edit'), person('ines', 'edit'), person('guest', 'edit'))
  vi.spyOn(cloudEndpoints, 'httpUrl', 'get').mockReturnValue('https://service.example')
  vi.stubGlobal('fetch', async (_: unknown, { method = 'GET' } = {}) => Response.json(method === 'POST' ? after : before))
  const core = answerCalls({
    meetings: { rememberAccess: () => undefined },
    workspaceSync: { stampSharedDesk: () => [], localSharedRoots: () => [] },
    nodes: { list: () => [] },
  })
  useAccountStore.setState({ sessionToken: 'token', account: { id: 'mira' } as never })
  const addresses = ['tom', 'ines', 'guest'].map((name) => `${name}@example.org`)
  const origin = { kind: 'desk', nodeId: 'desk', title: 'Club' } as const
  expect(await shareWithAttendees({ origin, addresses, level: 'collaborate', after: 'revoke' })).toMatchObject({
    shared: 3,
    accountIds: ['tom', 'ines', 'guest'],
  })
  expect(core.argsOf('meetings:rememberAccess')).toMatchObject([
    [{ after: 'revoke', accountIds: ['guest'] }],
    [{ after: 'downgrade-view', accountIds: ['ines'] }],
  ])
})

test('whoever may only look along is called into the meeting too', async () => {
  answerCalls({
    documents: { get: () => ({ id: 'plan', title: 'Plan', docType: 'doc', body: '' }) as never },
    meetings: { rememberAccess: () => undefined },
  })
  const invite = async (_: string, email: string) => {
    const accountId = email.startsWith('ines') ? 'ines' : undefined
    return { recipient: { email, accountId, status: 'invited' as const }, emailDelivered: true }
  }
  useShareLinkStore.setState({ createFor: async () => ({ id: 'link', token: 'token', published: true }) as never, invite })
  const origin = { kind: 'doc', id: 'plan', title: 'Plan' } as const
  const addresses = ['ines@example.org', 'stranger@example.org']
  expect(await shareWithAttendees({ origin, addresses, level: 'view-once' })).toMatchObject({ shared: 2, accountIds: ['ines'] })
})
