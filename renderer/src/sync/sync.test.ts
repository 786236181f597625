import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Node } from '../../../shared/records/node.ts'
import type { PendingChanges } from '../../../shared/sync/items.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { takeServiceAddress } from '../lib/cloud/endpoints.ts'
import { useNoticeStore } from '../lib/notice/notices.ts'
import { usePromptStore } from '../lib/prompt/prompts.ts'
import { keepLocal } from '../lib/services/keepLocal.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import { useSyncStatusStore } from '../lib/stores/syncStatus.ts'
import { isSyncing, syncWorkspaceOnce } from './pass.ts'

const NOTHING: PendingChanges = { upserts: [], deletes: [] }
const page = { ok: true, items: [], more: false, nextCursor: null, now: 7 }
let core: FakeCore
let asked: string[] = []
let reply: (request: string) => Response | undefined
beforeEach(() => {
  localStorage.clear()
  asked = []
  reply = () => undefined
  takeServiceAddress('https://account.test')
  useAccountStore.setState({ sessionToken: 'token', account: { id: 'a', email: 'ada@example.org' } })
  useOrgStore.setState({ orgs: [] })
  useSyncStatusStore.getState().setDisabled()
  core = answerCalls({
    nodes: { list: () => [] },
    workItems: { list: () => [] },
    crdt: { settleWaitingWires: () => [] },
    accountService: { sendFile: () => 200 },
    workspaceSync: {
      beginPass: () => ({ otherOwner: null, refused: 0 }),
      giveWorkspaceTo: () => undefined,
      pending: () => NOTHING,
      pendingOrg: () => NOTHING,
      pendingShared: () => NOTHING,
      getCursor: () => 3,
      getCursorOrg: () => 0,
      getCursorShared: () => 0,
      setCursor: () => undefined,
      setCursorOrg: () => undefined,
      setCursorShared: () => undefined,
      applyRemote: () => ({ applied: 1, waiting: 0 }),
      applyRemoteShared: () => ({ applied: 0, waiting: 0 }),
      advanceBaseRev: () => undefined,
      markAllPushed: () => undefined,
      adoptSharedDesk: () => false,
      localSharedRoots: () => [],
      pruneSharedDesk: () => null,
      filesToSend: () => [],
      filesToFetch: () => [],
      carryDeskFiles: () => ({ status: 200, hasCarried: false, isUnfinished: false, waiting: 0 }),
      noteFileSent: () => undefined,
      hasLocalFileBytes: () => true,
    },
  })
  vi.stubGlobal('fetch', async (address: string, { method, headers }: { method: string; headers: Record<string, string> }) => {
    const request = `${method} ${address.slice('https://account.test'.length)}`
    asked.push(headers['x-ombri-org'] ? `${request} for ${headers['x-ombri-org']}` : request)
    return reply(request) ?? Response.json(page)
  })
})
afterEach(async () => {
  // A pass that was asked for meanwhile may still run, and would answer the next test's first request with nothing.
  useAccountStore.setState({ sessionToken: null })
  await vi.waitFor(() => expect(isSyncing()).toBe(false))
  vi.unstubAllGlobals()
})

const status = () => useSyncStatusStore.getState()
const row = (id: string, baseRev: number) => ({ id, itemType: 'node' as const, baseRev, body: { title: id } })

test('one pass at a time, and one more for all who asked meanwhile', async () => {
  await Promise.all([syncWorkspaceOnce(), syncWorkspaceOnce(), syncWorkspaceOnce()])
  await vi.waitFor(() => expect(core.argsOf('workspaceSync:beginPass')).toHaveLength(2))
  await vi.waitFor(() => expect(status().state).toBe('ok'))
  expect(core.argsOf('workspaceSync:beginPass')).toHaveLength(2)
})

test('each organisation is asked under its own name, and a workspace that is kept here is not touched', async () => {
  keepLocal(true)
  useOrgStore.setState({ orgs: [{ id: 'crew', name: 'Crew', personal: false }] })
  await syncWorkspaceOnce()
  expect(asked).toEqual(['GET /workspace/org/items?since=0&limit=500 for crew', 'GET /workspace/shared/items?since=0&limit=500'])
  expect(core.argsOf('workspace:pending')).toEqual([])
  expect(status()).toMatchObject({ state: 'ok', isPersonalApart: true, note: expect.stringContaining('stays on this computer') })
})

test.each([
  ['taken', 200, { ok: true, item: { rev: 9 } }, [[[{ itemType: 'node', id: 'a', rev: 9 }]]], [], 'ok'],
  ['met by a newer one', 409, { item: { id: 'a', itemType: 'node', rev: 8, body: {} } }, [], [['node', 'a', 8]], 'ok'],
  ['refused', 507, { error: 'The storage is full.' }, [], [], 'offline'],
])('a row that is %s', async (_, code, answer, pushed, advanced, state) => {
  let pending = [row('a', 4)]
  core.answer({
    workspaceSync: {
      pending: () => {
        const upserts = pending
        pending = []
        return { upserts, deletes: [] }
      },
    },
  })
  reply = (request) => (request.startsWith('PUT') ? Response.json(answer, { status: code }) : undefined)
  await syncWorkspaceOnce()
  expect([core.argsOf('workspaceSync:markAllPushed'), core.argsOf('workspace:advanceBaseRev')]).toEqual([pushed, advanced])
  await vi.waitFor(() => expect(status().state).toBe(state))
  if (code === 507) expect(status().lastError).toBe('The server rejected a sync request. The storage is full.')
})

