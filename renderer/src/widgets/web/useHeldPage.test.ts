import { act, cleanup, renderHook, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useHeldPage } from './useHeldPage.ts'

const ROUTER = 'http://192.168.1.1/apply?reboot=1'
let core: FakeCore
beforeEach(() => {
  localStorage.clear()
  const desk = (id: string, sharedRootId: string | null) => ({ id, sharedRootId, orgId: 'personal' }) as Node
  useNodeStore.setState({ nodes: [desk('own', null), desk('shared', 'shared')] })
  core = answerCalls({ webview: { isInside: (address) => address.includes('192.168.') } })
})
afterEach(() => {
  cleanup()
  useNodeStore.setState({ nodes: [] })
})
const show = (deskId: string, address: string) => renderHook(() => useHeldPage(deskId, address)).result

test('a page of the own network waits on a desk that others can change, until the user has opened it once', async () => {
  expect([show('own', ROUTER).current.state, core.asked]).toEqual(['free', []])
  const [router, outside] = [show('shared', ROUTER), show('shared', 'https://example.org')]
  expect(router.current.state).toBe('unknown')
  await waitFor(() => expect([router.current.state, outside.current.state]).toEqual(['held', 'free']))
  act(() => router.current.allow())
  expect([router.current.state, show('shared', 'http://192.168.1.1/').current.state]).toEqual(['free', 'free'])
})
