import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { makeApi } from '../../bridge/api.ts'
import { type Bridge, type Caller, type Handler, type Platform, setPlatform } from '../platform/contract.ts'
import { startCalls } from './calls.start.ts'
import { registerCalls } from './registry.ts'

const page = 'isolated-app://abc/'
const served = new Map<string, Handler>()
const listened = new Map<string, (caller: Caller, value: unknown) => void>()
const sent: unknown[][] = []
const windows = [1, 2, 3].map((id) => ({ id, gone: id === 3 }))
const caller = (address: string) => ({ address, mainFrame: true, window: windows[0] }) as unknown as Caller

beforeEach(() => {
  let wrap = (_: string, handler: Handler) => handler
  const bridge: Bridge = {
    page,
    guard(way) {
      wrap = way
    },
    serve: (channel, handler) => void served.set(channel, wrap(channel, handler)),
    listen(channel, run) {
      listened.set(channel, run)
      return () => void listened.delete(channel)
    },
    send: (to, channel, ...values) => void sent.push([to === 'all' ? to : to.id, channel, ...values]),
  }
  setPlatform({ bridge, windows: { all: () => windows, focused: () => null } } as unknown as Platform)
  startCalls()
})
afterEach(() => setPlatform(null))

test('every call of the page is served, and to the page alone', async () => {
  const called: string[] = []
  const api = makeApi({
    os: 'linux',
    async call(channel) {
      called.push(channel)
    },
    post: () => {},
    on: () => () => {},
  })
  for (const [family, members] of Object.entries(api as unknown as Record<string, Record<string, (...args: unknown[]) => unknown>>)) {
    if (family === 'platform') continue
    for (const [name, run] of Object.entries(members)) if (!/^on[A-Z]/.test(name)) await run({ requestId: 'r' }, {}, 'r', () => {})
  }
  expect(called.sort()).toEqual([...served.keys()].sort())
  for (const [channel, handler] of served) {
    await expect(handler(caller('https://example.org/'), []), channel).rejects.toThrow(
      'This operation is not available from the current page.',
    )
  }
})

test('a call that nothing answers yet fails with a sentence', async () => {
  registerCalls({})
  await expect(served.get('vault:meta')?.(caller(page), [])).rejects.toThrow('This is not available in this version.')
})

test('what one window says reaches the others', async () => {
  const speak = listened.get('zv:body-double-bus')
  speak?.(caller('https://example.org/'), 'forged')
  speak?.(caller(page), { hello: 1 })
  await vi.waitFor(() => expect(sent).toEqual([[2, 'zv:body-double-bus', { hello: 1 }]]))
})
