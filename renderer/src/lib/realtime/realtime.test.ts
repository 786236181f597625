import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readablePayload, readInboundHook } from '../../../../shared/widgetContent/inboundHook.ts'
import { answerCalls, type FakeCore } from '../api/fakeApi.ts'
import { cloudEndpoints } from '../cloud/endpoints.ts'
import { useAccountStore } from '../stores/account.ts'
import { useWidgetStore } from '../stores/widgets.ts'
import { onRealtime } from './handlers.ts'
import { collectDeliveries, deliverToWidget } from './inboundHook.ts'
import { connectRealtime, disconnectRealtime, sendRealtimeFrame, useRealtimeStore } from './socket.ts'

let core: FakeCore
const ends: (() => void)[] = []
beforeEach(() => {
  vi.useFakeTimers()
  core = answerCalls({ realtime: { open: () => undefined, close: () => undefined } })
})
afterEach(() => {
  disconnectRealtime()
  for (const end of ends.splice(0)) end()
  vi.useRealTimers()
})

const opened = () => core.argsOf('realtime:open').map(([id]) => id as string)
const newest = () => opened().at(-1) ?? ''
const sent = () => core.argsOf('realtime:send').map(([message]) => JSON.parse((message as { text: string }).text))
const receive = (frame: object | string) => core.tell('realtime:text', newest(), typeof frame === 'string' ? frame : JSON.stringify(frame))
const heard = (slot: Parameters<typeof onRealtime>[0], list: unknown[]) =>
  void ends.push(onRealtime(slot, ((...values: unknown[]) => void list.push([slot, ...values])) as () => void))

test('a socket that broke off comes back after 1, 2 and 4 seconds, and after a good one begins anew', async () => {
  connectRealtime('token')
  for (const wait of [1000, 2000, 4000]) {
    const before = opened().length
    core.tell('realtime:closed', newest(), 1006)
    await vi.advanceTimersByTimeAsync(wait - 1)
    expect(opened()).toHaveLength(before)
    await vi.advanceTimersByTimeAsync(1)
    expect(opened()).toHaveLength(before + 1)
  }
  core.tell('realtime:opened', newest())
  receive({ type: 'authenticated' })
  expect(useRealtimeStore.getState().state).toBe('open')
  core.tell('realtime:closed', newest(), 1012)
  await vi.advanceTimersByTimeAsync(1000)
  expect(opened()).toHaveLength(5)
  disconnectRealtime()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(opened()).toHaveLength(5)
})

test('the session goes first, frames without an open socket are lost, and the same session opens no second one', () => {
  connectRealtime('token')
  sendRealtimeFrame({ type: 'presenceLeave' })
  core.tell('realtime:opened', newest())
  const messages: unknown[] = []
  connectRealtime('token', (message) => messages.push(message))
  sendRealtimeFrame({ type: 'typing', payload: { conversationId: 'c' } })
  expect(opened()).toHaveLength(1)
  expect(sent()).toEqual([
    { type: 'authenticate', payload: { token: 'token' } },
    { type: 'typing', payload: { conversationId: 'c' } },
  ])
  receive({ type: 'message', payload: { conversationId: 'c', message: { id: 'm' } } })
  receive({ type: 'message' })
  expect(messages).toEqual([{ conversationId: 'c', message: { id: 'm', conversationId: 'c' } }])
  const former = newest()
  connectRealtime('other')
  core.tell('realtime:text', former, JSON.stringify({ type: 'message', payload: { conversationId: 'c', message: { id: 'late' } } }))
  expect(messages).toHaveLength(1)
})

test('a line that loses a frame is caught up with like one that broke off', async () => {
  const list: unknown[] = []
  heard('reconnect', list)
  connectRealtime('token')
  core.tell('realtime:opened', newest())
  receive({ type: 'authenticated' })
  const pinged = async (told: number, isWhole = true) => {
    await vi.advanceTimersByTimeAsync(2500)
    expect(sent().at(-1)).toEqual({ type: 'ping', payload: { said: 1 } })
    receive({ type: 'pinged', payload: { told, isWhole } })
    return list.length
  }
  expect(await pinged(1)).toBe(1)
  receive({ type: 'typing', payload: {} })
  // Another one never came.
  expect(await pinged(3)).toBe(2)
  receive({ type: 'typing', payload: {} })
  expect(await pinged(4)).toBe(2)
  receive({ type: 'typing', payload: {} })
  expect(await pinged(5, false)).toBe(3)
})

