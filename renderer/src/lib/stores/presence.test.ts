import { expect, test } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import { answerCalls } from '../api/fakeApi.ts'
import { connectRealtime, disconnectRealtime } from '../realtime/socket.ts'
import { useViewStore } from '../view/viewStore.ts'
import { useNodeStore } from './nodes.ts'
import { usePresenceStore } from './presence.ts'

test('whoever looks at a desk that was taken from them is not on it any more', () => {
  const core = answerCalls({ realtime: { open: () => undefined, close: () => undefined } })
  connectRealtime('token')
  core.tell('realtime:opened', core.argsOf('realtime:open').at(-1)?.[0])
  const places = () =>
    core.argsOf('realtime:send').flatMap(([message]) => {
      const { type, payload } = JSON.parse((message as { text: string }).text)
      return type.startsWith('presence') ? [payload.location?.id ?? null] : []
    })
  useViewStore.setState({ view: { kind: 'task', taskId: 'fair' } })
  usePresenceStore.getState().start()
  useNodeStore.setState({ nodes: [{ id: 'fair', kind: 'task' } as Node] })
  useNodeStore.setState({ nodes: [] })
  expect(places()).toEqual([null, 'fair', null])
  disconnectRealtime()
})
