import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { pack, unpack } from '../../bridge/wire.ts'
import { type AppWindow, stopOfCall } from './contract.ts'
import { makeLink } from './link.ts'
import { appOrigin } from './webApp.ts'

const http = createServer()
afterAll(() => void http.close())

test('a page calls off its own call, and no other', async () => {
  const link = makeLink()
  await link.listenOn({ onSocket: (take) => void http.on('upgrade', take), port: 0, route() {}, close() {} })
  await new Promise<void>((ready) => http.listen(0, '127.0.0.1', ready))
  const stopped: unknown[] = []
  link.bridge.serve('write', async (_caller, [name]) => {
    await new Promise((done) => (stopOfCall() ? stopOfCall()?.addEventListener('abort', done) : done(null)))
    stopped.push(name)
    return name
  })
  const socket = new WebSocket(`ws://127.0.0.1:${(http.address() as AddressInfo).port}`, link.admit({ gone: false } as AppWindow, ''), {
    headers: { origin: appOrigin },
  })
  const answers: unknown[] = []
  socket.on('message', (data) => answers.push(unpack(String(data))))
  await new Promise((open) => socket.on('open', open))
  const send = (message: unknown[]) => socket.send(pack(message))
  send(['call', 1, 'write', ['letter'], true])
  send(['call', 2, 'write', ['essay'], true])
  send(['call', 3, 'write', ['note']])
  send(['stop', 2])
  send(['stop', 3])
  await expect
    .poll(() => answers)
    .toEqual([
      ['done', 3, 'note'],
      ['done', 2, 'essay'],
    ])
  socket.terminate()
})