test('frames reach whoever waits for them, in order, and one that fails keeps none from the others', () => {
  const list: unknown[] = []
  vi.spyOn(console, 'error').mockImplementation(() => {})
  ends.push(
    onRealtime('orgWorkspace', () => {
      throw new Error('mine')
    }),
  )
  for (const slot of ['replicationRejoin', 'presenceRejoin', 'reconnect', 'orgWorkspace', 'sharedWorkspace', 'yjs', 'signedOut'] as const)
    heard(slot, list)
  connectRealtime('token')
  core.tell('realtime:opened', newest())
  receive('no frame')
  for (const type of ['authenticated', 'docLockChanged', 'orgWorkspaceChanged', 'sharedWorkspaceChanged']) receive({ type })
  receive({ type: 'orgWorkspaceChanged', payload: { orgId: 'crew' } })
  receive({ type: 'yjsSync', payload: { docId: 'd', updates: [] } })
  core.tell('realtime:closed', newest(), 4401)
  expect(list).toEqual([
    ['reconnect'],
    ['presenceRejoin'],
    ['replicationRejoin'],
    ['orgWorkspace', 'crew'],
    ['yjs', { type: 'yjsSync', payload: { docId: 'd', updates: [] } }],
    ['signedOut'],
  ])
})

test('what another service posts stands in its widget, and in no other', () => {
  const update = vi.fn(async () => {})
  const widgets = [
    { id: 'hook', kind: 'inbound-hook', content: '{"url":"u","lastPayload":"old"}' },
    { id: 'note', kind: 'sticky', content: 'mine' },
  ]
  useWidgetStore.setState({ widgets, update } as never)
  connectRealtime('token')
  core.tell('realtime:opened', newest())
  for (const targetId of ['hook', 'note', 'elsewhere'])
    receive({ type: 'webhookReceived', payload: { targetKind: 'widget', targetId, payload: 'new' } })
  expect(update.mock.calls).toEqual([['hook', { content: '{"url":"u","lastPayload":"new"}' }]])
})

test('what was posted while nobody was there, or for a desk that is not open, is put into its widget once', async () => {
  vi.useRealTimers()
  const elsewhere = { id: 'far', kind: 'inbound-hook', content: '{"url":"u"}' }
  const written: string[] = []
  const update = vi.fn(async (_id: string, { content = '' }: { content?: string }) => {
    elsewhere.content = content
    written.push(content)
  })
  useWidgetStore.setState({ widgets: [], update } as never)
  useAccountStore.setState({ sessionToken: 'token' })
  Object.assign(cloudEndpoints, { httpUrl: 'https://account.test' })
  const delivery = (id: string, at: number) => ({ id, at, targetKind: 'widget', targetId: 'far', payload: `order ${id}` })
  const waiting = [delivery('a', 1), { ...delivery('z', 2), targetId: 'only on the laptop' }, delivery('b', 3)]
  const taken: string[] = []
  vi.stubGlobal('fetch', async (address: string, { method, body }: RequestInit) => {
    if (method === 'POST') taken.push(...JSON.parse(String(body)).ids)
    const skip = Number(new URL(address).searchParams.get('skip'))
    const deliveries = waiting.filter(({ id }) => !taken.includes(id)).slice(skip)
    return Response.json({ ok: true, deliveries })
  })
  core.answer({ widgets: { get: (id) => (id === 'far' ? elsewhere : null) as never } })
  await collectDeliveries()
  deliverToWidget(delivery('b', 3))
  deliverToWidget(delivery('c', 4))
  await expect.poll(() => taken).toEqual(['a', 'b', 'b', 'c'])
  expect(written).toHaveLength(3)
  expect(readInboundHook(elsewhere.content)).toMatchObject({
    url: 'u',
    lastPayload: 'order c',
    received: [{ id: 'c' }, { id: 'b' }, { id: 'a' }],
  })
  vi.unstubAllGlobals()
  useAccountStore.setState({ sessionToken: null })
})

test.each([
  ['Name=Paul+Weide&Day=2%2F5&Note=', 'Name: Paul Weide\nDay: 2/5\nNote: '],
  ['{"a": "b=c"}', '{"a": "b=c"}'],
  ['aGVsbG8=', 'aGVsbG8='],
  ['x = 1 & y = 2', 'x = 1 & y = 2'],
])('what came as %j is read as answers only where it is some', (payload, read) => {
  expect(readablePayload(payload)).toBe(read)
})