test('a pull that breaks off brings nothing, and the next one begins where it did', async () => {
  const item = { id: 'n', itemType: 'node', rev: 5, deleted: false, body: { title: 'n' } }
  reply = (request) => {
    if (!request.startsWith('GET /workspace/items')) return undefined
    return request.includes('cursor=')
      ? Response.json({ ok: false })
      : Response.json({ ...page, items: [item], more: true, nextCursor: 'c' })
  }
  await syncWorkspaceOnce()
  expect([core.argsOf('workspace:applyRemote'), core.argsOf('workspace:setCursor')]).toEqual([[], []])
})

test('only desks of others may ever be taken away, and none without a list', async () => {
  core.answer({ workspaceSync: { localSharedRoots: () => ['mine', 'theirs', 'left'] }, documents: { list: () => [] } })
  const item = { id: 'theirs', itemType: 'node', rev: 5, deleted: false, rootId: 'theirs', body: { title: 'n' } }
  const desks = { roots: ['mine', 'theirs'], owned: ['mine'], ownerHandles: { mine: 'ada', theirs: 'bob' } }
  reply = (request) => (request.includes('/shared/') ? Response.json({ ...page, items: [item], ...desks }) : undefined)
  await syncWorkspaceOnce()
  expect(core.argsOf('workspace:applyRemoteShared')).toEqual([[[item], { theirs: 'bob' }]])
  expect(core.argsOf('workspace:pruneSharedDesk')).toEqual([['left']])
  expect(core.argsOf('documents:list')).toHaveLength(1)
  reply = () => undefined
  await syncWorkspaceOnce()
  expect(core.argsOf('workspace:pruneSharedDesk')).toHaveLength(1)
})

test('a desk that was private for a while and is shared again comes anew as a whole', async () => {
  const isOfEarlierSharing = (_: string, begun: number) => begun === 7
  core.answer({ workspaceSync: { isOfEarlierSharing, localSharedRoots: () => ['again', 'same'] }, documents: { list: () => [] } })
  const desks = { roots: ['again', 'same'], owned: ['again', 'same'], begun: { again: 7, same: 2 }, ownerHandles: {} }
  reply = (request) => (request.includes('/shared/') ? Response.json({ ...page, ...desks }) : undefined)
  await syncWorkspaceOnce()
  expect([core.argsOf('workspace:pruneSharedDesk'), core.argsOf('workspace:adoptSharedDesk')]).toEqual([[['again']], [['again'], ['same']]])
})

test('with another account nothing of the workspace leaves before the user agrees', async () => {
  core.answer({ workspaceSync: { beginPass: () => ({ otherOwner: 'bob@example.org', refused: 0 }) } })
  await syncWorkspaceOnce()
  expect(usePromptStore.getState().req?.title).toBe('Sync this workspace with ada@example.org?')
  expect([asked, core.argsOf('workspace:pending'), status().state]).toEqual([[], [], 'disabled'])
  usePromptStore.getState().settle('yes')
  await vi.waitFor(() => expect(core.argsOf('workspaceSync:giveWorkspaceTo')).toEqual([['a', 'ada@example.org']]))
})

test('what a pull brought is one pass, and what it changed goes out with it', async () => {
  const item = { id: 'n', itemType: 'node', rev: 5, deleted: false, body: { title: 'n' } }
  const merged = row('n', 5)
  core.answer({
    workspaceSync: {
      pending: () => ({ upserts: core.argsOf('workspace:applyRemote').length && !asked.some(isWrite) ? [merged] : [], deletes: [] }),
    },
  })
  reply = (request) => {
    if (request.startsWith('GET /workspace/items')) return Response.json({ ...page, items: [item] })
    return isWrite(request) ? Response.json({ ok: true, item: { rev: 8 } }) : undefined
  }
  await syncWorkspaceOnce()
  await vi.waitFor(() => expect(status().state).toBe('ok'))
  expect([asked.filter(isWrite), core.argsOf('workspaceSync:beginPass').length, isSyncing()]).toEqual([
    ['PUT /workspace/items/n'],
    1,
    false,
  ])
})

test('what others changed shows before the files of a pass are carried, which may take minutes', async () => {
  let readBefore = 0
  core.answer({
    workspaceSync: {
      filesToSend: () => {
        readBefore = core.argsOf('nodes:list').length
        return []
      },
    },
  })
  const item = { id: 'n', itemType: 'node', rev: 5, deleted: false, body: { title: 'n' } }
  reply = (request) => (request.startsWith('GET /workspace/items') ? Response.json({ ...page, items: [item] }) : undefined)
  await syncWorkspaceOnce()
  expect([readBefore, core.argsOf('nodes:list').length]).toEqual([1, 1])
})
const isWrite = (request: string) => request.startsWith('PUT')

test('whoever renames a desk that they may only look at is told that it has its old name again', async () => {
  let title = 'Mine'
  const yieldDesk = () => {
    title = 'Fair'
    return null
  }
  core.answer({
    nodes: { get: () => ({ id: 'desk', title, description: '' }) as Node },
    workspaceSync: { pendingShared: () => ({ upserts: [{ ...row('desk', 1), rootId: 'desk' }], deletes: [] }), yieldDesk },
  })
  reply = (request) => (request.startsWith('GET') ? undefined : Response.json({}, { status: 403 }))
  await syncWorkspaceOnce()
  expect(useNoticeStore.getState().notice?.text).toMatch(/^You may only look at “Fair”/)
})
