import { expect, test, vi } from 'vitest'
import { type Api, families, makeApi } from './api.ts'
import './families/app.ts'
import './families/chat.ts'
import './families/documents.ts'
import './families/nodes.ts'
import './families/projects.ts'
import './families/widgets.ts'
import './families/workspace.ts'

function makeCore(answer: (channel: string) => unknown = () => null) {
  const listeners = new Map<string, Set<(...values: unknown[]) => void>>()
  const sent: [string, readonly unknown[]][] = []
  const api = makeApi({
    os: 'linux',
    async call(channel, args) {
      sent.push([channel, args])
      return answer(channel)
    },
    post: (channel, value) => void sent.push([channel, [value]]),
    on(channel, run) {
      const own = listeners.get(channel) ?? new Set()
      const once = (...values: unknown[]) => run(...values)
      listeners.set(channel, own.add(once))
      return () => own.delete(once)
    },
  })
  const tell = (channel: string, ...values: unknown[]) => {
    for (const run of listeners.get(channel) ?? []) run(...values)
  }
  return { api, sent, tell, heard: (channel: string) => listeners.get(channel)?.size ?? 0 }
}

test('the object holds every family and member, and cannot be changed', () => {
  const { api } = makeCore()
  expect(Object.keys(api).sort()).toEqual([...Object.keys(families), 'platform'].sort())
  expect(api.platform).toBe('linux')
  expect(() => Object.assign(api.nodes, { list: null })).toThrow()
  expect(() => Object.assign(api, { nodes: null })).toThrow()
})

test.each<[string, (api: Api) => unknown, string, unknown[]]>([
  ['its own name', (api) => api.nodes.get('n1'), 'nodes:get', ['n1']],
  ['another channel', (api) => api.app.getLaunchInfo(), 'app:get-launch-info', []],
  ['a missing team', (api) => api.nodes.moveToOrg('n1', 'org'), 'nodes:moveToOrg', ['n1', 'org', null]],
  ['a null type and no lag', (api) => api.projects.addDep('a', 'b', null as never), 'projects:addDep', ['a', 'b', 'FS', 0]],
  ['a given lag', (api) => api.projects.addDep('a', 'b', 'SS', 2), 'projects:addDep', ['a', 'b', 'SS', 2]],
])('a call goes out with %s', async (_, run, channel, args) => {
  const { api, sent } = makeCore()
  await run(api)
  expect(sent).toEqual([[channel, args]])
})

test('subscriptions receive what their event means, each until its own end', () => {
  const { api, tell } = makeCore()
  const heard = vi.fn()
  const end = api.documents.onChanged(heard)
  api.documents.onChanged(heard)
  tell('documents:changed', 'd1', 4)
  end()
  end()
  tell('documents:changed', 'd1', 5)
  expect(heard.mock.calls).toEqual([
    ['d1', 4],
    ['d1', 4],
    ['d1', 5],
  ])
  const desks = vi.fn()
  api.widgets.onExternalChange(desks)
  tell('widgets:externalChange', { taskIds: ['t1'] })
  tell('widgets:externalChange', {})
  tell('widgets:externalChange')
  expect(desks.mock.calls).toEqual([[['t1']], [[]], [[]]])
  const menu = vi.fn()
  const endMenu = api.app.onMenuEvent(menu)
  tell('app:show-terms')
  tell('app:show-whats-new')
  endMenu()
  tell('app:show-terms')
  expect(menu.mock.calls).toEqual([['show-terms'], ['show-whats-new']])
})

test('chat streams are kept apart by their ids and fail at most once', async () => {
  let fail = (_: Error) => {}
  const { api, tell, heard } = makeCore(() => new Promise((_, reject) => (fail = reject)))
  const one = { onReplyDelta: vi.fn(), onComplete: vi.fn(), onError: vi.fn() }
  const two = { onReplyDelta: vi.fn(), onError: vi.fn() }
  const end = api.chat.sendStream({ requestId: '1' }, one)
  const failOne = fail
  api.chat.sendStream({ requestId: '2' }, two)
  tell('chat:stream:1', { type: 'reply-delta', payload: 'a' })
  tell('chat:stream:1', { type: 'toString', payload: 'b' })
  tell('chat:stream:1', { type: 'tool', payload: 'c' })
  tell('chat:stream:1', { type: 'complete', payload: 'all' })
  failOne(new Error('late'))
  fail(new Error(''))
  await vi.waitFor(() => expect(two.onError).toHaveBeenCalled())
  expect(one.onReplyDelta.mock.calls).toEqual([['a']])
  expect(one.onComplete.mock.calls).toEqual([['all']])
  expect(one.onError).not.toHaveBeenCalled()
  expect(two.onReplyDelta).not.toHaveBeenCalled()
  expect(two.onError.mock.calls).toEqual([[{ ok: false, error: 'The assistant request stopped unexpectedly.' }]])
  end()
  expect(heard('chat:stream:1')).toBe(0)
})

test('an ask stream stops listening before its promise settles', async () => {
  let fail = (_: Error) => {}
  const { api, sent, tell, heard } = makeCore(() => new Promise((_, reject) => (fail = reject)))
  const delta = vi.fn()
  const answer = api.workspace.askStream('why?', null, 'r', delta)
  tell('workspace:askStream:r', { type: 'delta', payload: 'be' })
  fail(new Error('no'))
  await expect(answer).rejects.toThrow('no')
  expect(heard('workspace:askStream:r')).toBe(0)
  expect(delta.mock.calls).toEqual([['be']])
  expect(sent[0]).toEqual(['workspace:askStream', ['why?', null, 'r', undefined, undefined]])
})
