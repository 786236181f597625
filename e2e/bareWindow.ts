// The window's page by the protocol alone. Playwright holds the pop-ups of guests, so it has to leave before one opens.
import { WebSocket } from 'ws'
import type { Application } from './application.ts'

interface Said {
  id?: number
  result?: { sessionId?: string; result?: { value?: unknown }; targetInfos?: { targetId: string; url: string }[] }
  error?: { message: string }
}

export async function bareWindow({ page, port }: Application): Promise<<T>(code: string) => Promise<T>> {
  const address = page.url()
  await page.context().browser()?.close()
  const { webSocketDebuggerUrl } = (await (await fetch(`http://127.0.0.1:${port}/json/version`)).json()) as { webSocketDebuggerUrl: string }
  const socket = new WebSocket(webSocketDebuggerUrl, { perMessageDeflate: false, maxPayload: 2 ** 30 })
  await new Promise((done) => socket.on('open', done))
  const waiting = new Map<number, (said: Said) => void>()
  let last = 0
  socket.on('message', (data) => {
    const said = JSON.parse(String(data)) as Said
    if (said.id) waiting.get(said.id)?.(said)
  })
  async function send(method: string, params: object, sessionId?: string) {
    const id = ++last
    const said = await new Promise<Said>((done) => {
      waiting.set(id, done)
      socket.send(JSON.stringify({ id, method, params, sessionId }))
    })
    if (said.error) throw new Error(said.error.message)
    return said.result
  }
  const targets = (await send('Target.getTargets', { filter: [{}] }))?.targetInfos ?? []
  const target = targets.find(({ url }) => url === address)
  const attached = await send('Target.attachToTarget', { targetId: target?.targetId, flatten: true })
  return async <T>(expression: string) => {
    const how = { expression, awaitPromise: true, returnByValue: true, userGesture: true }
    return (await send('Runtime.evaluate', how, attached?.sessionId))?.result?.value as T
  }
}
